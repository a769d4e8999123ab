/*
 * Turns the exact JSON text of a money request into words for the screen. The parser yields a
 * command, whose kind picks a title and an entry in one table; that entry lists the fields and
 * explains the effect. The request ID is put in front whatever the kind. IDs, dates and notes pass
 * through as they stand in the command, while amounts and coded choices are put into words.
 */
import {
  parseOperationRequest,
  type OperationCommand,
  type OperationKind,
} from "../../money-book/messages/operation-request";
import type { CashAction, PaymentClaim } from "../../money-book/model/commands";
import { formatPesos, parsePesos } from "../../money-book/money";
import { costCategoryLabels, coverageLabels, paymentMethodLabels } from "../../ui/kit/money-words";

/** A request in words: what it is, what it says, and what it does. */
export interface RequestPresentation {
  title: string;
  /**
   * Starts with the original request ID. A label occurs once per request, which the summary card
   * relies on for its keys.
   */
  fields: readonly { label: string; value: string }[];
  meaning: string;
}

/** What each kind of request about trips' costs and drivers' money is called. */
export const operationTitles: Readonly<Record<OperationKind, string>> = {
  submit: "Expense report",
  review: "Expense review",
  "submit-collection": "Collection report",
  "review-collection": "Collection review",
  "record-driver-cash": "Driver cash record",
  "record-reimbursement": "Personal expense reimbursement",
  "allocate-fuel": "Fuel allocation",
  "reverse-fuel": "Fuel allocation reversal",
  "set-coverage": "Trip cost checklist",
};

interface Presentation<Command> {
  /** In the order in which they are shown. */
  fields(command: Command): readonly (readonly [label: string, value: string])[];
  /**
   * A plain string where the kind alone settles the effect, and a function where it depends on the
   * command, as with a cash count.
   */
  meaning: string | ((command: Command) => string);
}

/**
 * Amounts travel as text in pesos. Parsing and formatting them again gives one style, such as
 * ₱1,000.00, and text that is no amount never reaches the screen as if it were one.
 */
const pesos = (text: string) => formatPesos(parsePesos(text));
const yesOrNo = (isTrue: boolean) => (isTrue ? "Yes" : "No");
const decisionWords = { approved: "Approve", rejected: "Reject" } as const;
export const paymentClaimLabels: Readonly<Record<PaymentClaim, string>> = {
  company_funds: "Company funds",
  personal_funds: "Personal funds",
  unpaid: "Unpaid",
};
const cashWords: Record<CashAction, string> = {
  advance: "Advance",
  handover: "Cash handover",
  expense: "Company-cash expense",
  count: "Cash count",
};

/**
 * The mapped type asks for an entry for each kind and hands its functions the command of that kind
 * alone. A new kind therefore doesn't compile until it has its wording here, and its title above.
 */
const PRESENTATIONS: {
  readonly [Kind in OperationKind]: Presentation<Extract<OperationCommand, { kind: Kind }>>;
} = {
  submit: {
    // The list of attachments is optional, and a missing one counts as 0 photos.
    fields: (command) => [
      ["Trip", command.tripId],
      ["Category", costCategoryLabels[command.category]],
      ["Claimed amount", pesos(command.amountPesos)],
      ["Paid with", paymentClaimLabels[command.paymentClaim]],
      ["Expense date", command.incurredDate],
      ["Description", command.description],
      ["Attached photos", `${command.attachments?.length ?? 0}`],
    ],
    meaning: "A received claim still needs office review. It is not an approved expense.",
  },
  review: {
    fields: (command) => [
      ["Expense", command.expenseId],
      ["Decision", decisionWords[command.decision]],
      ["Note", command.note],
      ["Photos marked viewed", `${command.viewedAttachmentIds?.length ?? 0}`],
    ],
    meaning: "This records a review; it does not transfer money.",
  },
  "submit-collection": {
    fields: (command) => [
      ["Trip", command.tripId],
      ["Customer", command.customerId],
      ["Claimed amount", pesos(command.amountPesos)],
      ["Received date", command.receivedDate],
      ["Method", paymentMethodLabels[command.method]],
      ["Reference", command.reference],
      ["Note", command.note],
    ],
    meaning: "A received collection report needs office verification. It does not add trip revenue.",
  },
  "review-collection": {
    fields: (command) => [
      ["Collection report", command.collectionId],
      ["Decision", decisionWords[command.decision]],
      ["Note", command.note],
      ["Submitted verification", yesOrNo(command.verified)],
    ],
    meaning: "Office verification records the collection separately from trip revenue.",
  },
  "record-driver-cash": {
    // The amount of a count is what was found, not what changed hands, so its label differs. The
    // expense line is spread in only when the command has an expense ID; otherwise the empty list
    // adds nothing, and the fields end with the verification.
    fields: (command) => [
      ["Action", cashWords[command.action]],
      ["Driver", command.driverId],
      [command.action === "count" ? "Actual cash counted" : "Recorded amount", pesos(command.amountPesos)],
      ["Cash date", command.occurredDate],
      ["Reference", command.reference],
      ["Note", command.note],
      ["Submitted verification", yesOrNo(command.verified)],
      ...(command.expenseId === undefined ? [] : [["Expense", command.expenseId] as const]),
    ],
    meaning: ({ action }) =>
      action === "count"
        ? "A cash count records what was counted. It does not reset the tracked balance or settle a difference."
        : "This records externally verified cash activity. It does not transfer money or add trip revenue.",
  },
  "record-reimbursement": {
    // The amount is a running total. If ₱300 was paid back earlier and ₱200 is paid now, this
    // request carries ₱500, and the label has to say so.
    fields: (command) => [
      ["Driver", command.driverId],
      ["Personal expense", command.expenseId],
      ["Total reimbursed after this record", pesos(command.totalReimbursedPesos)],
      ["Paid date", command.paidDate],
      ["Method", paymentMethodLabels[command.method]],
      ["Reference", command.reference],
      ["Note", command.note],
      ["Submitted verification", yesOrNo(command.verified)],
    ],
    meaning:
      "The amount is the cumulative reimbursed total, not an additional payment. Reimbursement is separate from company cash held by the driver.",
  },
  "allocate-fuel": {
    // Places count from 0, so the first line reads "Trip 1". The number keeps the labels apart,
    // and the trip ID beside it lets the summary find the trip that is meant.
    fields: (command) => [
      ["Fuel expense", command.expenseId],
      ["Allocation note", command.note],
      ...command.lines.map(
        ({ tripId, amountPesos }, place) => [`Trip ${place + 1} · ${tripId}`, pesos(amountPesos)] as const,
      ),
    ],
    meaning:
      "This splits an approved fuel expense across trips. It does not create a second expense or move cash.",
  },
  "reverse-fuel": {
    fields: (command) => [
      ["Fuel expense", command.expenseId],
      ["Original allocation", command.allocationRequestId],
      ["Trip", command.tripId],
      ["Correction reason", command.reason],
    ],
    meaning:
      "Owner correction of the full original allocation line. The original history stays recorded; no cash moves.",
  },
  "set-coverage": {
    fields: (command) => [
      ["Trip", command.tripId],
      ["Category", costCategoryLabels[command.category]],
      ["Review status", coverageLabels[command.state]],
      ["Review reason", command.reason],
    ],
    meaning:
      "This reviews cost completeness. It does not create costs, settle payments or financially close a trip.",
  },
};

/** Reads a request from the very text that is sent. Refuses what is none. */
export function operationPresentation(bytes: string): RequestPresentation {
  // Text that is not JSON throws here, before anything is put into words, so callers get a whole
  // presentation or none.
  const { command } = parseOperationRequest(JSON.parse(bytes));
  // A kind known only at run time loses the link between entry and command type, hence the cast.
  // It holds as long as the entry is looked up by the kind of the very command that is passed to
  // it below.
  const { fields, meaning } = PRESENTATIONS[command.kind] as Presentation<OperationCommand>;
  const shown = [["Original request", command.requestId] as const, ...fields(command)];
  return {
    title: operationTitles[command.kind],
    fields: shown.map(([label, value]) => ({ label, value })),
    meaning: typeof meaning === "string" ? meaning : meaning(command),
  };
}
