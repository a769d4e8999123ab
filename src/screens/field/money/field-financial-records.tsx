import { useState } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { ActionIntent, SourceSelection } from "../../../money-book/messages/source-actions";
import type { CompanySessionLease } from "../../../session/company-session";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { WayBack } from "../../../ui/frames/way-back";
import { Words } from "../../../ui/frames/words";
import { useHomeBack } from "../../../ui/home-back";
import { useCurrentStep } from "../../../ui/use-current-step";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import { FinancialReadWorkspace, type ReadSelection } from "../../money/financial-read-workspace";
import { rowActionsOf, sourceLinks } from "../../money/row-links";
import { SourceRecordWorkspace } from "../../money/source-record-workspace";
import { NamedDrivers } from "../drivers-reports/named-drivers";
import { FieldRecoveryEntry } from "../open-requests/field-recovery-entry";
import { FieldFinancialAction } from "./field-financial-action";
import { FieldFinancialHome } from "./field-financial-home";
import { ReportedTrips } from "./reported-trips";

export interface FieldFinancialRecordsProps {
  runtime: FieldRuntime;
  onBack(): void;
}

/** The company's money record by record, or a driver's own. Every lease starts it anew. */
export function FieldFinancialRecords({ runtime, onBack }: FieldFinancialRecordsProps) {
  const lease = useSnapshot(runtime.session);
  if (lease?.online) {
    return <ScopedRecords key={lease.leaseId} runtime={runtime} scope={lease} onBack={onBack} />;
  }
  return (
    <DetailScreen title="Financial history locked">
      <Words>Connect and reopen the current account before reading financial records.</Words>
      <ReceiptAction onPress={onBack}>Back to Money</ReceiptAction>
    </DetailScreen>
  );
}

/** The pages that can be open, each over the one that led to it. */
type Place =
  | { kind: "history"; selection: ReadSelection }
  | { kind: "source"; selection: SourceSelection }
  | { kind: "action"; intent: ActionIntent }
  | { kind: "recovery" };

interface ScopedProps extends FieldFinancialRecordsProps {
  scope: CompanySessionLease;
}

function ScopedRecords({ runtime, scope, onBack }: ScopedProps) {
  const { session, review } = runtime;
  const [places, setPlaces] = useState<readonly Place[]>([]);
  const place = places.at(-1);
  const whileCurrent = useCurrentStep({ session, lease: scope });
  const open = whileCurrent((next: Place) => setPlaces([...places, next]));
  const openSource = (selection: SourceSelection) => open({ kind: "source", selection });
  const close = whileCurrent(() => {
    setPlaces(places.slice(0, -1));
    if (place?.kind === "action") void review.refresh();
  });
  useHomeBack(1, () => place && close);

  switch (place?.kind) {
    case "recovery":
      return <FieldRecoveryEntry runtime={runtime} onBack={close} />;
    case "action":
      return <FieldFinancialAction runtime={runtime} intent={place.intent} onBack={close} />;
    case "source":
      return (
        <FieldSource
          {...{ runtime, scope }}
          selection={place.selection}
          action={(intent) => open({ kind: "action", intent })}
          back={close}
        />
      );
    case "history":
      return <History {...{ runtime, scope }} selection={place.selection} source={openSource} back={close} />;
    default:
      return (
        <FieldFinancialHome
          {...{ runtime, scope }}
          list={(selection) => open({ kind: "history", selection })}
          source={openSource}
          recover={() => open({ kind: "recovery" })}
          back={whileCurrent(onBack)}
        />
      );
  }
}

interface HistoryProps extends Omit<ScopedProps, "onBack"> {
  selection: ReadSelection;
  source(selection: SourceSelection): void;
  back(): void;
}

/** A list of money records. Office members can also open each record; drivers only read the list. */
function History({ runtime, scope, selection, source, back }: HistoryProps) {
  const controller = useOwned(() => runtime.financialRead(scope));
  const links = rowActionsOf(controller, (row, page) => sourceLinks(row, page, source));
  const isDriver = scope.role === "driver";
  const Named = isDriver ? ReportedTrips : NamedDrivers;
  return (
    <WayBack label="Back to financial history" onPress={back}>
      <Named runtime={runtime}>
        <FinancialReadWorkspace
          controller={controller}
          selection={selection}
          countsOpenedOnly
          rowActions={isDriver ? undefined : links}
        />
      </Named>
    </WayBack>
  );
}

interface FieldSourceProps extends Omit<ScopedProps, "onBack"> {
  selection: SourceSelection;
  action(intent: ActionIntent): void;
  back(): void;
}

function FieldSource({ runtime, scope, selection, action, back }: FieldSourceProps) {
  const controller = useOwned(() => runtime.financialNavigation(scope));
  const isRecovering = useSnapshotPart(controller, ({ phase }) => phase === "recovery");
  return (
    <WayBack label="Back to financial history" onPress={isRecovering ? undefined : back}>
      <SourceRecordWorkspace
        controller={controller}
        selection={selection}
        onAction={action}
        recoveryWorkspace={<FieldRecoveryEntry runtime={runtime} onBack={controller.leaveRecovery} />}
      />
    </WayBack>
  );
}
