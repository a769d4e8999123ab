import { useState, type ComponentType, type ReactElement, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Note, Words } from "../../../ui/frames/words";
import { space } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { fieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { useFollowUpQueue } from "../../money/follow-up-queue";
import { FieldWorkButton, openFieldWork, SIGN_IN_TO_FIELD_WORK } from "../dispatch/field-work-button";
import { useFieldMoney, type CompanyMoney, type FieldMoneyState } from "../money/company-money";
import { isSteppingUp, MoneyStepUp } from "./money-step-up";

const TITLE = "Company money follow-up";

export interface FieldCompanyMoneyProps {
  connected?: boolean;
  /** The page around it. There can be hundreds of customers, so that only the rows near the screen are drawn. */
  Frame: ComponentType<{ children?: ReactNode; rows?: readonly ReactElement[] }>;
}

/** The balances that need another look, in the company that the user has opened in field work. */
export function FieldCompanyMoney({ connected = false, Frame }: FieldCompanyMoneyProps) {
  const [runtime] = useState(() => runtimeOfThisBuild(connected));
  if (runtime) return <RuntimeMoney runtime={runtime} connected={connected} Frame={Frame} />;
  return <Frame>{connected && <WithoutBalances kind="signin" connected />}</Frame>;
}

/** The app's own runtime; undefined in a build that lacks its company's settings. */
function runtimeOfThisBuild(connected: boolean): FieldRuntime | undefined {
  try {
    return fieldRuntimeOwner(connected)?.runtime;
  } catch {
    return undefined;
  }
}

export function RuntimeMoney({
  runtime,
  connected = false,
  Frame,
}: FieldCompanyMoneyProps & { runtime: FieldRuntime }) {
  const money = useFieldMoney(runtime);
  const account = useSnapshot(runtime.account);
  const queue = useFollowUpQueue(money?.kind === "ready" ? money.followUp : null, {
    company: { openBilling: openFieldWork },
  });
  if (money?.kind === "step_up" || isSteppingUp(account)) {
    return (
      <Frame>
        <Heading>{TITLE}</Heading>
        <MoneyStepUp runtime={runtime} connected={connected} />
      </Frame>
    );
  }
  if (money?.kind !== "ready") {
    return (
      <Frame>
        <WithoutBalances kind={money?.kind ?? "loading"} connected={connected} />
      </Frame>
    );
  }
  return (
    <Frame rows={connected ? [...queue.rows, <WaysToBilling key="billing" />] : queue.rows}>
      <Heading>{TITLE}</Heading>
      <Note>{companyLabel(runtime, money.company, "Read-only", "Not a financial close") ?? ""}</Note>
      <Uncharged {...money.unpriced} />
      {queue.head}
    </Frame>
  );
}

/** Deliveries that nobody has charged yet. */
function Uncharged({ total, archived }: CompanyMoney["unpriced"]) {
  return (
    <Card
      title={`Confirmed deliveries without charges · ${total}`}
      text={
        total > 0
          ? "These trips stay unpriced until Office records charges. Missing charges are not zero revenue."
          : "Every confirmed delivery has recorded charges."
      }
    >
      {archived > 0 && (
        <Words>
          {`${archived} have an inactive customer and cannot be billed until the customer is reactivated in company setup.`}
        </Words>
      )}
    </Card>
  );
}

function WaysToBilling() {
  return (
    <View style={styles.ways}>
      {["Office billing", "Financial records", "Financial review"].map((label) => (
        <ReceiptAction key={label} opens onPress={openFieldWork}>
          {label}
        </ReceiptAction>
      ))}
    </View>
  );
}

type Obstacle = Exclude<FieldMoneyState["kind"], "ready" | "step_up">;

function WithoutBalances({ kind, connected }: { kind: Obstacle; connected: boolean }) {
  const { moneyDriver, moneyOffline, moneyDriverButton } = fieldCopy(connected);
  const [text, button] = {
    driver: [moneyDriver, moneyDriverButton],
    offline: [moneyOffline, SIGN_IN_TO_FIELD_WORK],
    loading: ["Reading current company balances…"],
    pending: [
      "A retained original financial request needs recovery in Field work. Balances are hidden until it is resolved.",
      "Open field work",
    ],
    error: [
      "Company balances could not be read. No partial or earlier balances are shown. Open field work to check.",
      "Open field work",
    ],
    signin: [
      "Sign in as Office or Owner in field work to see this company's balances.",
      SIGN_IN_TO_FIELD_WORK,
    ],
  }[kind];
  return (
    <Card title={TITLE} text={text}>
      {button !== undefined && <FieldWorkButton>{button}</FieldWorkButton>}
    </Card>
  );
}

const styles = StyleSheet.create({ ways: { gap: space.md } });
