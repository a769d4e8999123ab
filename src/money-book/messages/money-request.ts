import { isCanonicalTime } from "../../basics/dates";
import { hasExactKeys, isRecord, type UnknownRecord } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type { CompanyRole } from "../model/snapshots";

/**
 * A money command on its way to the company's book. Phone and server tell two requests apart by their
 * canonical texts.
 */
export interface MoneyRequest<Command> {
  protocol: 1;
  companyId: string;
  command: Command;
}

/** The common part of every receipt: this member's command was posted at this time. */
export interface MoneyReceipt<Kind extends string> {
  protocol: 1;
  companyId: string;
  requestId: string;
  kind: Kind;
  userId: string;
  postedAt: string;
}

/** The form of one kind of command. */
export interface KindFormat<Command> {
  /** The roles that may send it. */
  sentBy: readonly CompanyRole[];
  /** The members that this kind has besides those of every kind. For some kinds they depend on the command's values. */
  members: readonly MemberOf<Command>[] | ((command: UnknownRecord) => readonly MemberOf<Command>[]);
}

type MemberOf<Command> = Command extends unknown ? keyof Command & string : never;

/** What differs between the protocols of money commands. */
export interface CommandFormat {
  kinds: Readonly<Record<string, KindFormat<never>>>;
  everyKind: readonly string[];
  lists: Readonly<Record<string, (value: unknown) => void>>;
  text(name: string, value: unknown): void;
}

export const OWNER: readonly CompanyRole[] = ["owner"];
export const OFFICE: readonly CompanyRole[] = ["owner", "office"];

/** Checks a request by its form alone. The book judges what it says. */
export function requireMoneyRequest(value: unknown, format: CommandFormat): void {
  requireFinancial(
    hasExactKeys(value, ["protocol", "companyId", "command"]) && value.protocol === 1,
    "invalid_request",
  );
  financialId(value.companyId);
  const { command } = value;
  requireFinancial(
    isRecord(command) && typeof command["kind"] === "string" && Object.hasOwn(format.kinds, command["kind"]),
    "invalid_request",
  );
  const { members } = format.kinds[command["kind"]]!;
  const own = typeof members === "function" ? members(command) : members;
  requireFinancial(hasExactKeys(command, [...format.everyKind, ...own]), "invalid_request");
  for (const [name, member] of Object.entries(command)) requireMember(name, member, format);
}

export function maySend(role: CompanyRole, kind: string, { kinds }: Pick<CommandFormat, "kinds">): boolean {
  return Object.hasOwn(kinds, kind) && kinds[kind]!.sentBy.includes(role);
}

/** Whether a receipt answers this request of this member. */
export function isReceiptOf(
  receipt: Readonly<Record<keyof MoneyReceipt<string>, unknown>>,
  { companyId, command }: MoneyRequest<{ kind: string; requestId: string }>,
  userId: string,
): boolean {
  return (
    receipt.protocol === 1 &&
    receipt.companyId === companyId &&
    receipt.requestId === command.requestId &&
    receipt.kind === command.kind &&
    receipt.userId === userId &&
    isCanonicalTime(receipt.postedAt)
  );
}

/** Checks a member by the first rule that fits its name. */
function requireMember(name: string, value: unknown, { lists, text }: CommandFormat): void {
  if (Object.hasOwn(lists, name)) lists[name]!(value);
  else if (name.endsWith("Id")) financialId(value);
  else if (name.startsWith("expected")) {
    requireFinancial(isWhole(value, name === "expectedRevision" ? 0 : 1), "invalid_request");
  } else if (name === "verified" || name === "reviewed") {
    requireFinancial(typeof value === "boolean", "invalid_request");
  } else text(name, value);
}
