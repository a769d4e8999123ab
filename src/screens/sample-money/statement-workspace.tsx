/*
 * Shows a read-only money statement for one customer or one cash driver, in three modes that share
 * one screen. The free book, the subject, the applied filter and the page number feed a single
 * memoised calculation, which yields current totals and a page of history. Without a free book, or
 * when the calculation fails, there is no statement, and the subject fields, totals, filters and
 * history all disappear with it. Choosing another subject takes the history back to its first
 * page, and the filter hook is handed the same reset.
 */
import { useMemo, useState } from "react";
import type { CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";
import { formatPesos } from "../../money-book/money";
import {
  customerStatement,
  driverStatement,
  type CustomerTotals,
  type DriverTotals,
} from "../../money-book/views/statements";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { ExpenseChoices, type ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { recordOptions } from "../../ui/kit/choices/options";
import { SelectionField } from "../../ui/kit/choices/selection-field";
import { AmountLine, AmountsLine } from "../../ui/kit/money/amount-line";
import {
  cashDrivers,
  receiptCustomers,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";
import { StatementFilters, useStatementFilter } from "../money/statement-filters";
import { useSampleBook, workedOut } from "../sample-workspace/use-sample-book";
import { customerOf } from "./customer-field";
import { StatementHistory } from "./statement-history";

/**
 * Both driver modes use the same driver statement; they differ in who reads it and in whether the
 * driver can be chosen.
 */
type StatementMode = "customer" | "office-driver" | "driver";

/** Where a customer or a driver stands with the company, and the records that led there. Drivers read their own. */
export function StatementWorkspace({ mode }: { mode: StatementMode }) {
  // The figures depend on freeBook alone; phase and retained only steer the messages and the read
  // button.
  const { controller, phase, freeBook, retained } = useSampleBook();
  // Starts empty, so before the first choice driverOf falls back to the first cash driver instead
  // of showing an empty statement.
  const [subjectId, selectSubject] = useState("");
  const [page, setPage] = useState(0);
  const [choice, choose] = useState<ChoiceRequest | null>(null);
  // The reset goes to the filter hook because a narrower range can have fewer pages than the page
  // now open.
  const { applied, isApplied, card } = useStatementFilter(() => setPage(0));

  const customer = customerOf(subjectId);
  // In driver mode the chosen id is ignored, so no selection state can open another driver's
  // statement there.
  const driver = driverOf(mode === "driver" ? sampleExpenseDriver.userId : subjectId);
  // A refusal inside workedOut comes back as failed, without figures, rather than breaking the
  // render. The memo compares its inputs by reference: driverOf returns the fixture record itself,
  // so an unchanged driver doesn't cause a new calculation.
  const { figures: statement, failed } = useMemo(
    () =>
      workedOut(() => {
        // Returning null here isn't a failure: the body stays hidden, but the alert about an
        // unsound statement isn't raised.
        if (!freeBook) return null;
        // The filter limits only which activity is listed; the current totals still cover all
        // saved history. Page is written last so that it holds whatever the filter carries.
        const range = { ...applied, page };
        if (mode === "customer") {
          const { current, history } = customerStatement(freeBook, sampleExpenseOffice, customer, range);
          // Just one of customer and driver is present in the result, and the card below picks its
          // lines by that presence. A new kind of subject needs its own key here and its own lines
          // there.
          return { customer: current, history };
        }
        // The statement is read under the identity of the person looking: the driver in driver
        // mode, the office when it looks at a driver.
        const reader = mode === "driver" ? sampleExpenseDriver : sampleExpenseOffice;
        const { current, history } = driverStatement(freeBook, reader, driver, range);
        return { driver: current, history };
      }),
    [freeBook, mode, customer, driver, applied, page],
  );

  // Stores a request that keeps the choice list open until it is closed by setting the state back
  // to null. The outer choose is that state setter; the method of the same name inside the request
  // handles the picked id.
  const chooseFrom = (subjects: readonly (CustomerFacts | DriverFacts)[]) =>
    choose({
      title: "Choose statement",
      options: recordOptions(subjects),
      choose(id) {
        selectSubject(id);
        // Without this, someone on page 3 of a long history would ask for page 3 of the new
        // subject's history, which may have only one.
        setPage(0);
      },
    });
  // Shared by the customer and the driver field. It is spread first, so a prop written after it
  // would win.
  const field = { icon: "account-outline", placeholder: "Choose sample" };
  return (
    <DetailScreen title={TITLES[mode]} subtitle="Balances and the records behind them">
      <LocalNotice title="Read-only local statement">
        Synthetic sample records only. No live account balance or financial posting. Current totals use all
        saved history; date filters change activity only.
      </LocalNotice>
      <LiveText>{phase === "loading" ? "Reading statement records…" : ""}</LiveText>
      {retained && (
        <Words>
          A retained request must be resolved in its original workspace. Statement balances are hidden.
        </Words>
      )}
      <AlertText>{failed ? UNSOUND : phase === "blocked" ? UNREAD : ""}</AlertText>
      <ReceiptAction quiet disabled={phase === "loading"} onPress={() => void controller.read()}>
        Read local records
      </ReceiptAction>
      {statement && (
        <>
          {mode === "customer" && (
            <SelectionField
              {...field}
              label="Statement customer"
              value={customer.label}
              onPress={() => chooseFrom(receiptCustomers)}
            />
          )}
          {mode === "office-driver" && (
            <SelectionField
              {...field}
              label="Statement driver"
              value={driver.label}
              onPress={() => chooseFrom(cashDrivers)}
            />
          )}
          {mode === "driver" && <Heading>{driver.label}</Heading>}
          <Card title="Current · All saved records">
            {statement.customer && <CustomerLines current={statement.customer} />}
            {statement.driver && <DriverLines current={statement.driver} />}
          </Card>
          <StatementFilters {...card} />
          {isApplied && <StatementHistory value={statement.history} setPage={setPage} />}
        </>
      )}
      {choice && <ExpenseChoices choice={choice} close={() => choose(null)} />}
    </DetailScreen>
  );
}

/**
 * Keyed by every mode, so adding a mode without a title fails to compile.
 */
const TITLES: Readonly<Record<StatementMode, string>> = {
  customer: "Customer statements",
  "office-driver": "Driver statements",
  driver: "Your cash statement",
};
/**
 * Shown when the records were read but the statement couldn't be worked out from them. It takes
 * precedence over the blocked message below.
 */
const UNSOUND = "Statement could not be safely read. Preserve this installation and read local records.";
const UNREAD = "Local statement records could not be read. Keep this installation; do not clear app data.";

/**
 * An unknown or empty id gives the first cash driver, so callers never handle a missing one. As a
 * const it isn't hoisted with a value, which works because it is called only while rendering,
 * after the module has loaded.
 */
const driverOf = (driverId: string): DriverFacts =>
  cashDrivers.find(({ id }) => id === driverId) ?? cashDrivers[0];

/**
 * Debt and unapplied money stay on separate lines and are never netted: ₱500 outstanding with ₱200
 * unapplied shows both amounts, not ₱300.
 */
function CustomerLines({ current }: { current: CustomerTotals }) {
  const { outstanding, unapplied, charges, received, openingDebt, openingDeposit } = current;
  // Here applied is an amount of money, unlike the applied filter in the workspace above.
  const { openingCredit, creditAvailable, writtenOff, refunded, applied } = current;
  return (
    <>
      <AmountLine weight="heading" label="Outstanding: ">
        {formatPesos(outstanding)}
      </AmountLine>
      <AmountLine label="Unapplied balance: ">{formatPesos(unapplied)}</AmountLine>
      <AmountsLine amounts={{ Charges: charges, Received: received }} />
      <AmountsLine amounts={{ "Opening debt": openingDebt, "Historical deposit": openingDeposit }} />
      <AmountsLine
        amounts={{ "Opening noncash credit": openingCredit, "Available credit": creditAvailable }}
      />
      <AmountLine label="Active written-off: ">{formatPesos(writtenOff)}</AmountLine>
      <AmountLine label="Verified refunds: ">{formatPesos(refunded)}</AmountLine>
      <AmountLine label="Currently applied: ">{formatPesos(applied)}</AmountLine>
      <Note>
        Outstanding and unapplied balances are separate. No automatic offset or overdue-date assumption.
      </Note>
    </>
  );
}

/**
 * The balance comes finished from the statement; nothing is added up here. Unresolved counts and
 * unverified expenses are printed as they are, without peso formatting, because they are numbers
 * of records and not amounts.
 */
function DriverLines({ current }: { current: DriverTotals }) {
  const { balance, collections, advances, expenses, handovers, opening } = current;
  return (
    <>
      <AmountLine weight="heading" label="Tracked cash: ">
        {formatPesos(balance)}
      </AmountLine>
      <AmountsLine amounts={{ "Verified collections": collections, Advances: advances }} />
      <AmountsLine amounts={{ "Expense payments": expenses, Handovers: handovers }} />
      <Line>{`Unresolved count differences: ${current.unresolvedCounts}`}</Line>
      <Line>
        {`Approved company-cash expenses awaiting payment verification: ${current.unverifiedExpenses}`}
      </Line>
      <Note>
        {`Opening custody: ${formatPesos(opening)}. Pending collections and unverified payments are excluded. Cash counts observe money; they do not adjust the balance.`}
      </Note>
    </>
  );
}
