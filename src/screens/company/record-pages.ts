import type { Page } from "../../app-api/api-pages";
import { createGeneration } from "../../basics/generation";
import { createObservable } from "../../basics/observable";
import type { Access } from "../../kept-saves/live-sign-in";
import { isOpen, type SaveSnapshot } from "../../kept-saves/save-workflow";
import type { Watched } from "../../ui/use-snapshot";

export interface RecordPagesSnapshot<Row, Kind, Result> {
  /** The state of the workflow that saves records. */
  readonly flow: SaveSnapshot<Result>;
  /** Which of the company's lists is shown. */
  readonly kind: Kind;
  /** The records of the shown page alone. */
  readonly records: readonly Row[];
  readonly nextAfterId: string | null;
  readonly status: "idle" | "loading" | "loaded" | "error";
  /** Why the page could not be read. */
  readonly message: string;
}

export interface RecordPagesOptions<Row, Kind, Result> {
  controller: Watched<SaveSnapshot<Result>> & { restore(): Promise<void> };
  /** The list that is shown first. */
  kind: Kind;
  list(kind: Kind, afterId?: string): Promise<Page<Row>>;
  /** What the user reads when a page can't be read. */
  failure: string;
  /** Whether the user has access, for a workflow that is also blocked without it. */
  access?(): Access;
}

const ACCESS_NEEDED = "Access needs checking. Your entries remain saved privately.";
const WITHOUT_ACCESS: Readonly<Record<Exclude<Access, "confirmed">, string>> = {
  unknown: `${ACCESS_NEEDED} If you have no signal, check again once it is back.`,
  refused: `${ACCESS_NEEDED} The company doesn't let you into its records now: ask its owner.`,
};
const NO_PAGE = { records: [], nextAfterId: null, status: "idle", message: "" } as const;

/** A company's records page by page, shown only while the workflow that saves them is open. */
export function createRecordPages<Row, Kind, Result>(options: RecordPagesOptions<Row, Kind, Result>) {
  const { controller, list, failure, access } = options;
  const state = createObservable<RecordPagesSnapshot<Row, Kind, Result>>({
    flow: flowNow(),
    kind: options.kind,
    ...NO_PAGE,
  });
  const asked = createGeneration();

  /** A workflow that is blocked only for want of access says so, instead of blaming what the phone keeps. */
  function flowNow(): SaveSnapshot<Result> {
    const flow = controller.getSnapshot();
    const standing = access?.() ?? "confirmed";
    return flow.kind === "blocked" && standing !== "confirmed"
      ? { ...flow, message: WITHOUT_ACCESS[standing] }
      : flow;
  }

  controller.subscribe(() => {
    const flow = flowNow();
    if (isOpen(flow)) {
      state.set({ ...state.get(), flow });
    } else {
      asked.next();
      state.set({ flow, kind: state.get().kind, ...NO_PAGE });
    }
  });

  const isBusy = () => state.get().flow.busy || state.get().status === "loading";

  async function load(kind: Kind, afterId?: string) {
    const { flow } = state.get();
    if (isBusy() || !isOpen(flow)) return;
    const isCurrent = asked.next();
    state.set({ flow, kind, ...NO_PAGE, status: "loading" });
    const page = await list(kind, afterId).catch(() => null);
    if (!isCurrent()) return;
    const read = page
      ? { ...page, status: "loaded" as const }
      : { status: "error" as const, message: failure };
    state.set({ ...state.get(), ...read });
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    /** Checks the user's access, finds a save that is still kept, and reads the first page. */
    async open() {
      if (isBusy()) return;
      await controller.restore();
      await load(state.get().kind);
    },
    load,
    reload: () => load(state.get().kind),
    async nextPage() {
      const { kind, nextAfterId } = state.get();
      if (nextAfterId !== null) await load(kind, nextAfterId);
    },
  };
}
