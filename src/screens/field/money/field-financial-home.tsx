import { useState } from "react";
import { View } from "react-native";
import { ActivityIndicator } from "react-native-paper";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { SourceSelection } from "../../../money-book/messages/source-actions";
import type { CompanySessionLease } from "../../../session/company-session";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { AlertText } from "../../../ui/frames/alert-text";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { pageStyles } from "../../../ui/frames/scrolling-page";
import { WayBack } from "../../../ui/frames/way-back";
import { Words } from "../../../ui/frames/words";
import { byName, newestFirst } from "../../../ui/kit/choices/in-order";
import { shortIds } from "../../../ui/kit/trip-words";
import { useCurrentStep } from "../../../ui/use-current-step";
import { useLeaseRead } from "../../../ui/use-lease-read";
import type { ReadSelection } from "../../money/financial-read-workspace";

export interface FieldFinancialHomeProps {
  runtime: FieldRuntime;
  scope: CompanySessionLease;
  /** Opens the company's expenses or collections, or one driver's money. */
  list(selection: ReadSelection): void;
  source(selection: SourceSelection): void;
  recover(): void;
  back(): void;
}

/** Where all records of money are found. */
export function FieldFinancialHome(props: FieldFinancialHomeProps) {
  return props.scope.role === "driver" ? <DriverRecords {...props} /> : <OfficeRecords {...props} />;
}

function DriverRecords({ scope: { userId }, list, back }: FieldFinancialHomeProps) {
  return (
    <WayBack label="Back to Money" onPress={back}>
      <DetailScreen title="Your financial history" subtitle={SUBTITLE}>
        <Reports list={list} />
        <ReceiptAction opens onPress={() => list({ view: "driver", subjectId: userId })}>
          Your cash statement
        </ReceiptAction>
        <ReceiptAction opens onPress={() => list({ view: "reimbursements", subjectId: userId })}>
          Your reimbursement history
        </ReceiptAction>
      </DetailScreen>
    </WayBack>
  );
}

function OfficeRecords({ runtime, scope, list, source, recover, back }: FieldFinancialHomeProps) {
  const [reads, setReads] = useState(0);
  const answer = useLeaseRead(
    runtime,
    async () => ({ kind: "ready" as const, ...(await runtime.financialDirectory()) }),
    reads,
  );
  const read = answer?.kind === "ready" ? answer : NOBODY;
  const drivers = byName(read.drivers);
  const rows = [
    ...drivers.map(({ id, label }) => (
      <ReceiptAction
        key={`cash ${id}`}
        opens
        sharedWords="Current cash · "
        onPress={() => source({ view: "driver-cash", sourceId: id })}
      >
        {`Current cash · ${label}`}
      </ReceiptAction>
    )),
    ...drivers.map(({ id, label }) => (
      <ReceiptAction
        key={`statement ${id}`}
        opens
        sharedWords="Cash statement · "
        onPress={() => list({ view: "driver", subjectId: id, subject: label })}
      >
        {`Cash statement · ${label}`}
      </ReceiptAction>
    )),
    ...drivers.map(({ id, label }) => (
      <ReceiptAction
        key={`reimbursements ${id}`}
        opens
        sharedWords="Reimbursements · "
        onPress={() => list({ view: "reimbursements", subjectId: id, subject: label })}
      >
        {`Reimbursements · ${label}`}
      </ReceiptAction>
    )),
    // The company lists its oldest trips first, whose costs were settled long ago.
    ...newestFirst(read.trips).map(({ id, label }) => (
      <ReceiptAction
        key={`trip ${id}`}
        opens
        sharedWords="Cost checklist · "
        onPress={() => source({ view: "trip", sourceId: id })}
      >
        {`Cost checklist · ${shortIds(label)}`}
      </ReceiptAction>
    )),
    <View key="below" style={pageStyles.column}>
      <Words>
        Trips without recorded charges remain unpriced. A cost checklist does not finalize a margin or mark a
        customer as paid.
      </Words>
      <ReceiptAction quiet onPress={recover}>
        Recover original financial action
      </ReceiptAction>
      <Faults runtime={runtime} scope={scope} />
    </View>,
  ];
  return (
    <WayBack label="Back to Money" onPress={back}>
      <DetailScreen title="Money records" subtitle={SUBTITLE} rows={rows}>
        <Reports list={list} />
        <AlertText>
          {answer?.kind === "error"
            ? "Current people and trips could not be checked. Refresh when connected."
            : ""}
        </AlertText>
        <ReceiptAction quiet onPress={() => setReads(reads + 1)}>
          Refresh people and trips
        </ReceiptAction>
        {answer?.kind === "loading" && <ActivityIndicator accessibilityLabel="Reading people and trips" />}
      </DetailScreen>
    </WayBack>
  );
}

const SUBTITLE = "The records behind current balances";
const NOBODY = { drivers: [], trips: [] };

/** The ways to what drivers reported, below a notice about it. */
function Reports({ list }: Pick<FieldFinancialHomeProps, "list">) {
  const { financialTitle, financialBody } = fieldCopy(!isSessionPreview);
  return (
    <>
      <LocalNotice title={financialTitle}>{financialBody}</LocalNotice>
      <ReceiptAction primary opens onPress={() => list({ view: "expenses", subjectId: null })}>
        Expense history
      </ReceiptAction>
      <ReceiptAction opens onPress={() => list({ view: "collections", subjectId: null })}>
        Collection history
      </ReceiptAction>
    </>
  );
}

/** Lets the user of a preview build see what becomes of a decision that is lost. */
function Faults({ runtime, scope }: Pick<FieldFinancialHomeProps, "runtime" | "scope">) {
  const { arm } = runtime.finance;
  const whileCurrent = useCurrentStep({ session: runtime.session, lease: scope });
  if (!arm) return null;
  return (
    <>
      <ReceiptAction quiet onPress={whileCurrent(() => arm("before-post"))}>
        Interrupt next financial save before posting
      </ReceiptAction>
      <ReceiptAction quiet onPress={whileCurrent(() => arm("lost-reply"))}>
        Simulate missing financial reply
      </ReceiptAction>
      <ReceiptAction quiet onPress={whileCurrent(() => arm(null))}>
        Use normal financial response
      </ReceiptAction>
    </>
  );
}
