/*
 * Drives the money book with random commands and checks its balances after each accepted one.
 * Every turn builds a situation from the current book, makes a command that is roughly plausible
 * for it, and posts it. Refused commands leave the book alone; accepted ones are counted, checked
 * against sums taken from the single records, and followed by a repeat of an old event. At the end
 * of each seed the derived records are rebuilt in other ways and compared.
 */
import { expect, test } from "vitest";
import { forSeeds, type Random } from "../../../test-support/random";
import {
  allocateReceipt,
  chargeSource,
  collectionFacts,
  COMPANY,
  correctCharges,
  customer,
  customerOpening,
  driver,
  event,
  owner,
  recordCharges,
  recordReceipt,
  recordRefund,
  recordWriteOff,
  reverseWriteOff,
  reviewCollection,
  submitCollection,
} from "../../../test-support/records/money";
import { applyExpenseCommand, emptyExpenseBook, parseExpenseBook } from "../book/book";
import { ENTITY_KINDS } from "../book/book-keys";
import { MemoryBookState, memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { CostError } from "../cost-error";
import type { CommandKind } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { Centavos } from "../money";
import { foldOf } from "./fold-kinds";

test("balances add up after every event, whatever is asked, and a replay finds the same", async () => {
  const taken = new Map<CommandKind, number>();
  await forSeeds(40, (random) => {
    let book = emptyExpenseBook(COMPANY);
    for (let turn = 0; turn < 90; turn += 1) {
      // Openings come in the first two turns, if at all.
      const kind = turn < 2 ? "record-opening" : random.pick(KINDS);
      const next = MAKERS[kind](situation(random, book, turn));
      const after = attempt(book, next);
      // A refusal hands back the same object, so identity tells that nothing was posted, and only
      // accepted commands are counted.
      if (after === book) continue;
      taken.set(next.command.kind, (taken.get(next.command.kind) ?? 0) + 1);
      book = after;
      checkBalances(book);
      // Posting an event that the book already has must return the very same book, not an equal
      // copy.
      expect(applyExpenseCommand(book, random.pick(book.events))).toBe(book);
    }
    // The same records must come out of the state of the finished book, of a state built anew from
    // it, and of a book that went through JSON and the parser.
    const derived = derivedOf(memoryOf(book));
    expect(derivedOf(MemoryBookState.fromBook(book))).toEqual(derived);
    expect(derivedOf(memoryOf(parseExpenseBook(JSON.parse(JSON.stringify(book)), COMPANY)))).toEqual(derived);
  });
  // Each kind must be accepted often enough to prove something. A single seed (`SEED`) can't do that.
  const rare = KINDS.filter((kind) => (taken.get(kind) ?? 0) < 40);
  expect(process.env["SEED"] ? [] : rare).toEqual([]);
});

/** A refusal is a sentence for the user, and leaves the book as it was. */
function attempt(book: MoneyBook, next: MoneyEvent): MoneyBook {
  try {
    return applyExpenseCommand(book, next);
  } catch (error) {
    // Any other error, such as a TypeError in a fold, fails the test instead of counting as a
    // refusal.
    expect(error).toBeInstanceOf(CostError);
    return book;
  }
}

/** The customer, money and charge that the next event is about. Mostly they belong together, sometimes not. */
function situation(random: Random, book: MoneyBook, turn: number) {
  const state = memoryOf(book);
  // In about one turn of twenty, money and charges are picked without regard to the customer, to
  // provoke refusals for mismatched owners.
  const strays = random.chance(0.05);
  const customerId = `customer-${1 + random.below(2)}`;
  const anyOf = <Item extends { customerId: string }>(items: ReadonlyMap<string, Item>) => {
    const fitting = [...items].filter(([, item]) => strays || item.customerId === customerId);
    // With nothing to pick, the id "none" still goes into the command, so commands about unknown
    // records are tried as well.
    return fitting.length > 0 ? random.pick(fitting) : (["none", null] as const);
  };
  const [receiptId, fund] = anyOf(state.all("fund"));
  const [chargeId, charge] = anyOf(state.all("charge-state"));
  const [writeOffId, writeOff] = anyOf(state.all("writeoff"));
  const source = (id: string) => state.entity("charge", id)?.source;
  // The facts for a command on a charge. The trip is left out when the book has no such charge.
  const onCharge = (id: string) => {
    const chargeTrip = source(id);
    return { actor: owner, receiptCustomer: customer({ id: customerId }), ...(chargeTrip && { chargeTrip }) };
  };
  // The amounts in fundUse and chargeUse are defaults from the fund and the charge, with the uses
  // so far laid over them. Before any use, applied, refunded and writtenOff may be absent, so the
  // makers fall back to 0.
  return {
    random,
    state,
    turn,
    customerId,
    receiptId,
    chargeId,
    writeOffId,
    fundUse: { amount: fund?.amount ?? 0, ...state.entity("fund-use", receiptId) },
    chargeUse: { total: charge?.total ?? 0, ...state.entity("charge-use", chargeId) },
    charge,
    writeOff,
    onCharge,
    posted: { requestId: `r-${turn}`, expectedRevision: random.chance(0.02) ? 0 : book.revision },
    reference: `R ${random.below(500)}`,
    /** Half the time exactly what there is, or a centavo more. */
    upTo: (most: Centavos) => pesos(random.chance(0.5) ? random.below(most + 1) : most + random.below(2)),
    claims: book.collections ?? [],
  };
}

type Situation = ReturnType<typeof situation>;

/**
 * Writes centavos as a peso text: 12345 becomes "123.45". A negative amount becomes "0.00",
 * because a stray pick can leave less than nothing to use.
 */
const pesos = (amount: Centavos) => (Math.max(0, amount) / 100).toFixed(2);
const rates = ({ random }: Situation, most: number) =>
  recordCharges().rates.map((rate) => ({ ...rate, ratePesos: pesos(random.below(most)) }));

/**
 * One maker per command kind. They aim near the limits and leave it to the book to accept or
 * refuse.
 */
const MAKERS = {
  "record-opening": ({ posted, reference, customerId, random, turn }) =>
    event(
      customerOpening({ ...posted, reference, customerId, debtPesos: pesos(random.below(90_000)) }),
      turn,
      { actor: owner, receiptCustomer: customer({ id: customerId }) },
    ),
  "record-customer-receipt": ({ posted, reference, customerId, random, turn }) =>
    event(
      recordReceipt({ ...posted, reference, customerId, amountPesos: pesos(random.below(90_000)) }),
      turn,
      {
        receiptCustomer: customer({ id: customerId }),
      },
    ),
  "submit-collection": ({ posted, reference, customerId, random, turn }) =>
    event(
      submitCollection({ ...posted, reference, customerId, amountPesos: pesos(random.below(90_000)) }),
      turn,
      { ...collectionFacts({ customerId }), actor: driver, receiptCustomer: customer({ id: customerId }) },
    ),
  "review-collection": ({ posted, random, claims, turn }) => {
    // Without any claim the review names the collection "none". Claims already reviewed stay in
    // the choice, so second reviews are tried too.
    const claim = claims.length > 0 ? random.pick(claims) : null;
    const receiptCustomer = claim?.customer ?? customer();
    const decision = random.chance(0.8) ? "approved" : "rejected";
    return event(reviewCollection({ ...posted, collectionId: claim?.id ?? "none", decision }), turn, {
      ...collectionFacts({ customerId: receiptCustomer.id }),
      receiptCustomer,
    });
  },
  "record-charges": (at) => {
    const { posted, customerId, random, turn } = at;
    const { customer: charged, site } = chargeSource();
    // Trip ids come from a small range, so the same trip is charged again within a run, at times
    // for the other customer.
    const chargeTrip = chargeSource({
      id: `trip-${random.below(12)}`,
      customer: { ...charged, id: customerId },
      site: { ...site, customerId },
    });
    const command = recordCharges({ ...posted, tripId: chargeTrip.id, rates: rates(at, 30_000) });
    return event(command, turn, { chargeTrip });
  },
  "correct-charges": (at) => {
    const { posted, chargeId, charge, onCharge, random, turn } = at;
    // Half of the corrections use rates below 3000 centavos, which can push the new total under
    // what is already applied or written off.
    const command = correctCharges({
      ...posted,
      chargeId,
      tripId: charge?.tripId ?? "trip-1",
      expectedVersion: charge?.version ?? 1,
      rates: rates(at, random.pick([3000, 30_000])),
    });
    return event(command, turn, onCharge(chargeId));
  },
  "allocate-receipt": ({ posted, state, customerId, receiptId, fundUse, chargeId, chargeUse, ...at }) => {
    const { amount, applied: used = 0, refunded = 0 } = fundUse;
    const { total, applied = 0, writtenOff = 0 } = chargeUse;
    // The smaller of what is left on either side. A fund of 1000 with 300 applied and 100 refunded
    // has 600 left; a charge of 500 with 200 applied and 50 written off has 250, so the most is
    // 250.
    const most = Math.min(amount - used - refunded, total - applied - writtenOff);
    // The command names the new total for this receipt and charge, not the increase. If the pair
    // already holds 200 and 250 more fits, the limit is 450.
    const totalAppliedPesos = at.upTo((state.entity("pair", `${receiptId}/${chargeId}`) ?? 0) + most);
    const expectedChargeVersion = at.charge?.version ?? 1;
    return event(
      allocateReceipt({
        ...posted,
        customerId,
        receiptId,
        chargeId,
        expectedChargeVersion,
        totalAppliedPesos,
      }),
      at.turn,
      at.onCharge(chargeId),
    );
  },
  "record-refund": ({ posted, reference, customerId, receiptId, fundUse, upTo, onCharge, turn }) => {
    // Earlier refunds are not subtracted, since the command names the new refund total, which
    // already includes them.
    const totalRefundedPesos = upTo(fundUse.amount - (fundUse.applied ?? 0));
    const command = recordRefund({ ...posted, reference, customerId, receiptId, totalRefundedPesos });
    return event(command, turn, onCharge("none"));
  },
  "record-writeoff": ({ posted, reference, customerId, chargeId, charge, chargeUse, ...at }) => {
    // As with refunds, this is a new total, so only what is applied to the charge limits it.
    const totalWrittenOffPesos = at.upTo(chargeUse.total - (chargeUse.applied ?? 0));
    const expectedChargeVersion = charge?.version ?? 1;
    const ofCharge = { customerId, chargeId, expectedChargeVersion, totalWrittenOffPesos };
    return event(recordWriteOff({ ...posted, reference, ...ofCharge }), at.turn, at.onCharge(chargeId));
  },
  "reverse-writeoff": ({ posted, reference, customerId, writeOffId, writeOff, state, onCharge, turn }) => {
    // The write-off decides the charge, so that both belong together. Without a write-off the
    // command asks for "none".
    const chargeId = writeOff?.chargeId ?? "none";
    const expectedChargeVersion = state.entity("charge-state", chargeId)?.version ?? 1;
    const command = { customerId, chargeId, writeOffId, expectedChargeVersion };
    return event(reverseWriteOff({ ...posted, reference, ...command }), turn, onCharge(chargeId));
  },
} satisfies { [Kind in CommandKind]?: (at: Situation) => MoneyEvent };

/**
 * Taken from the makers, so a new maker joins the random choice and the check for rare kinds by
 * itself.
 */
const KINDS = Object.keys(MAKERS) as (keyof typeof MAKERS)[];

/**
 * Adds up the balances again from the single applications, refunds and write-offs, and compares
 * them with the running figures that the fold keeps.
 */
function checkBalances(book: MoneyBook): void {
  const state = memoryOf(book);
  const applied = new Sums();
  for (const [id, { receiptId, chargeId }] of state.all("application")) {
    const active = state.entity("application-active", id)!;
    // One amount is added under the receipt, the charge and the pair of both. The overall total of
    // these sums is therefore three times the real one, and is not compared with anything.
    for (const side of [receiptId, chargeId, `${receiptId}/${chargeId}`]) applied.add(side, active);
  }
  const refunded = new Sums();
  for (const refund of state.all("refund").values()) refunded.add(refund.receiptId, refund.amountCentavos);
  const writtenOff = new Sums();
  for (const [id, { chargeId }] of state.all("writeoff")) {
    // Counts what is still active of each write-off, not the amount first written off, so that
    // reversals are taken into account.
    writtenOff.add(chargeId, state.entity("writeoff-active", id)!);
  }

  for (const [pair, amount] of state.all("pair")) expect(amount).toBe(applied.of(pair));
  for (const [id, { amount }] of state.all("fund")) {
    expect(state.entity("fund-use", id)).toEqual({ applied: applied.of(id), refunded: refunded.of(id) });
    // A fund can't be used beyond its amount, by applications and refunds together.
    expect(applied.of(id) + refunded.of(id)).toBeLessThanOrEqual(amount);
  }
  for (const [id, { total }] of state.all("charge-state")) {
    expect(state.entity("charge-use", id)).toEqual({
      applied: applied.of(id),
      writtenOff: writtenOff.of(id),
    });
    // Nor can a charge be settled beyond its current total, even after a correction lowered it.
    expect(applied.of(id) + writtenOff.of(id)).toBeLessThanOrEqual(total);
  }
  // The company total may not exist before the first refund, which counts as 0.
  expect(state.entity("refund-total", "company") ?? 0).toBe(refunded.total);
  expect(state.entity("writeoff-total", "company") ?? 0).toBe(writtenOff.total);
}

class Sums {
  total = 0;
  private readonly amounts = new Map<string, Centavos>();

  add(id: string, amount: Centavos): void {
    // A negative part could hide behind a larger one in a sum that still agrees, so each amount is
    // checked as it comes in.
    expect(amount).toBeGreaterThanOrEqual(0);
    this.amounts.set(id, this.of(id) + amount);
    this.total += amount;
  }

  of(id: string): Centavos {
    return this.amounts.get(id) ?? 0;
  }
}

/** All records that the folds of openings and settlement have written, in their order. */
function derivedOf(state: MemoryBookState) {
  // Entries are listed as arrays, so the comparison also fails when a replay writes the same
  // records in another order.
  return ENTITY_KINDS.filter((kind) => ["O", "S"].includes(foldOf(kind) ?? "")).map((kind) => [
    kind,
    [...state.all(kind)],
  ]);
}
