import { createGeneration } from "../../../basics/generation";
import { createObservable } from "../../../basics/observable";
import { phMobile } from "../../../basics/ph-mobile";
import { MOST_DRIVERS } from "../../../money-book/model/snapshots";
import { normalizeContact, personName } from "../../../team/team-names";
import type { SetupCodeRecord, SetupListingRow } from "../../../team/team-writes";
import { contactOf, type TeamListing, type TeamMemberRow, type TeamPort } from "./team-port";
import {
  EMAIL_HINT,
  MOBILE_HINT,
  NAME_HINT,
  NO_MORE_DRIVERS,
  teamFailure,
  type RefusalWords,
} from "./team-words";

/** A setup code, which nobody can ask for again. */
export interface ShownCode {
  readonly contact: string;
  readonly code: string;
  readonly isOffice: boolean;
}

export interface TeamState {
  /** Undefined until it was read once. */
  readonly listing: TeamListing | undefined;
  /** The last reading had no answer. */
  readonly isUnread: boolean;
  /** The result of the last action, or why it was not done. Each action has a new object. */
  readonly told: { readonly text: string; readonly isRefusal: boolean };
  readonly isBusy: boolean;
  readonly code: ShownCode | undefined;
  /** The member whose authenticator the last action was about: the result is shown beside them, too. */
  readonly resetUserId: string | undefined;
}

export type TeamController = ReturnType<typeof createTeamController>;

/**
 * An owner's work on the team: one action at a time, and the list read again after each, whatever came
 * of it. Actions yield whether they were done.
 */
export function createTeamController(port: TeamPort) {
  const state = createObservable<TeamState>({
    listing: undefined,
    isUnread: false,
    told: { text: "", isRefusal: false },
    isBusy: false,
    code: undefined,
    resetUserId: undefined,
  });
  const asked = createGeneration();
  let isDisposed = false;

  function change(changed: Partial<TeamState>) {
    if (!isDisposed) state.set({ ...state.get(), ...changed });
  }

  async function load() {
    if (isDisposed) return;
    // A list that was asked for before the last action may come after the one that shows its result.
    const isLatest = asked.next();
    try {
      const listing = await port.load();
      if (isLatest()) change({ listing, isUnread: false });
    } catch (failure) {
      if (isLatest()) change({ ...told(teamFailure(failure)), isUnread: true });
    }
  }

  async function run(
    action: () => Promise<Partial<TeamState>>,
    words?: RefusalWords,
    resetUserId?: string,
  ): Promise<boolean> {
    if (isDisposed || state.get().isBusy) return false;
    change({ isBusy: true, resetUserId: undefined });
    try {
      change({ ...(await action()), isBusy: false, resetUserId });
      return true;
    } catch (failure) {
      change({ told: { text: teamFailure(failure, words), isRefusal: true }, isBusy: false, resetUserId });
      return false;
    } finally {
      void load();
    }
  }

  /** Refuses entries without asking the server, and says what is wrong with them. */
  function refuse(hint: string): false {
    change({ told: { text: hint, isRefusal: true }, resetUserId: undefined });
    return false;
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    load,
    /** Reads the list again after a failure, and takes that failure's message away. */
    async loadAgain(): Promise<void> {
      change({ ...told(""), isUnread: false });
      await load();
    },

    async addDriver(typedName: string, typedPhone: string): Promise<boolean> {
      const name = accepted(personName, typedName);
      if (name === null) return refuse(NAME_HINT);
      const phone = phMobile(typedPhone);
      if (phone === null) return refuse(MOBILE_HINT);
      return run(async () => shown(await port.addDriver(phone, name)), wordsForDrivers(state.get()));
    },
    async addOffice(typedName: string, typedEmail: string): Promise<boolean> {
      const name = accepted(personName, typedName);
      if (name === null) return refuse(NAME_HINT);
      if (accepted((text) => normalizeContact("office", text), typedEmail) === null)
        return refuse(EMAIL_HINT);
      return run(async () => shown(await port.addOffice(typedEmail, name)), { invalid: EMAIL_HINT });
    },
    replace(setup: SetupListingRow) {
      const isOneMore = setup.phone !== undefined && setup.state !== "pending";
      const words = isOneMore ? wordsForDrivers(state.get()) : {};
      return run(async () => {
        change({ code: undefined });
        return shown(await port.replace(setup));
      }, words);
    },
    revoke: (setup: SetupListingRow) =>
      run(async () => {
        change({ code: undefined });
        await port.revoke(setup);
        return told(`Setup for ${contactOf(setup)} revoked. Its code no longer works.`);
      }),
    async rename(userId: string, typedName: string): Promise<boolean> {
      const name = accepted(personName, typedName);
      if (name === null) return refuse(NAME_HINT);
      const words = {
        forbidden: "Only an Owner of this company can rename its members. Check your account and try again.",
        invalid: NAME_HINT,
      };
      return run(async () => {
        await port.rename(userId, name);
        return told(`Name saved: ${name}.`);
      }, words);
    },
    resetAuthenticator({ userId, label }: TeamMemberRow): Promise<boolean> {
      const forbidden =
        "Reset was refused. Verify your own authenticator again, then check this person is an active Office member of only this company.";
      return run(
        async () => {
          await port.resetAuthenticator(userId);
          return told(
            `Authenticator reset for ${label}. They were signed out and will set up a new authenticator at their next sign-in.`,
          );
        },
        { forbidden },
        userId,
      );
    },
    hideCode: () => change({ code: undefined }),
    dispose() {
      change({ code: undefined });
      isDisposed = true;
    },
  };
}

const told = (text: string) => ({ told: { text, isRefusal: false } });

/** The server answers "conflict" also when there are too many drivers. Whether there are is seen in the list. */
function wordsForDrivers({ listing }: TeamState): RefusalWords {
  if (!listing) return {};
  const drivers = listing.members.filter(({ role, status }) => role === "driver" && status === "active");
  const expected = listing.setups.filter(({ phone, state }) => phone !== undefined && state === "pending");
  return drivers.length + expected.length < MOST_DRIVERS ? {} : { conflict: NO_MORE_DRIVERS };
}

function shown(record: SetupCodeRecord): Partial<TeamState> {
  const { code } = record;
  if (code === undefined) return told("This request was already saved. Use Replace below to get a new code.");
  const contact = contactOf(record);
  return {
    ...told(`Setup code ready for ${contact}.`),
    code: { contact, code, isOffice: record.phone === undefined },
  };
}

/** What the check makes of the text, or null when it refuses it. */
function accepted(check: (text: string) => string, text: string): string | null {
  try {
    return check(text);
  } catch {
    return null;
  }
}
