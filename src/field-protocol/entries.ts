import { frozenCopy, isRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { requireFinancial } from "../money-book/financial-error";

const LONGEST_TEXT = 240;
const LONGEST_CHOICE = 40;
/** The office's word that it has checked what it entered. */
const MARKS = ["verified", "reviewed"];

/**
 * What the office has entered in a form, after an edit. Each field takes what it is like in the empty form:
 * a text, a mark, or a choice where that has null; lists and tables are checked by `requireTable`. A mark
 * holds only for what stood there when it was set: any other edit clears it.
 */
export function editEntries<Draft extends object>(
  draft: Draft,
  patch: unknown,
  empty: object | undefined,
  requireTable: (value: unknown) => void,
): Draft {
  requireFinancial(empty && isRecord(patch), "invalid_request");
  for (const [name, value] of Object.entries(patch)) {
    requireFinancial(name !== "kind" && Object.hasOwn(empty, name), "invalid_request");
    const initial = (empty as Readonly<Record<string, unknown>>)[name];
    if (typeof initial === "object" && initial !== null) requireTable(value);
    else requireFinancial(fits(value, initial), "invalid_request");
  }
  const cleared = MARKS.filter(
    (mark) => Object.hasOwn(empty, mark) && Object.keys(patch).some((name) => name !== mark),
  );
  return frozenCopy({ ...draft, ...patch, ...Object.fromEntries(cleared.map((mark) => [mark, false])) });
}

function fits(value: unknown, initial: unknown): boolean {
  if (initial === null) return value === null || isTextUpTo(value, LONGEST_CHOICE);
  return typeof initial === "boolean" ? typeof value === "boolean" : isTextUpTo(value, LONGEST_TEXT);
}
