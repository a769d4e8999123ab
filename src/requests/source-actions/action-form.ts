import type { EntryName, Refusal } from "../../money-book/cost-error";
import type { ActionContext } from "../../money-book/messages/action-context";
import type { CostSourceDetail, CostSourceView } from "../../money-book/messages/cost-source";
import type { SourceAction, SourceDetail, SourceView } from "../../money-book/messages/source-actions";
import type { CommandTypes } from "../../money-book/model/commands";
import { formatPesos, type Centavos } from "../../money-book/money";

/** A record, and what the form of the action needs beside it. */
export interface ActionBundle {
  readonly detail: SourceDetail;
  readonly context: ActionContext;
}

/** The records and facts that a request is made of, together with the entries. */
export interface ActionFacts extends ActionBundle {
  /** The photos that the user opened, in order. */
  readonly viewedIds: readonly string[];
  /** The records that `related` asked for. */
  readonly related: readonly CostSourceDetail[];
  /** Today's date in Manila. */
  readonly today: string;
}

/** What a request does to the money, shown beside it. */
export interface PreviewLine {
  readonly label: string;
  readonly value: string;
  /** The amount is less than expected, and the reason is known. */
  readonly isExplained?: boolean;
}

/** One kind of action: its empty form, and the command that its entries come to. */
export interface ActionForm<Action extends SourceAction, Fields> {
  readonly empty: Fields;
  /** Further records that the command depends on. */
  related?(entered: Fields, bundle: ActionBundle): readonly RelatedSource[];
  /**
   * Makes the command, or refuses in a sentence for the user. What only a broken form can enter is left for the
   * request's own check.
   */
  build(entered: Fields, facts: ActionFacts): Built<CommandTypes[Action]>;
}

export interface RelatedSource {
  readonly view: CostSourceView;
  readonly sourceId: string;
}

interface Built<Command> {
  command: Omit<Command, "kind" | "requestId">;
  preview?: readonly PreviewLine[];
}

/** Why an action can't go on with these entries. */
export class SourceActionError extends Error implements Refusal {
  override readonly name = "SourceActionError";

  constructor(
    message: string,
    readonly entry?: EntryName,
  ) {
    super(message);
  }
}

export function actionCheck(condition: unknown, sentence: string, entry?: EntryName): asserts condition {
  if (!condition) throw new SourceActionError(sentence, entry);
}

/** The record. Refuses it unless it is of one of these views. */
export function sourceOf<View extends SourceView>(
  { detail }: ActionBundle,
  ...views: readonly View[]
): Extract<SourceDetail, { view: View }> {
  requireMatch((views as readonly SourceView[]).includes(detail.view));
  return detail as Extract<SourceDetail, { view: View }>;
}

export function requireMatch(condition: unknown): asserts condition {
  actionCheck(condition, "The selected source does not match this action.");
}

export function previewLine(label: string, amount: Centavos): PreviewLine {
  return { label, value: formatPesos(amount) };
}
