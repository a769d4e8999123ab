import { deepFreeze, hasExactKeys, isRecord } from "../../basics/records";
import { canonicalCopy } from "../../money-book/canonical-json";
import type { DriverFacts } from "../../money-book/model/snapshots";
import { id } from "../../trips/checks";
import type { Trip } from "../../trips/trip";
import { exact, iso, json, protocolIn } from "../checks";
import { ensure } from "../field-error";
import { newDispatchId } from "./checks";
import type { DispatchOutcome, DispatchProtocol } from "./command-rule";
import type { DispatchCommand, DispatchKind } from "./commands";
import { dispatchRuleOf } from "./registry";
import type { SetupRecord } from "./setup-records";
import type { ScheduleEntry } from "./work-dates";

/** One change that the office wants of its setup list or its trips. */
export interface DispatchRequest {
  protocol: DispatchProtocol;
  companyId: string;
  requestId: string;
  command: DispatchCommand;
}

export interface DispatchReceipt extends DispatchOutcome {
  protocol: DispatchProtocol;
  companyId: string;
  userId: string;
  requestId: string;
  kind: DispatchKind;
  committedAt: string;
}

/** What the office plans with. */
export interface DispatchDirectory {
  records: readonly SetupRecord[];
  trips: readonly Trip[];
  schedules: readonly ScheduleEntry[];
  drivers: readonly DriverFacts[];
  /** The names of those who have left, whose reports are still there. Older servers don't tell, and older phones don't ask. */
  former?: readonly Pick<DriverFacts, "id" | "label">[];
}

/** What a request would change, shown before the user confirms it. Members that it doesn't change are null. */
export interface DispatchPreview {
  request: DispatchRequest;
  record: SetupRecord | null;
  trip: Trip | null;
  /** The new trip that a remainder would become. */
  child: Trip | null;
  schedule: ScheduleEntry | null;
  driver: DriverFacts | null;
  /**
   * The ids of other trips for the same site, truck and day, or of other records with the same name: a colleague may
   * just have entered this one. Older servers don't tell, and older phones don't ask.
   */
  alike?: readonly string[];
  /**
   * The truck of the last of these trips. Phones that ask for it are also told of trips with the same load and another
   * truck. Older ones would say that the truck is the same.
   */
  alikeTruck?: string;
  /**
   * The trip's driver has reported money that is still to be approved or recorded. Once the trip is another's, nobody
   * can do either.
   */
  openMoney?: boolean;
  /** The digest of all of the above. While it stays the same, the request would still do what was shown. */
  fingerprint: string;
}

export type DispatchResult = { status: "committed"; receipt: DispatchReceipt } | { status: "not_found" };

const LONGEST_REQUEST = 32_000;

export function parseDispatchRequest(value: unknown): DispatchRequest {
  protocolIn(value, [1, 2]);
  exact(value, "protocol companyId requestId command");
  const { protocol, companyId, requestId, command } = value;
  id(companyId);
  newDispatchId(requestId);
  ensure(json(value).length <= LONGEST_REQUEST && isRecord(command));
  const rule = dispatchRuleOf(command["kind"]);
  const members = rule?.members[protocol as DispatchProtocol];
  ensure(rule && members);
  ensure(hasExactKeys(command, ["kind", ...members]));
  rule.check(command);
  return deepFreeze(canonicalCopy(value)) as unknown as DispatchRequest;
}

/** Checks the server's reply against the request and the member it must answer. */
export function parseDispatchResult(
  reply: unknown,
  request: DispatchRequest,
  userId: string,
): DispatchResult {
  ensure(isRecord(reply));
  if (reply["status"] === "not_found") {
    exact(reply, "status");
    return deepFreeze({ status: "not_found" });
  }
  exact(reply, "status receipt");
  ensure(reply.status === "committed");
  const { protocol, companyId, requestId, command } = request;
  const wanted = { protocol, companyId, userId, requestId, kind: command.kind, ...outcomeOf(command) };
  const { receipt } = reply;
  exact(receipt, "protocol companyId userId requestId kind recordId version childId committedAt");
  ensure(Object.entries(wanted).every(([name, value]) => receipt[name as keyof typeof wanted] === value));
  iso(receipt.committedAt);
  return deepFreeze(canonicalCopy(reply)) as unknown as DispatchResult;
}

/** What a committed command did, as its receipt says it. */
export function outcomeOf(command: DispatchCommand): DispatchOutcome {
  return dispatchRuleOf(command.kind)!.outcome(command);
}
