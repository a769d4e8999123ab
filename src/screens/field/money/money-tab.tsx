import { use, useState } from "react";
import { StyleSheet, View } from "react-native";
import { counted } from "../../../basics/texts";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { formatPesos } from "../../../money-book/money";
import { isOfMoney, type OpenWork } from "../../../requests/open-work";
import { Card } from "../../../ui/frames/card";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { SegmentedChoice } from "../../../ui/frames/segmented-choice";
import { Line, Words } from "../../../ui/frames/words";
import { byName } from "../../../ui/kit/choices/in-order";
import { optionsOf } from "../../../ui/kit/choices/options";
import { Ledger, LedgerRow } from "../../../ui/kit/ledger";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { SectionLabel } from "../../../ui/kit/section-label";
import { TaskRow } from "../../../ui/kit/task-row";
import { useScheme } from "../../../ui/theme/scheme";
import { space } from "../../../ui/theme/tokens";
import { useLeaseRead } from "../../../ui/use-lease-read";
import { cashOf, type MoneyPlace } from "../../money/next-steps/next-step";
import { MoneyWaysContext, type MoneyWays } from "../../money/next-steps/saved-step";
import { OtherWork, useOpenWork } from "../open-requests/other-work";
import { balanceLedger, type LedgerSide } from "./balance-ledger";
import { moneyPosition, useFieldMoney, type CompanyMoney, type FieldMoneyState } from "./company-money";
import { unrecordedTasks } from "./unrecorded-tasks";

/** The ways to the money screens. Each asks for the authenticator first if its user needs one. */
interface MoneyOpeners {
  recovery(): void;
  billing(): void;
  history(): void;
}

export interface MoneyTabProps {
  runtime: FieldRuntime;
  busy: boolean;
  /** Asks for the authenticator, which this user needs before anything can be read. */
  verify: (() => void) | undefined;
  /** The same, for when the company's server asks for it again. */
  reverify: (() => void) | undefined;
  open: MoneyOpeners;
}

/** Who owes the company, what drivers hold of its cash, and the way to the screens that change either. */
export function MoneyTab({ verify, ...tab }: MoneyTabProps) {
  const work = useOpenWork(tab.runtime);
  const isElsewhere = work !== null && !isOfMoney(work);
  return (
    <>
      {isElsewhere && <OtherWork work={work} busy={tab.busy} />}
      {verify ? <Verification {...tab} verify={verify} /> : <CompanyBalances {...tab} work={work} />}
    </>
  );
}

function Verification({ busy, verify }: Pick<MoneyTabProps, "busy"> & { verify(): void }) {
  return (
    <Card title="Money needs your authenticator">
      <Words>
        Enter your authenticator code once to see balances, billing and money records. Trips and reviews stay
        open without it.
      </Words>
      <VerifyButton disabled={busy} onPress={verify} />
    </Card>
  );
}

interface CompanyBalancesProps extends Omit<MoneyTabProps, "verify"> {
  work: OpenWork | null;
}

function CompanyBalances({ runtime, busy, reverify, open, work }: CompanyBalancesProps) {
  useScheme();
  const money = useFieldMoney(runtime);
  const ways = use(MoneyWaysContext);
  const [side, setSide] = useState<LedgerSide>("customers");
  const isPending = money?.kind === "pending" || isOfMoney(work);
  // The buttons stay the same elements when the balances push them down, so that they keep the focus.
  const screens = <MoneyScreenButtons key="screens" {...{ isPending, busy, open }} isFirst={work === null} />;
  if (money?.kind === "ready") {
    return (
      <>
        <SegmentedChoice
          label="Whose balances"
          options={SIDES}
          value={side}
          onChange={(chosen) => setSide(chosen)}
          disabled={busy}
        />
        <Balances money={money} side={side} ways={ways} disabled={busy || isPending} />
        {side === "drivers" && (
          <DriversWithout money={money} runtime={runtime} ways={ways} disabled={busy || isPending} />
        )}
        {unrecordedTasks(money, ways).map((task) => (
          <TaskRow key={task.title} {...task} disabled={busy || isPending} />
        ))}
        <SectionLabel>Money screens</SectionLabel>
        {screens}
      </>
    );
  }
  return (
    <>
      <Card>
        <LiveText style={officeStyles.body}>{WITHOUT_BALANCES[money?.kind ?? "loading"]}</LiveText>
      </Card>
      {money?.kind === "step_up" && reverify ? <VerifyButton disabled={busy} onPress={reverify} /> : screens}
    </>
  );
}

const SIDES = optionsOf<LedgerSide>({ customers: "Customers", drivers: "Drivers" });

const UNREADABLE = "Balances could not be read. Nothing old or partial is shown. Try again in a moment.";
const WITHOUT_BALANCES: Readonly<Record<Exclude<FieldMoneyState["kind"], "ready">, string>> = {
  loading: "Reading balances…",
  offline: "Offline. Balances show again when the connection returns.",
  pending: "A money save is not confirmed yet. Balances stay hidden until you check it.",
  step_up: "Money needs your authenticator code again.",
  error: UNREADABLE,
  signin: UNREADABLE,
  driver: UNREADABLE,
};

const NOBODY: Readonly<Record<LedgerSide, string>> = {
  customers:
    "No customer owes anything right now. Balances appear after delivered trips are charged in Customer billing.",
  drivers: "No driver holds company cash right now. Cash appears here when a Driver reports a collection.",
};

interface BalancesProps {
  money: CompanyMoney;
  side: LedgerSide;
  ways: MoneyWays | null;
  disabled: boolean;
}

/** Each row leads to where its balance is changed: a customer's account, or the record of a driver's cash. */
function Balances({ money, side, ways, disabled }: BalancesProps) {
  const lines = balanceLedger(money.followUp.rows, side);
  const { owed, cash, unbilled } = moneyPosition(money);
  const isOfCustomers = side === "customers";
  return (
    <>
      {lines.length > 0 ? (
        <>
          <Ledger>
            {lines.map(({ id, active, ...line }) => {
              const to: MoneyPlace = isOfCustomers ? { kind: "billing", customerId: id } : cashOf(id);
              const open = active && ways ? () => ways.open(to, id) : undefined;
              return <LedgerRow key={id} {...line} onPress={open} disabled={disabled} />;
            })}
          </Ledger>
          <View style={[officeStyles.between, styles.total]}>
            <Line strong>{isOfCustomers ? "Total owed" : "Total cash with drivers"}</Line>
            <MoneyFigure size={22} style={styles.sum}>
              {formatPesos(isOfCustomers ? owed : cash)}
            </MoneyFigure>
          </View>
        </>
      ) : (
        <Card>
          <Words>{NOBODY[side]}</Words>
        </Card>
      )}
      {unbilled > 0 && <Words>{`${counted(unbilled, "delivered trip")} not billed yet.`}</Words>}
    </>
  );
}

/** Drivers without a balance are in no ledger, but are given cash before their first trip. */
function DriversWithout({
  money,
  runtime,
  ways,
  disabled,
}: Omit<BalancesProps, "side"> & { runtime: FieldRuntime }) {
  const answer = useLeaseRead(
    runtime,
    async () => ({ kind: "ready" as const, drivers: (await runtime.financialDirectory()).drivers }),
    money,
  );
  if (answer?.kind !== "ready" || !ways) return null;
  const listed = new Set(balanceLedger(money.followUp.rows, "drivers").map(({ id }) => id));
  return byName(answer.drivers.filter(({ id }) => !listed.has(id))).map(({ id, label }) => (
    <ReceiptAction
      key={id}
      opens
      sharedWords="Record cash · "
      disabled={disabled}
      onPress={() => ways.open(cashOf(id), id)}
    >
      {`Record cash · ${label}`}
    </ReceiptAction>
  ));
}

interface MoneyScreenButtonsProps {
  /** A sent request is still open, and comes before anything new. */
  isPending: boolean;
  /** No request is open, so the first button is the next step. */
  isFirst: boolean;
  busy: boolean;
  open: MoneyOpeners;
}

function MoneyScreenButtons({ isPending, isFirst, busy, open }: MoneyScreenButtonsProps) {
  return (
    <>
      {isPending && (
        <ReceiptAction primary disabled={busy} onPress={open.recovery}>
          Check an unconfirmed money save
        </ReceiptAction>
      )}
      <ReceiptAction primary={isFirst && !isPending} opens disabled={busy} onPress={open.billing}>
        Customer billing
      </ReceiptAction>
      <ReceiptAction opens disabled={busy} onPress={open.history}>
        Money records
      </ReceiptAction>
    </>
  );
}

const VerifyButton = (press: { disabled: boolean; onPress(): void }) => (
  <ReceiptAction primary {...press}>
    Verify authenticator to see money
  </ReceiptAction>
);

// The total stands in line with the amounts above it, within their frame.
const styles = StyleSheet.create({
  total: { paddingHorizontal: space.lg + 1 },
  sum: { marginLeft: "auto" },
});
