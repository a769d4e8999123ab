/*
 * Stacks up to three pages over the front page of the company: a report, the record behind one of
 * its lines, and an action on that record. Each has its own state, and the render picks the
 * topmost that is set. Closing one clears its state alone, so the page beneath appears as it was
 * chosen. The reader serves the reports and the navigation serves the records, both bound to the
 * same lease.
 */
import { useState } from "react";
import type { ActionIntent, SourceSelection } from "../../money-book/messages/source-actions";
import type { CompanySessionLease } from "../../session/company-session";
import { DetailScreen, HomeChrome } from "../../ui/frames/detail-screen";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { WayBack } from "../../ui/frames/way-back";
import { useHomeBack } from "../../ui/home-back";
import { AccountButton } from "../../ui/kit/account-button";
import { useOwned } from "../../ui/use-owned";
import type { CompanyWorkspaceRuntime } from "../../workspaces/company-workspace/company-workspace";
import { LocalAction } from "../local-operations/local-action";
import { financialViewTitles } from "../money/financial-metrics";
import { FinancialReadWorkspace, type ReadSelection } from "../money/financial-read-workspace";
import { rowActionsOf, sourceLinks } from "../money/row-links";
import { CompanySource } from "./company-source";
import { RecoveryControls } from "./recovery-controls";

export interface CompanyWorkspaceRecordsProps {
  runtime: CompanyWorkspaceRuntime;
  /**
   * The lease under which records are read and actions are made. The parent uses its id as the
   * key, so another lease starts this component anew with no page open.
   */
  scope: CompanySessionLease;
  /**
   * Leads to the account page without ending the session, so the records can be opened again under
   * the same lease.
   */
  onAccount(): void;
}

/** The company's money: what was reported, the record behind each line, and an action on that record. */
export function CompanyWorkspaceRecords({ runtime, scope, onAccount }: CompanyWorkspaceRecordsProps) {
  // Made through the runtime for this lease and held by the component, so moving between the pages
  // doesn't create another reader.
  const reader = useOwned(() => runtime.read(scope));
  const navigation = useOwned(() => runtime.navigation(scope));
  const [reading, setReading] = useState<ReadSelection | null>(null);
  const [source, setSource] = useState<SourceSelection | null>(null);
  const [intent, setIntent] = useState<ActionIntent | null>(null);

  const closeReading = () => setReading(null);
  const closeSource = () => setSource(null);
  const closeAction = () => setIntent(null);
  // Picks the closer in the same order as the render below. With a report, a record and an action
  // all set, three steps back close the action, then the record, then the report; a fourth finds
  // nothing to close here. A new page has to be added in both places.
  useHomeBack(1, () => (intent ? closeAction : source ? closeSource : reading && closeReading));

  // Has to come before the record, which stays set beneath the action. This page gets no account
  // button from here.
  if (intent) return <LocalAction operations={runtime} scope={scope} intent={intent} onBack={closeAction} />;
  const account = <AccountButton label="Account and company" onPress={onAccount} />;
  if (source) {
    return (
      <CompanySource
        controller={navigation}
        selection={source}
        onAction={setIntent}
        account={account}
        back={closeSource}
      />
    );
  }
  // Builds the buttons of one line in a report. The first link gets the line's label into its
  // spoken name, as in "Open Toll claim awaiting review source record", so that equal buttons on
  // different lines can be told apart.
  const rowActions = rowActionsOf(reader, (row, page) => {
    const [first, ...others] = sourceLinks(row, page, setSource);
    // Replaces the report instead of stacking on it: going back from a driver's statement leads to
    // the front page, not to the collections.
    const statement = () => setReading({ view: "driver", subjectId: row.actorId });
    return [
      { ...first!, accessibilityLabel: `Open ${row.label} source record` },
      ...others,
      ...(page.view === "collections" ? [{ label: "Open driver cash statement", open: statement }] : []),
    ];
  });
  return (
    <HomeChrome value={{ action: account }}>
      {reading ? (
        <WayBack label="Back to company workspace" onPress={closeReading}>
          <FinancialReadWorkspace controller={reader} selection={reading} rowActions={rowActions} />
        </WayBack>
      ) : (
        <DetailScreen title="Company workspace" subtitle="Current financial records for the selected company">
          <LocalNotice title="Local samples · Saved on this device">
            Open a current record before choosing an action. If a save is interrupted, open its original
            recovery and check the result before deciding what to do next.
          </LocalNotice>
          <ReceiptAction primary opens onPress={() => setReading({ view: "expenses", subjectId: null })}>
            {financialViewTitles.expenses}
          </ReceiptAction>
          <ReceiptAction opens onPress={() => setReading({ view: "collections", subjectId: null })}>
            {financialViewTitles.collections}
          </ReceiptAction>
          <RecoveryControls service={runtime.service} />
        </DetailScreen>
      )}
    </HomeChrome>
  );
}
