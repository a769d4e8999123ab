/*
 * Checks the wording of money requests by sending built commands through the same JSON text that
 * the presentation parses. The table covers titles, the leading request ID and some chosen lines,
 * and a separate test covers the meaning that depends on the cash action.
 */
import { expect, test } from "vitest";
import {
  allocateFuel,
  COMPANY,
  recordDriverCash,
  recordReimbursement,
  reverseFuel,
  reviewCollection,
  reviewExpense,
  setCoverage,
  submitExpense,
} from "../../../test-support/records/money";
import type { OperationCommand } from "../../money-book/messages/operation-request";
import { operationPresentation } from "./request-presentation";

/**
 * Wraps the command in the envelope that the parser reads, and flattens each field to "label:
 * value" so that the expected lines can be plain strings.
 */
const shown = (command: OperationCommand) => {
  const presented = operationPresentation(JSON.stringify({ protocol: 1, companyId: COMPANY, command }));
  return { ...presented, fields: presented.fields.map(({ label, value }) => `${label}: ${value}`) };
};

test.each<[string, OperationCommand, string[]]>([
  ["Expense report", submitExpense(), ["Category: Fuel", "Attached photos: 0"]],
  ["Expense review", reviewExpense(), ["Decision: Approve", "Photos marked viewed: 0"]],
  ["Collection review", reviewCollection({ decision: "rejected" }), ["Decision: Reject"]],
  ["Driver cash record", recordDriverCash(), ["Action: Advance", "Recorded amount: ₱1,000.00"]],
  ["Driver cash record", recordDriverCash({ action: "count" }), ["Actual cash counted: ₱1,000.00"]],
  ["Personal expense reimbursement", recordReimbursement(), ["Method: Cash", "Submitted verification: Yes"]],
  ["Fuel allocation", allocateFuel(), ["Trip 1 · trip-2: ₱500.00"]],
  ["Fuel allocation reversal", reverseFuel(), ["Fuel expense: expense-1"]],
  ["Trip cost checklist", setCoverage(), ["Review status: Complete"]],
])("%s", (title, command, lines) => {
  const request = shown(command);
  expect(request.title).toBe(title);
  expect(request.fields[0]).toBe(`Original request: ${command.requestId}`);
  // Only the listed lines have to occur, in whatever order. The place of the request ID is fixed
  // by the check above.
  expect(request.fields).toEqual(expect.arrayContaining(lines));
});

test("a count of cash is told from cash that changes hands", () => {
  expect(shown(recordDriverCash({ action: "count" })).meaning).toContain(
    "does not reset the tracked balance",
  );
  expect(shown(recordDriverCash()).meaning).toContain("externally verified cash activity");
});
