import { expect, test } from "vitest";
import { at, COMPANY, office, recordReceipt, reviewExpense } from "../../test-support/records/money";
import { financialJson } from "../money-book/canonical-json";
import type { FinancialRequest } from "../money-book/messages/financial-request";
import type { MoneyRequest } from "../money-book/messages/money-request";
import {
  emptyFinancialJournal,
  financialScopeKey,
  parseFinancialJournal,
  prepareFinancialRequest,
} from "./financial-journal";
import { emptyOperationJournal, parseOperationJournal, prepareOperationRequest } from "./operation-journal";
import { parseRetainedJournal, type RetainedCodec } from "./retained-journal";

const scope = { companyId: COMPANY, userId: office.userId };
const request: FinancialRequest = { protocol: 1, companyId: COMPANY, command: recordReceipt() };
const bytes = prepareFinancialRequest(request);
const pending = { bytes, status: "uncertain", attempts: 1 };
const receipt = {
  protocol: 1,
  companyId: COMPANY,
  requestId: "receipt-1",
  kind: "record-customer-receipt",
  userId: office.userId,
  revision: 1,
  postedAt: at(1),
};
const completed = { bytes, receipt };
const discarded = { bytes, attempts: 2 };
const journal = (members: object) => ({ ...emptyFinancialJournal(scope), revision: 1, ...members });
const otherCompany = prepareFinancialRequest({ ...request, companyId: "south" });

test("a journal holds one request under way or confirmed, and the last one given up", () => {
  const sound = [
    emptyFinancialJournal(scope),
    { ...emptyFinancialJournal(scope), discarded: null },
    journal({}),
    ...["uncertain", "refused", "not_found", "refused_not_found"].map((status) =>
      journal({ pending: { ...pending, status } }),
    ),
    journal({ completed }),
    journal({ pending, discarded }),
  ];
  for (const value of sound) {
    const parsed = parseFinancialJournal(value, { ...scope, role: "office" } as typeof scope);
    expect(parsed).toEqual(value);
    expect(parsed).not.toBe(value);
  }

  const review = { protocol: 1, companyId: COMPANY, command: reviewExpense() };
  const { revision: _, ...operationReceipt } = { ...receipt, requestId: "review-1", kind: "review" };
  const reviewed = {
    ...emptyOperationJournal(scope),
    revision: 2,
    completed: { bytes: prepareOperationRequest(review), receipt: operationReceipt },
  };
  expect(parseOperationJournal(reviewed, scope)).toEqual(reviewed);
  expect(() => parseFinancialJournal(reviewed, scope)).toThrow("invalid_request");
});

test.each([
  ["unavailable", null],
  ["unavailable", [journal({})]],
  ["unavailable", journal({ note: "" })],
  ["unavailable", journal({ protocol: 2 })],
  ["unavailable", journal({ scope: { ...scope, userId: "office-2" } })],
  ["unavailable", journal({ scope: { ...scope, role: "office" } })],
  ["unavailable", journal({ revision: 1.5 })],
  ["unavailable", journal({ revision: 0, pending })],
  ["unavailable", journal({ revision: 0, discarded })],
  ["unavailable", journal({ pending, completed })],
  ["unavailable", journal({ pending: { ...pending, status: "sent" } })],
  ["unavailable", journal({ pending: { ...pending, attempts: 0 } })],
  ["unavailable", journal({ pending: { ...pending, receipt } })],
  ["unavailable", journal({ pending: { ...pending, bytes: bytes.replace(":", ": ") } })],
  ["unavailable", journal({ pending: { ...pending, bytes: JSON.stringify(request) } })],
  ["unavailable", journal({ pending: { ...pending, bytes: otherCompany } })],
  ["invalid_request", journal({ pending: { ...pending, bytes: "{}" } })],
  ["JSON", journal({ pending: { ...pending, bytes: bytes.slice(1) } })],
  ["unavailable", journal({ completed: { bytes, receipt: { ...receipt, revision: 2 } } })],
  ["unavailable", journal({ completed: { bytes, receipt: { ...receipt, userId: "office-2" } } })],
  ["invalid_request", journal({ completed: { bytes, receipt: null } })],
  ["unavailable", journal({ discarded: { ...discarded, attempts: 1.5 } })],
  ["unavailable", journal({ discarded: { ...discarded, bytes: otherCompany } })],
])("refuses as %s what no journal of this member can be: %j", (reason, value) => {
  expect(() => parseFinancialJournal(value, scope)).toThrow(reason);
});

test("a request's text may have 24000 characters", () => {
  const anything: RetainedCodec<MoneyRequest<string>, null> = {
    request: (value) => value as MoneyRequest<string>,
    prepare: financialJson,
    receipt: () => null,
  };
  const ofLength = (length: number) => {
    const text = (command: string) => financialJson({ protocol: 1, companyId: COMPANY, command });
    return journal({ pending: { ...pending, bytes: text("₱".repeat(length - text("").length)) } });
  };
  expect(parseRetainedJournal(ofLength(24_000), scope, anything).revision).toBe(1);
  expect(() => parseRetainedJournal(ofLength(24_001), scope, anything)).toThrow("unavailable");
});

test("a scope has one key, and names that are no identifiers have none", () => {
  expect(financialScopeKey({ userId: "u", companyId: "c" })).toBe('{"companyId":"c","userId":"u"}');
  for (const use of [financialScopeKey, emptyFinancialJournal, emptyOperationJournal]) {
    expect(() => use({ ...scope, companyId: "north side" })).toThrow("invalid_request");
  }
});
