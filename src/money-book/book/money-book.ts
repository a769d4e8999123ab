import type { MoneyEvent } from "../model/events";
import type {
  ChargeCorrection,
  ChargeRecord,
  CollectionRecord,
  CoverageDecision,
  CustomerReceipt,
  ExpenseRecord,
} from "../model/records";

/** One company's book as it is stored and handed around: frozen, and rebuilt from its events alone. */
export interface MoneyBook {
  companyId: string;
  /** The number of events. */
  revision: number;
  records: readonly ExpenseRecord[];
  coverage?: readonly CoverageDecision[];
  charges?: readonly ChargeRecord[];
  chargeCorrections?: readonly ChargeCorrection[];
  customerReceipts?: readonly CustomerReceipt[];
  collections?: readonly CollectionRecord[];
  events: readonly MoneyEvent[];
}
