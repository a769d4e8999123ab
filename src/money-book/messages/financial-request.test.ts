/*
 * Tests how commands to the money book are parsed, and how a receipt is matched with the request
 * that it answers. Commands come from the shared test records and are wrapped in an envelope; the
 * refusals break one of them in a single place. An accepted request must keep its content and come
 * out in one fixed order of members, whatever order it came in. Only the form is judged here, so
 * some odd values pass on purpose.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  at,
  COMPANY,
  correctCharges,
  customerOpening,
  driverOpening,
  recordCharges,
  recordReceipt,
  recordRefund,
  recordWriteOff,
  reverseWriteOff,
} from "../../../test-support/records/money";
import { financialJson } from "../canonical-json";
import { financialKinds, parseFinancialReceipt, parseFinancialRequest } from "./financial-request";

/**
 * Takes any object as the command, so that cases can also wrap broken ones.
 */
const request = (command: object) => ({ protocol: 1, companyId: COMPANY, command });
/**
 * Removes the member itself, unlike an override of undefined, which leaves its name in place. Both
 * forms are tested as refusals.
 */
const without = (command: object, name: string) =>
  Object.fromEntries(Object.entries(command).filter(([member]) => member !== name));

test("takes every kind, in one canonical text whatever the order of its members", () => {
  const commands = [
    recordCharges(),
    correctCharges(),
    recordReceipt(),
    allocateReceipt(),
    recordRefund(),
    customerOpening(),
    driverOpening(),
    recordWriteOff(),
    reverseWriteOff(),
  ];
  // The Set drops repeated kinds but keeps the order of first appearance, so the commands above
  // have to follow the order of financialKinds.
  expect([...new Set(commands.map((command) => command.kind))]).toEqual(financialKinds);
  for (const command of commands) {
    // Turns round the three outer members; the command inside keeps its order.
    const backwards = Object.fromEntries(Object.entries(request(command)).toReversed());
    const parsed = parseFinancialRequest(backwards);
    expect(parsed).toEqual(request(command));
    // toEqual ignores the order of members, so the texts are compared as well.
    expect(JSON.stringify(parsed)).toBe(financialJson(request(command)));
  }
  // Spelled out in full, so a change to the canonical form shows up even if financialJson changes
  // along with the parser. Members are sorted at every level, while the rates keep their given
  // order.
  expect(JSON.stringify(parseFinancialRequest(request(recordCharges())))).toBe(
    '{"command":{"expectedRevision":0,"expectedTripVersion":3,"haulingMode":"included","haulingPesos":"0","kind":"record-charges",' +
      '"note":"Agreed rates","rates":[{"ratePesos":"100","sourceLineId":"line-1"},{"ratePesos":"200","sourceLineId":"line-2"}],' +
      '"requestId":"charge-1","reviewed":true,"tripId":"trip-1"},"companyId":"north","protocol":1}',
  );
});

test("leaves to the book what the book judges", () => {
  // Leading zeros, a note of spaces, a date that is none and an unverified receipt all have the
  // right form, so they must come through unchanged.
  const loose = recordReceipt({ amountPesos: "007.50", note: "   ", receivedDate: "soon", verified: false });
  expect(parseFinancialRequest(request(loose)).command).toEqual(loose);
});

const rate = { sourceLineId: "line-1", ratePesos: "100" };

// The limits are tested one step outside: 241 characters, 51 rates, revision -1, trip version 0.
// An empty note is refused here, although one of three spaces passes above.
test.each<[string, unknown]>([
  ["no record", null],
  ["a list", [request(recordReceipt())]],
  ["a member too many", { ...request(recordReceipt()), token: "x" }],
  ["the protocol as a text", { ...request(recordReceipt()), protocol: "1" }],
  ["a company that is no identifier", { ...request(recordReceipt()), companyId: "north company" }],
  ["no command", request([])],
  ["a kind that is none", request({ ...recordReceipt(), kind: "constructor" })],
  ["a kind of the other protocol", request({ ...recordReceipt(), kind: "submit" })],
  ["a missing member", request(without(recordReceipt(), "verified"))],
  ["an absent member", request({ ...recordReceipt(), note: undefined })],
  ["an empty text", request(recordReceipt({ note: "" }))],
  ["a text of 241 characters", request(recordReceipt({ note: "x".repeat(241) }))],
  ["three decimals", request(recordReceipt({ amountPesos: "1.005" }))],
  ["a thousands comma", request(recordReceipt({ amountPesos: "1,000" }))],
  ["a word for a boolean", request({ ...recordReceipt(), verified: "true" })],
  ["a revision below zero", request(recordReceipt({ expectedRevision: -1 }))],
  ["trip version 0", request(recordCharges({ expectedTripVersion: 0 }))],
  ["trip version 1.5", request(recordCharges({ expectedTripVersion: 1.5 }))],
  ["no rates", request(recordCharges({ rates: [] }))],
  ["51 rates", request(recordCharges({ rates: Array.from({ length: 51 }, () => rate) }))],
  ["a rate with a third member", request({ ...recordCharges(), rates: [{ ...rate, label: "Sand" }] })],
  ["a rate without pesos", request(recordCharges({ rates: [{ ...rate, ratePesos: "" }] }))],
  ["an opening for a company", request({ ...driverOpening(), target: "company" })],
  ["a driver's opening with a customer", request({ ...driverOpening(), customerId: "customer-1" })],
  ["a driver's opening without custody", request(without(driverOpening(), "custodyPesos"))],
])("refuses %s", (_name, value) => {
  expect(() => parseFinancialRequest(value)).toThrow("invalid_request");
});

test("a receipt answers one request of one member, at the revision that it made", () => {
  // The request expects revision 7, so its receipt must report 8.
  const sent = parseFinancialRequest(request(recordReceipt({ expectedRevision: 7 })));
  const receipt = {
    protocol: 1,
    companyId: COMPANY,
    requestId: "receipt-1",
    kind: "record-customer-receipt",
    userId: "office-1",
    revision: 8,
    postedAt: at(0),
  };
  // Returns a function because toThrow has to make the call itself; the valid receipt is parsed by
  // calling the result at once.
  const parse = (value: unknown) => () => parseFinancialReceipt(value, sent, "office-1");
  expect(parse(receipt)()).toEqual(receipt);

  // Wrong members are a malformed receipt and give "invalid_request". The values further down have
  // the right members but don't answer this request, which gives "unavailable".
  for (const wrong of [null, { ...receipt, note: "" }, without(receipt, "revision")]) {
    expect(parse(wrong)).toThrow("invalid_request");
  }
  for (const wrong of [
    { protocol: 2 },
    { companyId: "south" },
    { requestId: "receipt-2" },
    { kind: "record-refund" },
    { userId: "owner-1" },
    { revision: 7 },
    { revision: "8" },
    { postedAt: "2027-03-01T01:00:00Z" },
  ]) {
    expect(parse({ ...receipt, ...wrong })).toThrow("unavailable");
  }
});
