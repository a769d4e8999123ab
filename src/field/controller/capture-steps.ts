import { deepFreeze } from "../../basics/records";
import { json } from "../../field-protocol/checks";
import { MOST_PHOTOS_BY_KIND, parseNewClaim, type FieldClaimKind } from "../../field-protocol/claim";
import type { FieldDownload } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import type { FieldGrant } from "../../field-protocol/queue";
import { CostError, requireCost, type Refusal } from "../../money-book/cost-error";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { isQuantityText } from "../../trips/checks";
import { LONGEST_REASON } from "../../trips/rules";
import { draftClaim, newFieldDraft, type DraftCheckpoint, type FieldDraft } from "../draft";
import { checkpointDraft } from "../draft-checkpoint";
import type { ControllerCore } from "./controller-core";
import { isSameReport, lacksPhoto, mustBeChecked, NO_REPORT } from "./report-in-hand";
import { SAVED, SavedOtherwise } from "./step-failures";

/** What a driver enters; all else in a draft is the controller's. */
export type DraftEntries = Pick<
  FieldDraft,
  | "outcome"
  | "receiver"
  | "reason"
  | "actual"
  | "amount"
  | "date"
  | "description"
  | "category"
  | "paymentClaim"
  | "method"
  | "reference"
>;

const CHECK_ENTRIES = "Check required fields, amounts, date and actual quantities before saving.";

/** Opens the camera or the picker, and keeps the photo in the report's folder; null when cancelled. */
export type AcquirePhoto = (draft: FieldDraft, reportId: string) => Promise<ExpenseAttachment | null>;

/**
 * How one report is entered: begun, filled in, photographed, checked and saved. Entries stay in memory. But a
 * phone may end an app while its camera is open, so a checkpoint of them is stored before and after each photo.
 */
export function createCaptureSteps(core: ControllerCore) {
  const { memory, state, publish, run, openGrant, requireHeld, reload } = core;
  const { store, digest, id, now } = core.ports;

  /** Whether this is the draft on the screen, and it is known what the phone has stored of it. */
  function isReady(draft: FieldDraft): boolean {
    const { report } = memory;
    return draft === report.draft && !mustBeChecked(report) && !lacksPhoto(report);
  }

  /** Fails with "forbidden" when the draft's driver may no longer work. */
  function grantOf({ companyId, userId }: FieldDraft): FieldGrant {
    const grant = openGrant();
    ensure(grant?.companyId === companyId && grant.userId === userId, "forbidden");
    return grant;
  }

  /**
   * Replaces the stored checkpoint of the report. Until the phone has answered, either the old or the new one
   * may be stored.
   */
  async function keep(next: DraftCheckpoint | null, grant: FieldGrant, check: () => void): Promise<void> {
    const { checkpoint } = memory.report;
    if (!next && !checkpoint) return;
    memory.report = { ...memory.report, unconfirmed: { next } };
    if (next) await store.drafts.write(checkpoint, next, grant, now, check);
    else if (checkpoint) await store.drafts.clear(checkpoint, grant, now, check);
    check();
    memory.report = { ...memory.report, checkpoint: next, unconfirmed: null };
  }

  function nextCheckpoint(draft: FieldDraft, attemptId: string, phase: DraftCheckpoint["phase"]) {
    const revision = (memory.report.checkpoint?.revision ?? 0) + 1;
    return checkpointDraft(draft, attemptId, revision, phase);
  }

  function showDraft(draft: FieldDraft, changes: { message?: string } = {}) {
    memory.report = { ...memory.report, draft };
    publish({ draft, refusal: undefined, ...changes });
  }

  return {
    begin(download: FieldDownload, kind: FieldClaimKind, grant: FieldGrant): boolean {
      const { report } = memory;
      if (grant !== openGrant() || core.isBusy() || report.draft || mustBeChecked(report)) return false;
      const { downloads } = state.get();
      if (!downloads.some(({ receiptId }) => receiptId === download.receiptId)) return false;
      showDraft(newFieldDraft(grant, download, kind, id, now(), grant.leaseId), { message: "" });
      return true;
    },

    edit(draft: FieldDraft, changes: Partial<DraftEntries>): boolean {
      const held = memory.report.draft;
      if (!held || !isReady(held) || !openGrant() || core.isBusy()) return false;
      if (!isSameReport(draft, held) || draft.interactionId !== held.interactionId) return false;
      showDraft(deepFreeze({ ...held, ...changes }));
      return true;
    },

    async discard(draft: FieldDraft): Promise<boolean> {
      const held = memory.report.draft;
      const grant = openGrant();
      if (!held || !grant || mustBeChecked(memory.report)) return false;
      if (draft.sourceId !== held.sourceId || draft.interactionId !== held.interactionId) return false;
      return run(async () => {
        await keep(null, grant, () => {
          requireHeld(grant);
          ensure(memory.report.draft === held, "forbidden");
        });
        memory.report = NO_REPORT;
        publish({ draft: null, photoRecovery: false, message: "" });
      });
    },

    async photo(draft: FieldDraft, acquire: AcquirePhoto): Promise<boolean> {
      if (!isReady(draft) || !openGrant() || draft.kind === "collection") return false;
      const grant = grantOf(draft);
      ensure(draft.photos.length < MOST_PHOTOS_BY_KIND[draft.kind]);
      // The camera sends the app to the background, which locks it. The photo still belongs to this driver's report.
      const requireDraft = () =>
        ensure(memory.report.draft === draft && grant.expiresAt > now(), "forbidden");
      return run(async () => {
        const attemptId = id();
        await keep(nextCheckpoint(draft, attemptId, "pending"), grant, () => {
          requireDraft();
          requireHeld(grant);
        });
        const photo = await acquire(draft, draft.sourceId);
        requireDraft();
        const next = photo ? deepFreeze({ ...draft, photos: [...draft.photos, photo] }) : draft;
        await keep(nextCheckpoint(next, attemptId, "ready"), grant, requireDraft);
        memory.report = { ...memory.report, draft: next };
        if (memory.grant) publish({ draft: next, photoRecovery: false });
      });
    },

    async resumePhoto(draft: FieldDraft): Promise<boolean> {
      if (draft !== memory.report.draft || !memory.grant || !lacksPhoto(memory.report)) return false;
      const grant = grantOf(draft);
      return run(async () => {
        await reload(grant);
        const { draft: current, checkpoint } = memory.report;
        if (!current || checkpoint?.phase !== "pending") return;
        await keep(nextCheckpoint(current, checkpoint.attemptId, "ready"), grant, () => {
          requireHeld(grant);
          ensure(memory.report.draft === current, "forbidden");
        });
        publish({
          photoRecovery: false,
          message:
            "Draft restored. The unfinished photo was not attached. Take or choose it again before saving.",
        });
      });
    },

    async validate(draft: FieldDraft): Promise<boolean> {
      const { locks } = memory;
      let refusal: Refusal | undefined;
      let message = "";
      try {
        ensure(isReady(draft), "conflict");
        grantOf(draft);
        requireNote(draft);
        requireQuantities(draft);
        parseNewClaim(await draftClaim(draft, digest), draft.download, core.reportingTime());
      } catch (failure) {
        // The money book says which entry it refuses.
        const isTold = failure instanceof CostError;
        refusal = isTold ? { message: failure.message, entry: failure.entry } : { message: CHECK_ENTRIES };
        message = isTold ? `${CHECK_ENTRIES} ${failure.message}` : CHECK_ENTRIES;
      }
      if (locks === memory.locks) publish({ message, refusal });
      return refusal === undefined;
    },

    async save(draft: FieldDraft): Promise<boolean> {
      if (!isReady(draft) || !openGrant()) return false;
      const grant = grantOf(draft);
      // A driver presses this and puts the phone away: the lock hides the work, but the report is still saved.
      const grantOfSave = () => (memory.report.draft === draft && grant.expiresAt > now() ? grant : null);
      const check = () => ensure(grantOfSave(), "forbidden");
      return run(async () => {
        const claim = await draftClaim(draft, digest);
        check();
        try {
          await core.queue.capture(grant, draft.download, claim, grantOfSave);
        } catch (failure) {
          // The phone may have saved the report in spite of the failure. Then it is no draft any more.
          await reload(grant);
          if (memory.report.draft) throw failure;
          const bytes = json(claim);
          if (!state.get().queue.some(({ wire }) => wire.bytes === bytes)) throw new SavedOtherwise();
          return;
        }
        check();
        // The checkpoint goes last: if the app is ended in between, the next start finds the report and deletes
        // the checkpoint.
        await keep(null, grant, check);
        memory.report = NO_REPORT;
        if (memory.grant) await reload(grant);
      }, SAVED);
    },
  };
}

/** Before the rules of trips refuse one of them, and don't say which. */
function requireQuantities({ kind, actual, download: { lines } }: FieldDraft): void {
  if (kind !== "delivery") return;
  for (const [place, { unit }] of lines.entries()) {
    const text = actual[place];
    const isWhole = unit !== "piece" || Number.isInteger(Number(text));
    requireCost(isQuantityText(text), "Use a plain quantity with up to three decimals", `amount ${place}`);
    requireCost(isWhole, "Enter a whole number of pieces.", `amount ${place}`);
  }
}

/** The one text that a delivery report can lack. For reports of money, the money book checks what is missing. */
function requireNote({ kind, outcome, reason }: FieldDraft): void {
  const isMissing = kind === "delivery" && outcome === "failed" && reason.trim() === "";
  requireCost(
    !isMissing,
    `Delivery reason or note is required (up to ${LONGEST_REASON} characters).`,
    "note",
  );
}
