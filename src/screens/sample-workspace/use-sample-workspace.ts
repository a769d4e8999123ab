import { useEffect, useEffectEvent, useState } from "react";
import { Keyboard } from "react-native";
import { deepFreeze } from "../../basics/records";
import type { MoneyBook } from "../../money-book/book/money-book";
import { CostError, type Refusal } from "../../money-book/cost-error";
import type { CommandKind, CommandTypes } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { useRefusal } from "../../ui/frames/refusal";
import type { ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { createEntries, type Entries } from "../../ui/kit/entries";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { expenseRequestId } from "../../workspaces/sample-money/expense-request-id";
import { bookAfter } from "./book-after";
import { useSampleBook } from "./use-sample-book";

type EventOf<Kind extends CommandKind> = MoneyEvent<CommandTypes[Kind]>;

export interface WorkspaceRules<Draft, Kind extends CommandKind> {
  emptyDraft(): Draft;
  /** The kinds of events that this screen records. A screen that only shows the history has none. */
  kinds: readonly Kind[];
  /** The user who records them, and who can't continue a request that somebody else has retained. */
  actor?: ActorFacts;
  /** The message when entries can't be reviewed, and the failure has no words of its own. */
  reviewFailed: string;
  /** Lets nothing be entered, for a reason of the screen's own. */
  isClosed?: boolean;
  /** Something runs beside the book that must end first: nothing is entered meanwhile, and nobody leaves. */
  isBusy?: boolean;
  /** Whether leaving would lose anything. By default, any entry that differs from the empty draft counts. */
  hasEntries?(draft: Draft, empty: Draft): boolean;
  /** What to change in the entries when this event was saved. By default, all are emptied. */
  emptiedBy?(event: EventOf<Kind>): Partial<Draft> | undefined;
  /** Called when the entries are dropped, to drop what the screen has chosen beside them. */
  onCleared?(): void;
  /** Called with the saved event, so that the screen can show whom or what it was about. */
  onSaved?(event: EventOf<Kind>): void;
}

/** What every new request carries. A few kinds name the records behind them instead of a revision. */
interface NewRequest {
  requestId: string;
  expectedRevision: number;
}

/** Makes an event of what was entered. Null means that an entry is still missing. */
type BuildEvent<Draft, Kind extends CommandKind> = (
  draft: Draft,
  request: NewRequest,
) => Omit<EventOf<Kind>, "at"> | null;

/** The props that the forms of the kit take. */
export interface SampleForm<Draft extends object> {
  entries: Entries<Draft>;
  choose(request: ChoiceRequest): void;
  disabled: boolean;
  /** Why the entries were refused; empty when the refused entry itself says it, or for no reason. */
  error: string;
}

/** The part of a workspace that its frame needs. */
export type SampleWorkspace = Omit<
  ReturnType<typeof useSampleWorkspace<object, CommandKind>>,
  "form" | "review" | "save"
>;

/**
 * One kind of change of the sample company's book: entered, reviewed against the book as it is, confirmed and
 * saved once. A save that was lost is found again by reading, never by entering it anew.
 */
export function useSampleWorkspace<Draft extends object, Kind extends CommandKind>(
  rules: WorkspaceRules<Draft, Kind>,
) {
  const sample = useSampleBook();
  const { controller, phase, book, freeBook, retained } = sample;
  const isOwn = (event: MoneyEvent): event is EventOf<Kind> =>
    (rules.kinds as readonly CommandKind[]).includes(event.command.kind) &&
    (!rules.actor || isSameMember(rules.actor, event.actor));

  const [refusal, setRefusal] = useState<Refusal>();
  const { refused, unsaid: error } = useRefusal(refusal);
  const [{ empty, entries }, setDraft] = useState(newDraft);
  const [reviewed, setReviewed] = useState<EventOf<Kind> | null>(null);
  const [choice, choose] = useState<ChoiceRequest | null>(null);
  const isOpen = freeBook !== null && rules.isClosed !== true && rules.isBusy !== true;
  const { hasEntries = differs } = rules;

  function newDraft() {
    const draft = rules.emptyDraft();
    const kept = createEntries(draft);
    const change: Entries<Draft>["change"] = (patch) => {
      kept.change(patch);
      setRefusal(undefined);
    };
    return { empty: draft, entries: { ...kept, change } };
  }

  function clear() {
    setDraft(newDraft());
    setReviewed(null);
    setRefusal(undefined);
    rules.onCleared?.();
  }

  const takeSaved = useEffectEvent((event: MoneyEvent) => {
    if (!isOwn(event)) return;
    const emptied = rules.emptiedBy?.(event);
    if (emptied) entries.change(emptied);
    else clear();
    rules.onSaved?.(event);
  });
  useEffect(() => {
    let { confirmed: last } = controller.getSnapshot();
    return controller.subscribe(() => {
      const { confirmed } = controller.getSnapshot();
      if (confirmed === last) return;
      last = confirmed;
      if (confirmed) takeSaved(confirmed);
    });
  }, [controller]);

  /** Makes an event of the entries, and hands it on with the book that they were entered for. */
  function enter(build: BuildEvent<Draft, Kind>, take: (event: EventOf<Kind>, on: MoneyBook) => void) {
    if (!freeBook || !isOpen) return;
    try {
      const request = { requestId: expenseRequestId(), expectedRevision: freeBook.revision };
      const built = build(entries.getSnapshot(), request);
      if (!built) return;
      take(deepFreeze({ ...built, at: new Date().toISOString() }), freeBook);
      Keyboard.dismiss();
      setRefusal(undefined);
    } catch (failure) {
      const message = failure instanceof Error ? failure.message : rules.reviewFailed;
      setRefusal({ message, entry: failure instanceof CostError ? failure.entry : undefined });
    }
  }

  return {
    ...sample,
    /** Something new may be entered. */
    isOpen,
    /** The retained request, where this is the screen that settles it. */
    original: retained && isOwn(retained) ? retained : null,
    form: { entries, choose, disabled: !isOpen, error } satisfies SampleForm<Draft>,
    /** For `RefusedContext`: shows the refusal above the entry that was refused. */
    refused,
    hasEntries: useSnapshotPart(entries, (draft) => hasEntries(draft, empty)),
    /** True while nobody may leave. */
    isBusy: phase === "saving" || rules.isBusy === true,
    choice,
    choose,
    /** The event that waits for the user's confirmation. */
    reviewed,
    /** Other records were saved since the review. */
    isStale:
      book !== null &&
      reviewed !== null &&
      "expectedRevision" in reviewed.command &&
      reviewed.command.expectedRevision !== book.revision,

    /** Tries what `build` makes of the entries on the book as it is, and asks for the user's word on it. */
    review: (build: BuildEvent<Draft, Kind>) =>
      enter(build, (event, on) => {
        bookAfter(on, event);
        setReviewed(event);
      }),
    /** Saves at once what `build` makes of the entries. The book judges it only then. */
    save: (build: BuildEvent<Draft, Kind>) => enter(build, (event) => void controller.submit(event)),
    back: () => setReviewed(null),
    clear,
  };
}

/** Whether any entry of the draft differs from the empty one's. */
export function differs<Draft extends object>(draft: Draft, empty: Draft): boolean {
  return (Object.keys(draft) as (keyof Draft)[]).some((name) => draft[name] !== empty[name]);
}

const isSameMember = (one: ActorFacts, other: ActorFacts) =>
  one.userId === other.userId && one.companyId === other.companyId;
