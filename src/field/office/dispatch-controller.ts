import { createGeneration } from "../../basics/generation";
import { createObservable } from "../../basics/observable";
import { createSingleFlight } from "../../basics/single-flight";
import type { DispatchCommand } from "../../field-protocol/dispatch/commands";
import {
  parseDispatchRequest,
  parseDispatchResult,
  type DispatchPreview,
  type DispatchReceipt,
  type DispatchRequest,
} from "../../field-protocol/dispatch/dispatch-messages";
import { ensure, reasonOf, sentenceOf } from "../../field-protocol/field-error";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import { fieldCopy } from "../../session/wording";
import { TripError } from "../../trips/checks";
import type { OfficeDirectory, OfficeDispatchService } from "../services/dispatch-service";
import { requireFieldLease } from "./field-lease";
import {
  createKeptOriginal,
  NO_ORIGINAL,
  OriginalRefused,
  type OriginalSnapshot,
  type Settlement,
  type Step,
} from "./kept-original";

export interface DispatchSnapshot extends OriginalSnapshot<DispatchRequest> {
  readonly directory: OfficeDirectory | null;
  /** The change that the user is asked to confirm. */
  readonly preview: DispatchPreview | null;
  /** The receipt of the last saved request, until the next preview. */
  readonly receipt: DispatchReceipt | null;
}

/**
 * How the office changes its setup list and its trips: previewed, confirmed, kept, and sent once.
 * Each operation takes the lease that the screen was shown with, and answers whether it was done.
 * Other calls while one runs are refused.
 */
export interface FieldDispatchController {
  getSnapshot(): DispatchSnapshot;
  subscribe(listener: () => void): () => void;
  clear(): void;
  dismissPreview(): void;
  refresh(lease: CompanySessionLease): Promise<boolean>;
  preview(command: DispatchCommand, lease: CompanySessionLease): Promise<boolean>;
  /** Sends what was previewed, under the lease of the preview. */
  confirm(preview: DispatchPreview): Promise<boolean>;
  /** Asks what became of the original. */
  result(original: DispatchRequest, lease: CompanySessionLease): Promise<boolean>;
  retry(original: DispatchRequest, lease: CompanySessionLease): Promise<boolean>;
  discard(original: DispatchRequest, lease: CompanySessionLease): Promise<boolean>;
}

const NOTHING: DispatchSnapshot = { ...NO_ORIGINAL, directory: null, preview: null, receipt: null };
const ACCESS_CHANGED = "Company access changed. Refresh setup and dispatch, then try again.";
const NOT_CONFIRMED =
  "Save not confirmed. Refresh the current workspace and check any retained original before retrying.";
const NOT_FOUND = "Original not found. You may explicitly retry this same original.";
const UNREACHABLE = "The company service could not be reached or did not answer. Try again.";
const SENTENCES: Partial<Record<string, string>> = {
  forbidden: "Company access was refused or has expired. Check your session and reopen field work.",
  signed_out: "Your session ended. Sign in again.",
  conflict: "Company setup or trips changed, or another original is pending. Refresh and review again.",
  invalid: "The company service did not accept this entry. Check the details and review again.",
  mfa_required:
    "Changing an existing customer needs your authenticator code. Use Verify authenticator in Account and company, then try again.",
};

export function createFieldDispatchController(
  service: OfficeDispatchService,
  session: Pick<CompanySessionBridge, "getSnapshot">,
  newId: () => string,
  now: () => number = Date.now,
  isConnected = false,
): FieldDispatchController {
  const state = createObservable(NOTHING);
  const flight = createSingleFlight();
  const opened = createGeneration();
  let previewLease: CompanySessionLease | null = null;
  /** Whether the operation under way has reached the server with its request. */
  let hasSent = false;

  const { publish, post, settle } = createKeptOriginal(state, {
    send(request: DispatchRequest, mode) {
      hasSent = true;
      return service.send(request, mode);
    },
    parseResult: parseDispatchResult,
    complete: (request, receipt) => service.complete(request, receipt),
    discard: (request) => service.discard(request),
    confirmed: (receipt) => ({ preview: null, receipt, message: fieldCopy(isConnected).dispatchSaved }),
    isOvertaken: (request) => lacksDriver(request, state.get().directory),
    notFoundMessage: NOT_FOUND,
  });

  function requireLease(lease: CompanySessionLease) {
    const current = session.getSnapshot();
    ensure(current, "forbidden");
    requireFieldLease(current, now());
    ensure(current === lease, "forbidden");
  }

  async function run(
    lease: CompanySessionLease,
    work: (step: Step) => Promise<void>,
    /** The message after a failure that left no request open. */
    tell = notSaved,
  ): Promise<boolean> {
    if (session.getSnapshot() !== lease) {
      publish({ message: ACCESS_CHANGED });
      return false;
    }
    if (flight.busy()) return false;
    const isOpenSince = opened.next();
    const check = () => {
      ensure(isOpenSince(), "forbidden");
      requireLease(lease);
    };
    const isDone = await flight.run(async () => {
      hasSent = false;
      publish({ busy: true, message: "" });
      try {
        requireLease(lease);
      } catch (failure) {
        if (isOpenSince()) publish({ message: tell(failure) });
        return false;
      }
      try {
        await work({ lease, check });
        check();
        return true;
      } catch (failure) {
        await explain(failure, check, tell).catch(() => {});
        return false;
      }
    });
    publish({ busy: flight.busy() });
    return isDone === true;
  }

  /** After a failure, shows the request that is kept and what that means. Shows nothing once the lease has ended. */
  async function explain(failure: unknown, check: () => void, tell: typeof notSaved): Promise<void> {
    check();
    let isOpen = true;
    try {
      const original = await service.original();
      check();
      isOpen = hasSent || original !== null;
      publish({ original, preview: null, notFound: false });
    } catch {
      // The kept request can't be read, so there may be one.
    }
    check();
    if (failure instanceof OriginalRefused) publish({ message: failure.message });
    else if (isOpen) publish({ message: stepUpFor(failure) ?? NOT_CONFIRMED });
    else publish({ message: tell(failure) });
  }

  /**
   * Reads the list after a request was settled. If that fails, no list is shown, and the request is still
   * settled.
   */
  async function showDirectory(check: () => void): Promise<void> {
    const directory = await service.directory().catch(() => null);
    check();
    publish({ directory });
  }

  const settling =
    (settlement: Settlement) => (original: DispatchRequest, screenLease: CompanySessionLease) =>
      run(screenLease, async (step) => {
        await settle(settlement, original, step);
        if (!state.get().original) await showDirectory(step.check);
      });

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,

    clear() {
      opened.next();
      previewLease = null;
      state.set({ ...NOTHING, busy: flight.busy() });
    },

    dismissPreview() {
      if (flight.busy()) return;
      previewLease = null;
      publish({ preview: null });
    },

    refresh: (screenLease) =>
      run(
        screenLease,
        async ({ check }) => {
          const original = await service.original();
          check();
          const directory = await service.directory();
          check();
          previewLease = null;
          publish({ directory, original, preview: null, notFound: false });
        },
        reasonWhy,
      ),

    preview: (command, screenLease) =>
      run(screenLease, async ({ lease, check }) => {
        ensure(state.get().original === null, "conflict");
        const { companyId } = lease;
        const request = parseDispatchRequest({ protocol: 2, companyId, requestId: newId(), command });
        const preview = await service.preview(request);
        check();
        previewLease = lease;
        publish({ preview, receipt: null });
      }),

    async confirm(preview) {
      if (!previewLease) return false;
      return run(previewLease, async (step) => {
        const { preview: shown, original } = state.get();
        ensure(shown === preview && original === null && step.lease === previewLease, "conflict");
        const { request } = preview;
        const { fingerprint } = await service.preview(request);
        step.check();
        ensure(fingerprint === preview.fingerprint, "conflict");
        await service.retain(request);
        step.check();
        publish({ original: request, preview: null, notFound: false });
        await post(request, step);
        await showDirectory(step.check);
      });
    },

    result: settling("result"),
    retry: settling("retry"),
    discard: settling("discard"),
  };
}

/**
 * A kept request may be sent later under another sign-in, which must have the authenticator if the first needed
 * it.
 */
const stepUpFor = (failure: unknown) =>
  reasonOf(failure) === "mfa_required" ? SENTENCES["mfa_required"] : undefined;

const notSaved = (failure: unknown) => `Not saved. ${reasonWhy(failure)}`;

function reasonWhy(failure: unknown): string {
  // The trip rules refuse with a `TripError`. The hosted server says "invalid" instead.
  const reason = failure instanceof TripError ? "invalid" : reasonOf(failure);
  return sentenceOf(failure) ?? SENTENCES[reason ?? "unavailable"] ?? UNREACHABLE;
}

/**
 * Whether the request assigns a trip to a driver who has left. If it were posted again, the refusal would lock
 * the user's sign-in.
 */
function lacksDriver({ command }: DispatchRequest, directory: OfficeDirectory | null): boolean {
  if (command.kind !== "assign-trip" || command.driverId === null || !directory) return false;
  return !directory.drivers.some(({ id }) => id === command.driverId);
}
