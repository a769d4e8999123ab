import { rememberFrozen } from "../../basics/records";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { availableIn, dueOn } from "../folds/settlement/balances";
import type {
  ApplicationRelease,
  ChargeState,
  EntityKind,
  EntityValues,
  Fund,
  ReceiptApplication,
  Refund,
  WriteOff,
  WriteOffReversal,
} from "../model/records";
import type { Centavos } from "../money";

/** What customers paid, owe and settled: of a whole book, or of one customer. Every list is in posting order. */
export interface SettlementState {
  writeOffs: {
    entries: readonly WriteOff[];
    reversals: readonly WriteOffReversal[];
    active: ReadonlyMap<string, Centavos>;
    forCharge(chargeId: string): Centavos;
  };
  dueFromCharge(chargeId: string): Centavos;
  applications: readonly ReceiptApplication[];
  releases: readonly ApplicationRelease[];
  refunds: readonly Refund[];
  /** How much of each application is still applied. */
  active: ReadonlyMap<string, Centavos>;
  funds: ReadonlyMap<string, Fund>;
  charges: ReadonlyMap<string, ChargeState>;
  appliedToCharge(chargeId: string): Centavos;
  appliedFromReceipt(fundId: string): Centavos;
  refundedFromReceipt(fundId: string): Centavos;
  availableFromReceipt(fundId: string): Centavos;
}

/** Where the records of the settlement fold are read from, by kind and id. */
export interface SettlementRecords {
  all<Kind extends EntityKind>(kind: Kind): ReadonlyMap<string, EntityValues[Kind]>;
}

/** The settlement of this very book, also after later commands have made newer ones. */
export const receiptSettlement = rememberFrozen((book: MoneyBook): SettlementState =>
  settlementFrom(memoryOf(book)),
);

export function settlementFrom(records: SettlementRecords): SettlementState {
  const copyOf = <Kind extends EntityKind>(kind: Kind) => new Map(records.all(kind));
  const listOf = <Kind extends EntityKind>(kind: Kind) => [...records.all(kind).values()];
  const funds = copyOf("fund");
  const fundUses = copyOf("fund-use");
  const charges = copyOf("charge-state");
  const chargeUses = copyOf("charge-use");
  return Object.freeze<SettlementState>({
    writeOffs: {
      entries: listOf("writeoff"),
      reversals: listOf("writeoff-reversal"),
      active: copyOf("writeoff-active"),
      forCharge: (id) => chargeUses.get(id)?.writtenOff ?? 0,
    },
    dueFromCharge: (id) => (charges.has(id) ? dueOn(charges.get(id)!, chargeUses.get(id)!) : 0),
    applications: listOf("application"),
    releases: listOf("release"),
    refunds: listOf("refund"),
    active: copyOf("application-active"),
    funds,
    charges,
    appliedToCharge: (id) => chargeUses.get(id)?.applied ?? 0,
    appliedFromReceipt: (id) => fundUses.get(id)?.applied ?? 0,
    refundedFromReceipt: (id) => fundUses.get(id)?.refunded ?? 0,
    availableFromReceipt: (id) => (funds.has(id) ? availableIn(funds.get(id)!, fundUses.get(id)!) : 0),
  });
}
