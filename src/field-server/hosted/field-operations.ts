import type { UnknownRecord } from "../../basics/records";
import type { ErrorReport } from "../../error-reporting/error-reporter";
import type { SendMode } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { DeliveryReview } from "../../field-protocol/review-messages";
import { parseCostSourceRequest } from "../../money-book/messages/cost-source";
import type { FinancialReadRequest } from "../../money-book/messages/financial-read";
import { parseMoneySourceRequest } from "../../money-book/messages/money-source";
import { REFERENCE_USED } from "../../money-book/receipts/references";
import type { HostedRequestServices } from "./hosted-field-server";

/** What was posted: the text as it came, and what it says. */
export interface Posted {
  text: string;
  content: UnknownRecord;
  /** Newer members of the answer that the phone asks for. No other phone may find them in it. */
  also: readonly string[];
}

type Operation = (services: HostedRequestServices, posted: Posted) => Promise<unknown>;

const takeIn =
  (mode: SendMode): Operation =>
  ({ intake, session }, { content }) =>
    intake.intake(session.companyId, session.token, content, mode);

const review =
  (mode: SendMode): Operation =>
  ({ intake, session }, { content }) =>
    intake.review(session.token, content as unknown as DeliveryReview, mode);

/** Money requests are kept and compared as texts. */
const sendMoney =
  (service: "financial" | "billing", mode: SendMode): Operation =>
  (services, { text }) => {
    const { userId, token } = services.session;
    return services[service].send(text, userId, token, mode);
  };

/**
 * Leaves the newer members out of the answer that the phone hasn't asked for: older phones would refuse the
 * answer.
 */
const withNewer =
  (members: readonly string[], operation: Operation): Operation =>
  async (services, posted) => {
    const answer = (await operation(services, posted)) as UnknownRecord;
    const unknown = members.filter((member) => !posted.also.includes(member));
    return Object.fromEntries(Object.entries(answer).filter(([name]) => !unknown.includes(name)));
  };

/** Everything that phones ask the company's server, by the name in the address. */
export const FIELD_OPERATIONS: Readonly<Record<string, Operation>> = {
  download: ({ intake, session }) => intake.download(session.companyId, session.token),
  "trip-fates": ({ intake, session }, { content }) =>
    intake.fates(session.companyId, session.token, content["tripIds"] as readonly string[]),
  intake: takeIn("post"),
  result: takeIn("result"),
  async inbox({ intake, session }, { also }) {
    const rows = await intake.inbox(session.companyId, session.token);
    return also.includes("seenToAt") ? rows : rows.map(({ seenToAt: _seenToAt, ...row }) => row);
  },
  "delivery-review": review("post"),
  "delivery-result": review("result"),
  async "report-seen-to"({ intake, session }, { content: { sourceId } }) {
    await intake.seeTo(session.companyId, session.token, textOf(sourceId));
    return { status: "noted" };
  },
  async proof({ intake, session }, { content: { sourceId, photoId } }) {
    const { companyId, token } = session;
    const { uri } = await intake.openProof(companyId, token, textOf(sourceId), textOf(photoId));
    return { uri };
  },

  async "dispatch-directory"({ dispatch, formerDrivers }, { also }) {
    // It refuses drivers: what follows is the office's alone.
    const directory = await dispatch.directory();
    return also.includes("former") ? { ...directory, former: await formerDrivers() } : directory;
  },
  "dispatch-preview": ({ dispatch }, { content, also }) => dispatch.preview(content, also),
  async "dispatch-validate"({ dispatch }, { content }) {
    await dispatch.validate(content);
    return { status: "valid" };
  },
  "dispatch-send": ({ dispatch }, { content }) => dispatch.send(content, "post"),
  "dispatch-result": ({ dispatch }, { content }) => dispatch.send(content, "result"),

  "financial-prepare": ({ financial }, { content: { sourceId, admit } }) => {
    ensure(typeof admit === "boolean");
    return financial.prepare(textOf(sourceId), admit);
  },
  "financial-send": sendMoney("financial", "post"),
  "financial-result": sendMoney("financial", "result"),
  "financial-outcomes": withNewer(["uncounted", "seenTo"], ({ financial }) => financial.outcomes()),
  async "financial-decisions"({ financial }, { also }) {
    const decisions = await financial.decisions();
    // Older phones would take this status for a decision of the office, and nobody would have the payment reported
    // again.
    return also.includes(REFERENCE_USED)
      ? decisions
      : decisions.filter(({ status }) => status !== REFERENCE_USED);
  },

  "cost-read": ({ readers, session: { userId, role, token } }, { content }) =>
    readers.cost.read(parseCostSourceRequest(content), userId, role, token),
  "money-read": ({ readers, session: { userId, role, token } }, { content }) =>
    readers.money.read(parseMoneySourceRequest(content), userId, role, token),
  "context-read": withNewer(["uncounted"], ({ readers, session: { userId, role, token } }, { content }) =>
    readers.context.read(content as never, userId, role, token),
  ),
  "history-read": ({ readers, session: { userId, role, token } }, { content }) =>
    readers.financial.read(content as unknown as FinancialReadRequest, userId, role, token),
  "financial-directory": ({ readers }) => readers.directory(),
  money: withNewer(["unrecorded", "chargedNothing"], ({ readers }) => readers.companyMoney()),

  "billing-send": sendMoney("billing", "post"),
  "billing-result": sendMoney("billing", "result"),
  "billing-context": withNewer(["hasHistory"], ({ billingReads }, { content }) =>
    billingReads.context(content["intent"]),
  ),
  "billing-preview": ({ billingReads }, { content }) => billingReads.preview(content),
  "billing-directory": ({ billingReads }) => billingReads.directory(),

  "error-report": ({ reportError }, { content: { appVersion, screen, message, stack } }) => {
    const report: ErrorReport = {
      appVersion: storable(appVersion),
      screen: storable(screen),
      message: storable(message),
      stack: storable(stack),
    };
    return reportError(report);
  },
};

function textOf(value: unknown): string {
  ensure(typeof value === "string");
  return value;
}

/** The database keeps every character but this one. */
function storable(value: unknown): string {
  return textOf(value).replaceAll("\0", "");
}
