import { useState, type ReactElement } from "react";
import { StyleSheet, View } from "react-native";
import { formatPesos } from "../../money-book/money";
import {
  followUpFilters,
  matchesFollowUp,
  type CustomerFollowUp,
  type DriverFollowUp,
  type FollowUpFilter,
  type FollowUpList,
  type FollowUpRow,
} from "../../money-book/views/follow-up";
import { Card } from "../../ui/frames/card";
import { LiveText } from "../../ui/frames/live-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Line, Words } from "../../ui/frames/words";
import { FilterChips } from "../../ui/kit/choices/filter-chips";
import { AmountLine, AmountsLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";

const LABELS: Readonly<Record<FollowUpFilter, string>> = {
  all: "All follow-ups",
  outstanding: "Unpaid charges",
  unapplied: "Unapplied funds",
  cash: "Driver cash",
  differences: "Count differences",
  unverified: "Unverified payments",
  payables: "Personal payables",
};

/** Where the queue leads: a company's goes on in field work, the sample company's in screens of its own. */
export type FollowUpWays =
  | { company: { openBilling(): void } }
  | { company?: undefined; open(screen: "collections" | "customer" | "reimbursements" | "driver"): void };

export interface FollowUpQueue {
  /** What the queue is about, and its filters. */
  head: ReactElement | null;
  /** A card for each customer and driver, then the ways on: there can be hundreds, so only those near the screen are drawn. */
  rows: readonly ReactElement[];
}

/**
 * The customers and drivers whose money needs another look. Empty until the list was read. The chosen filter stays when
 * it is read again.
 */
export function useFollowUpQueue(value: FollowUpList | null, ways: FollowUpWays): FollowUpQueue {
  const [filter, setFilter] = useState<FollowUpFilter>("all");
  if (!value) return { head: null, rows: [] };
  const isCompany = ways.company !== undefined;
  const shown = value.rows.filter((row) => matchesFollowUp(row, filter));
  return {
    head: <Priorities value={value} shown={shown.length} filter={filter} setFilter={setFilter} ways={ways} />,
    rows: [
      ...(shown.length === 0 ? [<NoMatch key="none" />] : []),
      ...shown.map((row) => <Subject key={`${row.kind}:${row.id}`} row={row} isCompany={isCompany} />),
      <WaysOn key="ways" {...ways} />,
    ],
  };
}

interface PrioritiesProps {
  value: FollowUpList;
  shown: number;
  filter: FollowUpFilter;
  setFilter(filter: FollowUpFilter): void;
  ways: FollowUpWays;
}

function Priorities({ value, shown, filter, setFilter, ways }: PrioritiesProps) {
  const { rows, counts, pendingCollections } = value;
  return (
    <Card title="Review priorities" style={styles.priorities}>
      <Line strong>{`Pending collection reports: ${pendingCollections}`}</Line>
      <Words>Collection claims need office verification before they change balances.</Words>
      {ways.company ? (
        <Words>Approve or reject collection reports in Field work.</Words>
      ) : (
        <ReceiptAction opens onPress={() => ways.open("collections")}>
          Open collection review
        </ReceiptAction>
      )}
      <Words>Filters overlap. Cash with a driver is not automatically late or missing.</Words>
      <FilterChips
        options={followUpFilters.map((each) => ({
          value: each,
          label: `${LABELS[each]} · ${counts[each]}`,
          accessibilityLabel: `${ways.company ? "Company " : ""}${LABELS[each]}: ${counts[each]}`,
        }))}
        value={filter}
        onChange={setFilter}
      />
      <LiveText>{`${shown} of ${rows.length} subjects shown · ${LABELS[filter]}`}</LiveText>
    </Card>
  );
}

const NoMatch = () => (
  <Card
    title="No matches in this filter"
    text="This is not financial close. Check pending reports, incomplete costs and other review queues."
  />
);

interface SubjectProps {
  row: FollowUpRow & { active?: boolean };
  isCompany: boolean;
}

function Subject({ row, isCompany }: SubjectProps) {
  return (
    <Card title={row.label}>
      {row.active === false && (
        <Line strong>
          {row.kind === "customer"
            ? "Archived customer · History only. Reactivate in company setup before new work."
            : "Removed driver · History only. No new cash work."}
        </Line>
      )}
      {row.kind === "customer" ? (
        <CustomerMoney row={row} isCompany={isCompany} />
      ) : (
        <DriverMoney row={row} />
      )}
    </Card>
  );
}

function CustomerMoney({ row, isCompany }: { row: CustomerFollowUp; isCompany: boolean }) {
  const dueDates = isCompany
    ? "Due dates are not recorded, so nothing is marked overdue."
    : "Due date is not established in this sample.";
  return (
    <>
      <AmountLine weight="heading" label="Outstanding: ">
        {formatPesos(row.outstanding)}
      </AmountLine>
      <AmountLine label="Unapplied: ">{formatPesos(row.unapplied)}</AmountLine>
      <AmountsLine
        amounts={{ "Available cash-origin": row.cashAvailable, "Noncash credit": row.creditAvailable }}
      />
      <Words>
        {`Noncash credit cannot be refunded. Review charges and receipt allocations separately. ${dueDates}`}
      </Words>
    </>
  );
}

function DriverMoney({ row }: { row: DriverFollowUp }) {
  const { due } = useRoles();
  const isNegative = row.cash < 0;
  return (
    <>
      <AmountLine weight="heading" label="Tracked cash: " color={isNegative ? due : undefined}>
        {formatPesos(row.cash)}
      </AmountLine>
      {isNegative && (
        <Line strong color={due}>
          Negative recorded cash · Needs evidence review.
        </Line>
      )}
      <Words>{`Unresolved count differences: ${row.differences}`}</Words>
      <Words>{`Expense payments awaiting verification: ${row.unverified}`}</Words>
      <AmountLine label="Personal expense payable: ">{formatPesos(row.personalPayable)}</AmountLine>
      <Words>
        Preserve original counts and payment evidence. No automatic adjustment or payroll deduction.
      </Words>
    </>
  );
}

function WaysOn(ways: FollowUpWays) {
  if (ways.company) {
    return (
      <View style={styles.ways}>
        <ReceiptAction primary onPress={ways.company.openBilling}>
          Open field billing
        </ReceiptAction>
        <Words>
          Customer accounts, statements and driver cash are in Field work. This list never posts a payment or
          resolves a discrepancy.
        </Words>
      </View>
    );
  }
  return (
    <View style={styles.ways}>
      <ReceiptAction opens onPress={() => ways.open("customer")}>
        Open customer statements
      </ReceiptAction>
      <ReceiptAction opens onPress={() => ways.open("reimbursements")}>
        Open driver reimbursements
      </ReceiptAction>
      <ReceiptAction opens onPress={() => ways.open("driver")}>
        Open driver statements
      </ReceiptAction>
      <Words>
        Choose the named customer or driver in statements. This queue never posts a payment or resolves a
        discrepancy.
      </Words>
    </View>
  );
}

const styles = StyleSheet.create({ priorities: { gap: 12 }, ways: { gap: 16 } });
