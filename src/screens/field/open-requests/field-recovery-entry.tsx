import { use, useEffect, useMemo, useState, type ReactNode } from "react";
import { ActivityIndicator } from "react-native-paper";
import { bookIdOf } from "../../../field-protocol/admission";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { parseOperationRequest } from "../../../money-book/messages/operation-request";
import type { OpenWork } from "../../../requests/open-work";
import type { RetainedScope } from "../../../requests/retained-journal";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { KnownRecordsContext } from "../../../ui/kit/known-records";
import { tripNo } from "../../../ui/kit/trip-words";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { OperationRecoveryWorkspace } from "../../money/operation-recovery-workspace";
import { FieldProofs } from "../drivers-reports/field-proofs";
import { NamedDrivers } from "../drivers-reports/named-drivers";
import { reportedWords } from "../drivers-reports/report-words";
import { useReportOf } from "../drivers-reports/use-report-of";
import { BillingRecoveryEntry } from "./billing-recovery";
import { OtherWork } from "./other-work";

export interface FieldRecoveryEntryProps {
  runtime: FieldRuntime;
  /** The request that the user comes to ask about, where it is known. */
  askedId?: string | null;
  onBack(): void;
}

/** Settles the one money request of the member whose outcome is open, whichever journal keeps it. */
export function FieldRecoveryEntry({ runtime, askedId = null, onBack }: FieldRecoveryEntryProps) {
  const lease = useSnapshot(runtime.session);
  const work = useFirstOpenWork(runtime);
  if (!lease) return null;
  if (!work) {
    return (
      <DetailScreen title="Request recovery">
        <ActivityIndicator accessibilityLabel="Looking for the unconfirmed money save" />
      </DetailScreen>
    );
  }
  if (work === "review" || work === "dispatch") {
    return (
      <DetailScreen title="Request recovery">
        <OtherWork work={work} />
        <ReceiptAction quiet onPress={onBack}>
          Back
        </ReceiptAction>
      </DetailScreen>
    );
  }
  if (work === "billing") return <BillingRecoveryEntry {...{ runtime, askedId, onBack }} />;
  return <FieldFinancialRecovery key={lease.leaseId} {...{ runtime, askedId, onBack }} scope={lease} />;
}

/** What was open when the user came; undefined until it is known. A member has one request under way at the most. */
function useFirstOpenWork({ finance }: FieldRuntime) {
  const [work, setWork] = useState<OpenWork>();
  useEffect(() => {
    let isShown = true;
    const show = (open: OpenWork | null) => isShown && setWork(open ?? "operation");
    finance.openWork().then(show, () => show(null));
    return () => void (isShown = false);
  }, [finance]);
  return work;
}

/** Only who has seen the photos of an expense again may send its approval again. */
function FieldFinancialRecovery(props: FieldRecoveryEntryProps & { scope: RetainedScope }) {
  const { runtime, scope, askedId = null, onBack } = props;
  const controller = useOwned(() => runtime.financialRecovery(scope));
  const { phase, journal } = useSnapshot(controller);
  const bytes = journal?.pending?.bytes;
  const shown = bytes ?? journal?.completed?.bytes;
  const decision = shown === undefined ? undefined : decisionIn(shown);
  const report = useReportOf(runtime, decision?.reportId, phase);
  const isApproval = bytes !== undefined && decision?.isApprovedExpense === true;
  /** Photos that were opened for one request don't count for the next. */
  const [seen, setSeen] = useState<{ bytes: string | undefined; photoIds: readonly string[] }>();
  const photoIds = seen?.bytes === bytes ? seen?.photoIds : undefined;
  const isSeen = report?.claim.evidence.every(({ id }) => photoIds?.includes(id)) === true;
  return (
    <NamedDrivers runtime={runtime}>
      <NamedReport report={report}>
        <OperationRecoveryWorkspace
          controller={controller}
          askedId={askedId}
          onBack={onBack}
          retryAllowed={!isApproval || isSeen}
          evidence={
            isApproval &&
            report && (
              <FieldProofs
                key={bytes}
                financial
                runtime={runtime}
                row={report}
                busy={phase !== "retry_ready"}
                onViewed={(ids) => setSeen({ bytes, photoIds: ids })}
              />
            )
          }
        />
      </NamedReport>
    </NamedDrivers>
  );
}

/** The report that a request decides on. */
function decisionIn(bytes: string): { reportId: string; isApprovedExpense: boolean } | undefined {
  const { command } = parseOperationRequest(JSON.parse(bytes));
  if (command.kind === "review-collection")
    return { reportId: command.collectionId, isApprovedExpense: false };
  if (command.kind !== "review") return undefined;
  return { reportId: command.expenseId, isApprovedExpense: command.decision === "approved" };
}

interface NamedReportProps {
  report: FieldInboxRow | undefined;
  children: ReactNode;
}

/** Whoever comes back to a request days later knows it by its driver, its amount and its trip. */
function NamedReport({ report, children }: NamedReportProps) {
  const around = use(KnownRecordsContext);
  const records = useMemo(() => {
    if (!report) return around;
    const { claim, download, wire } = report;
    const [name = ""] = reportedWords(claim, download);
    const known = { name, of: `Trip ${tripNo(download.tripId)}` };
    return new Map([...around, [bookIdOf(wire.sha256), known]]);
  }, [around, report]);
  return <KnownRecordsContext value={records}>{children}</KnownRecordsContext>;
}
