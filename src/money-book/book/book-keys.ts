import { ENTITIES_BY_FOLD } from "../folds/fold-kinds";
import type { EntityKind } from "../model/records";

/** The keys under which the field server stores a book as rows. Kinds never contain ":". */
export const bookKey = {
  event: (requestId: string) => `event:${requestId}`,
  entity: (kind: string, id: string) => `entity:${kind}:${id}`,
  children: (kind: string, parentId: string) => `children:${kind}:${parentId}`,
  key: (kind: string, value: string) => `key:${kind}:${value}`,
  summary: (kind: string, id: string) => `summary:${kind}:${id}`,
};

/** The kinds of records that commands write. Folds write all others. */
const RECORDED = [
  "expense",
  "collection",
  "charge",
  "correction",
  "receipt",
  "coverage",
  "coverage-latest",
  "expense-touches",
] as const satisfies readonly EntityKind[];

/** Every kind of entity, in the order in which a rebuilt book is compared with its rows. */
export const ENTITY_KINDS: readonly EntityKind[] = Object.freeze([
  ...RECORDED,
  ...ENTITIES_BY_FOLD.O,
  ...ENTITIES_BY_FOLD.S,
  ...ENTITIES_BY_FOLD.C,
  ...ENTITIES_BY_FOLD.M,
] satisfies readonly EntityKind[]);

/** A step asked for a row that was not loaded before it. It says nothing about the command. */
export class UnplannedReadError extends Error {
  override readonly name = "UnplannedReadError";

  constructor(rowKey: string) {
    super(`Unplanned money book read: ${rowKey}`);
  }
}
