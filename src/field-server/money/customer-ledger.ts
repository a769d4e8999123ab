/*
 * Works out a customer's settlement by starting from their statement and fetching the records
 * behind its lines. A table translates a line's kind into record kinds and an id; the resulting
 * list of pairs is used twice, first to ask the book for the records and then to collect them by
 * kind. The collected maps are what the settlement is calculated from.
 */
import type { FinancialReadRow } from "../../money-book/messages/financial-read";
import type { EntityKind, EntityValues } from "../../money-book/model/records";
import type { ActorFacts, CustomerFacts } from "../../money-book/model/snapshots";
import { openingSourceId } from "../../money-book/receipts/opening-parts";
import { customerSettlementOf, type CustomerSettlement } from "../../money-book/views/customer-settlement";
import { settlementFrom } from "../../money-book/views/settlement";
import type { FieldMoneyPort } from "../ports";

/**
 * `relatedIds` matters for releases, whose record id joins two ids: source "r1" with first related
 * id "a1" gives "r1/a1".
 */
type Line = Pick<FinancialReadRow, "sourceId" | "relatedIds">;
interface Records {
  id(line: Line): string;
  kinds: readonly EntityKind[];
}

const FUND: Records["kinds"] = ["fund", "fund-use"];
const CHARGE: Records["kinds"] = ["charge-state", "charge-use"];
const own = ({ sourceId }: Line) => sourceId;

/** The records that stand behind each kind of line on a customer's statement, and their id. */
const RECORDS: Readonly<Record<string, Records>> = {
  charge: { id: own, kinds: CHARGE },
  receipt: { id: own, kinds: FUND },
  "opening-debt": { id: ({ sourceId }) => openingSourceId(sourceId, "debt"), kinds: CHARGE },
  "opening-deposit": { id: ({ sourceId }) => openingSourceId(sourceId, "deposit"), kinds: FUND },
  "opening-credit": { id: ({ sourceId }) => openingSourceId(sourceId, "credit"), kinds: FUND },
  application: { id: own, kinds: ["application", "application-active"] },
  release: { id: ({ sourceId, relatedIds }) => `${sourceId}/${relatedIds[0]}`, kinds: ["release"] },
  refund: { id: own, kinds: ["refund"] },
  writeoff: { id: own, kinds: ["writeoff", "writeoff-active"] },
  "writeoff-reversal": { id: own, kinds: ["writeoff-reversal"] },
};

/** What a customer paid, owes and settled, from the records that their statement leads to. */
export async function readCustomerSettlement(
  money: FieldMoneyPort,
  reader: ActorFacts,
  customer: CustomerFacts,
): Promise<CustomerSettlement> {
  const { rows } = await money.history("customer", customer.id);
  // One line can lead to several records: a charge "c1" gives charge-state c1 and charge-use c1.
  // Lines of a kind that the table lacks are passed over.
  const named = rows.flatMap((line) => {
    const records = RECORDS[line.kind];
    return records ? records.kinds.map((kind) => [kind, records.id(line)] as const) : [];
  });
  // Asks for the very pairs that the loop below takes from `book`, so both must go on using
  // `named`.
  const book = await money.state((reads) => {
    for (const [kind, id] of named) reads.entity(kind, id);
  });
  const byKind = new Map<EntityKind, Map<string, unknown>>();
  for (const [kind, id] of named) {
    const record = book.entity(kind, id);
    // An opening balance has a line for each of its parts, but records only for those with money in them.
    if (record === null) continue;
    const ofKind = byKind.get(kind) ?? new Map<string, unknown>();
    // `set` returns the map itself, so this adds the record and files its map at once. An id named
    // by two lines is kept once.
    byKind.set(kind, ofKind.set(id, record));
  }
  // A kind without records gives an empty map, not undefined. The cast holds because a record is
  // filed under the kind it was read by.
  const all = <Kind extends EntityKind>(kind: Kind) =>
    (byKind.get(kind) ?? new Map()) as ReadonlyMap<string, EntityValues[Kind]>;
  return customerSettlementOf(settlementFrom({ all }), money.companyId, reader, customer);
}
