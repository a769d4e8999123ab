/*
 * Checks that the phone's billing check and the server's book refuse the same entries with the
 * same sentence. judge fills in a draft, runs checkBilling on it, then builds the request and has
 * the server preview it; the book's sentence is picked up from the warning that the server logs.
 * The companies are cached by stage and shared between cases, and the last two tests put their own
 * company in the cache, so they have to come after the table.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { COMPANY } from "../../test-support/records/money";
import {
  createBilledCompany,
  ENTRIES,
  type EntryName as FormName,
} from "../../test-support/server/billed-company";
import { manilaDate } from "../basics/dates";
import type { CostError, EntryName } from "../money-book/cost-error";
import { financialKinds } from "../money-book/messages/financial-request";
import { checkBilling } from "./billing-check";
import { buildBillingRequest, changeBillingDraft, emptyBillingDraft, enteredCommand } from "./billing-draft";

/** The server logs the sentence with which the book refused. */
const warn = vi.spyOn(console, "warn");
// The reset also forgets earlier calls, so a warning from the test before can't be taken for this
// one's. void matters: Vitest treats a function returned from beforeEach as a cleanup, and a mock
// is a function.
beforeEach(() => void warn.mockReset().mockImplementation(() => {}));
afterEach(() => void warn.mockReset());

type Company = Awaited<ReturnType<typeof createBilledCompany>>;

async function billed(): Promise<Company> {
  const company = await createBilledCompany();
  // The opening goes first, because it is refused once the customer has a history.
  await company.enter("opening", "charge", "receipt", "application", "refund", "writeoff");
  const entered = { ...ENTRIES.receipt.entered, amount: "5000", reference: "OR 2" };
  // A second receipt under its own request id and reference. Cases use it where the first receipt
  // would run into another limit, such as applying 1000.01 to a charge.
  await company.send(await company.request("receipt", { requestId: "receipt-2", entered }));
  return company;
}
const companies = { new: createBilledCompany, billed };
/**
 * Holds promises, not companies, so each stage is built once, when a case first asks for it.
 * Sharing works because judge reads and previews but enters nothing.
 */
const opened: Partial<Record<keyof typeof companies, Promise<Company>>> = {};

/**
 * The sentences with which the phone and the book refuse these entries, or null. If the entries make no
 * request, the book can't be asked, and the phone's sentence stands for both.
 */
async function judge(
  stage: keyof typeof companies,
  name: FormName,
  changes: object,
  sourceId = ENTRIES[name].intent.sourceId,
) {
  const { reads, deps } = await (opened[stage] ??= companies[stage]());
  const intent = { ...ENTRIES[name].intent, sourceId };
  const context = await reads.context(intent);
  const empty = emptyBillingDraft(intent.kind);
  const entered = changeBillingDraft(empty, { ...ENTRIES[name].entered, ...changes });
  // The box is ticked unless the case itself speaks of it. Otherwise a missing tick could be
  // refused in place of the entry under test.
  const isTicked = !("verified" in changes);
  // The forms name their tick differently: those with a reviewed member get that one, the others
  // get verified.
  const draft = changeBillingDraft(
    entered,
    "reviewed" in entered ? { reviewed: isTicked } : { verified: isTicked },
  );
  let phone: string | null = null;
  let marked: EntryName | undefined;
  try {
    // enteredCommand stands inside the try as well, since an entry that can't be read may be
    // refused before checkBilling gets a command.
    checkBilling(enteredCommand(context, draft, "new-1"), context, manilaDate(deps.now()));
  } catch (refusal) {
    // The parentheses are needed: without them the opening brace would start a block and not an
    // assignment to the outer variables.
    ({ message: phone, entry: marked } = refusal as CostError);
  }
  let request;
  try {
    request = buildBillingRequest(COMPANY, context, draft, "new-1");
  } catch {
    // With book set to phone, comparing the two proves nothing for such a case. The sentence
    // written in the table is what tests it.
    return { phone, book: phone, marked };
  }
  // The rejection is swallowed because the sentence is looked for in the log. If the preview
  // succeeds and nothing was logged, book ends as null.
  await reads.preview(request).catch(() => {});
  // lastCall is undefined when nothing was logged, and the empty array then leaves refusal
  // undefined. The refusal is the second argument of the logged call.
  const [, refusal] = warn.mock.lastCall ?? [];
  return { phone, marked, book: (refusal as { rule: string } | undefined)?.rule ?? null };
}

const PESOS = "Use plain nonnegative pesos with at most two decimals";
const DATE_FORM = "Use an incurred date in YYYY-MM-DD format.";
const BEFORE_CUTOVER = "Transaction date precedes the approved cutover";

/** Refusals that no single entry can mend. All others mark an entry of their form. */
const OF_NO_ENTRY = [
  "already has a charge review",
  "Charge correction has no changed",
  "Opening already approved for this customer",
];

// Each row gives a name, the stage, the form, the entries that differ from the valid ones, and the
// start or a part of the expected sentence. The last member, where present, picks another source,
// as for the refund of receipt-2 that reuses a reference. Limits are tried one centavo above a
// round sum, such as 600.01 or 1400.01.
test.each<[string, keyof typeof companies, FormName, object, string, sourceId?: string]>([
  ["an empty amount", "new", "receipt", { amount: "" }, PESOS],
  ["an amount with a comma", "new", "receipt", { amount: "1,000" }, PESOS],
  ["an amount with a zero before it", "new", "receipt", { amount: "0900" }, PESOS],
  ["nothing received", "new", "receipt", { amount: "0" }, "Receipt amount must be greater than zero."],
  ["no method", "new", "receipt", { method: null }, "Choose cash or bank transfer."],
  ["a reference of signs", "new", "receipt", { reference: "#1" }, "Use a receipt reference of 1–60 letters"],
  ["a date in words", "new", "receipt", { date: "March 1" }, DATE_FORM],
  ["a day that never was", "new", "receipt", { date: "2027-02-30" }, "Enter a real incurred date."],
  ["money of tomorrow", "new", "receipt", { date: "2027-03-02" }, "Received date cannot be in the future."],
  ["a blank note", "new", "receipt", { note: " " }, "Verification note is required"],
  ["no tick", "new", "receipt", { verified: false }, "Confirm the received amount and payment details."],
  [
    "a receipt entered twice",
    "billed",
    "receipt",
    { reference: "or  1" },
    "Receipt reference already recorded",
  ],
  ["money from before", "billed", "receipt", { date: "2027-02-27", reference: "OR 3" }, BEFORE_CUTOVER],

  [
    "a line without a rate",
    "new",
    "charge",
    { rates: { "line-1": "1" } },
    "Enter a rate for every confirmed",
  ],
  ["an emptied rate", "new", "charge", { rates: { "line-1": "1", "line-2": "" } }, "Enter a rate for every"],
  ["a rate in words", "new", "charge", { rates: { "line-1": "ten", "line-2": "1" } }, PESOS],
  ["no word on hauling", "new", "charge", { mode: null }, "Choose how hauling is charged."],
  [
    "no fee for hauling",
    "new",
    "charge",
    { mode: "separate", hauling: "0" },
    "Separate hauling must be positive",
  ],
  ["a charge without a note", "new", "charge", { note: " " }, "Charge review note is required"],
  ["a second charge for the trip", "billed", "charge", {}, "already has a charge review"],
  [
    "a correction of nothing",
    "billed",
    "correction",
    ENTRIES.charge.entered,
    "Charge correction has no changed",
  ],
  ["no reason to correct", "billed", "correction", { note: "" }, "Correction reason is required"],

  ["nothing applied", "billed", "application", { total: "0" }, "Total applied must be positive."],
  ["a total as it is", "billed", "application", {}, "Total applied must increase."],
  [
    "more than is left",
    "billed",
    "application",
    { total: "600.01" },
    "Application exceeds receipt availability.",
  ],
  [
    "more than is due",
    "billed",
    "application",
    { receiptId: "receipt-2", total: "1000.01" },
    "Application exceeds charge due.",
  ],

  ["more than was paid", "billed", "refund", { total: "900.01" }, "Refund total must be positive and within"],
  ["a refund as it is", "billed", "refund", { reference: "RF 2" }, "Total refunded must increase."],
  [
    "money that pays a charge",
    "billed",
    "refund",
    { total: "400" },
    "Refund exceeds unapplied and unrefunded",
  ],
  ["a refund of tomorrow", "billed", "refund", { date: "2027-03-02" }, "Refund date must be between"],
  [
    "a refund's reference once more",
    "billed",
    "refund",
    { reference: "rf 1" },
    "Refund payment reference already recorded",
    "receipt-2",
  ],
  [
    "a deposit that was paid back before it came",
    "billed",
    "refund",
    { total: "100", date: "2027-02-27", reference: "RF 3" },
    BEFORE_CUTOVER,
    "opening-source-opening-deposit",
  ],

  ["an opening without a credit", "new", "opening", { credit: "" }, PESOS],
  ["a cutover to come", "new", "opening", { date: "2027-03-02" }, "Cutover cannot be in the future"],
  ["an opening without a reference", "new", "opening", { reference: "" }, "Use an opening reference of 1–60"],
  [
    "a second opening",
    "billed",
    "opening",
    { reference: "L 14" },
    "Opening already approved for this customer",
  ],
  [
    "another cutover",
    "billed",
    "custody",
    { date: "2027-02-27" },
    "Use the established company cutover date",
  ],
  ["a driver's cash in words", "new", "custody", { custody: "all" }, PESOS],

  ["nothing given up", "billed", "writeoff", { total: "0" }, "Active written-off total must be positive"],
  [
    "a write-off as it is",
    "billed",
    "writeoff",
    { reference: "WO 3" },
    "Active written-off total must increase.",
  ],
  [
    "more given up than is due",
    "billed",
    "writeoff",
    { reference: "WO 3", total: "1400.01" },
    "Write-off exceeds outstanding charge",
  ],
  ["a write-off twice", "billed", "writeoff", { total: "500" }, "Adjustment reference already recorded"],
  ["a reversal under the same", "billed", "reversal", { reference: "WO 1" }, "Adjustment reference already"],
  ["no reason to reverse", "billed", "reversal", { reason: "" }, "Adjustment reason is required"],
])("of %s, the phone says what the book would", async (_name, stage, entry, changes, sentence, sourceId) => {
  const { phone, book, marked } = await judge(stage, entry, changes, sourceId);
  // A part of the sentence is enough here; the next line compares the two in full.
  expect(phone).toContain(sentence);
  expect(book).toBe(phone);
  // Holds in both directions: a listed sentence must mark no entry, and any other must mark one.
  // The list is searched for the exact text used in the table, so the two have to be changed
  // together.
  expect(marked === undefined).toBe(OF_NO_ENTRY.includes(sentence));
});

test("a customer with a history gets no opening", async () => {
  const company = await createBilledCompany();
  // A receipt without an opening before it gives the customer a history.
  await company.enter("receipt");
  // Puts this company in the cache, so that judge uses it for the "new" stage in place of the one
  // shared by the table.
  opened.new = Promise.resolve(company);
  const { phone, book } = await judge("new", "opening", {});
  expect(phone).toContain("Opening must be approved before");
  expect(book).toBe(phone);
});

test("the phone refuses nothing that the book takes", async () => {
  const company = await createBilledCompany();
  opened.new = Promise.resolve(company);
  // The order of ENTRIES counts: each entry is judged against a company that already holds those
  // before it, as an application needs its charge and receipt.
  const names = Object.keys(ENTRIES) as FormName[];
  for (const name of names) {
    // toEqual passes over members that are undefined, so marked needn't be named here.
    expect(await judge("new", name, {})).toEqual({ phone: null, book: null });
    // Entered only after it was judged, since many entries would be refused the second time.
    await company.enter(name);
  }
  // Compared as sets, because several forms may share a kind. A new financial kind without an
  // entry in ENTRIES fails here.
  expect(new Set(names.map((name) => ENTRIES[name].intent.kind))).toEqual(new Set(financialKinds));
});
