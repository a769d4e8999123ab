import { counted } from "../../../basics/texts";
import { formatPesos } from "../../../money-book/money";
import type {
  CustomerFollowUp,
  DriverFollowUp,
  HistoricalFollowUpRow,
} from "../../../money-book/views/follow-up";
import type { LedgerRowProps } from "../../../ui/kit/ledger";

export type LedgerSide = "customers" | "drivers";

export interface LedgerLine extends LedgerRowProps {
  /** The id of the customer or driver. */
  id: string;
  active: boolean;
}

type Balance<Figures> = Figures & { active: boolean };

/** The customers who owe the company, or the drivers whose money needs work, the largest amount first. */
export function balanceLedger(rows: readonly HistoricalFollowUpRow[], side: LedgerSide): LedgerLine[] {
  return rows
    .flatMap((row): { amount: number; line: LedgerLine }[] => {
      if (row.kind === "customer") {
        const isListed = side === "customers" && (row.outstanding > 0 || row.unapplied > 0);
        return isListed ? [{ amount: row.outstanding, line: customerLine(row) }] : [];
      }
      const hasWork = row.personalPayable > 0 || row.differences > 0 || row.unverified > 0;
      const isListed = side === "drivers" && (row.cash !== 0 || hasWork);
      return isListed ? [{ amount: row.cash, line: driverLine(row) }] : [];
    })
    .sort((one, other) => other.amount - one.amount || one.line.name.localeCompare(other.line.name))
    .map(({ line }) => line);
}

function customerLine({ id, label, outstanding, unapplied, active }: Balance<CustomerFollowUp>): LedgerLine {
  return {
    id,
    active,
    name: label,
    amount: formatPesos(outstanding),
    tone: outstanding <= 0 ? "ok" : undefined,
    detail: detailOf(
      unapplied !== 0 && `${formatPesos(unapplied)} paid, not yet applied`,
      !active && "Archived customer",
    ),
  };
}

function driverLine(row: Balance<DriverFollowUp>): LedgerLine {
  const { id, active, label, cash, personalPayable, differences, unverified } = row;
  const isShort = cash < 0;
  return {
    id,
    active,
    name: label,
    amount: formatPesos(cash),
    tone: isShort ? "due" : undefined,
    // "Cash held" stands below its own amount: before another, it would say that the driver holds it.
    chip: isShort ? "Check evidence" : detailOf(cash > 0 && "Cash held"),
    detail: detailOf(
      personalPayable !== 0 && `${formatPesos(personalPayable)} owed to driver`,
      // A later count or receipt doesn't take it away.
      differences !== 0 && `${counted(differences, "count difference")} so far`,
      unverified !== 0 && `${counted(unverified, "payment")} to verify`,
    ),
  };
}

const detailOf = (...parts: readonly (string | false)[]) => parts.filter(Boolean).join(" · ") || undefined;
