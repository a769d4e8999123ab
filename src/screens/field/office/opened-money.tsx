import { useEffect, useState } from "react";
import { ActivityIndicator } from "react-native-paper";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import type { MoneyScreens } from "./office-screens";
import type { Opened } from "./use-office-place";

export interface OpenedMoneyProps {
  opened: Exclude<Opened, { kind: "delivery" }>;
  runtime: FieldRuntime;
  rows: readonly FieldInboxRow[];
  screens: MoneyScreens;
  onBack(): void;
}

/** The screen of one money task. */
export function OpenedMoney({ opened, rows, screens, ...shared }: OpenedMoneyProps) {
  const { Review, Billing, Records } = screens;
  switch (opened.kind) {
    case "billing":
      return <Billing {...shared} />;
    case "history":
      return <Records {...shared} />;
    case "recovery":
      return <OpenedRecovery {...shared} rows={rows} screens={screens} />;
    case "decision":
      return <Review {...shared} row={opened.row} intent={opened.intent} />;
  }
}

/** Settles the one money request that is under way, in the screen of the journal that keeps it. */
function OpenedRecovery({ rows, screens, ...shared }: Omit<OpenedMoneyProps, "opened">) {
  const { Recovery, BillingRecovery } = screens;
  const { finance } = shared.runtime;
  const [journal, setJournal] = useState<"operation" | "billing">();
  useEffect(() => {
    let isShown = true;
    const show = (open: typeof journal | null) => isShown && setJournal(open ?? "operation");
    finance.openWork().then(show, () => show(null));
    return () => void (isShown = false);
  }, [finance]);

  if (journal === "operation") return <Recovery {...shared} rows={rows} />;
  if (journal === "billing") return <BillingRecovery {...shared} />;
  return (
    <DetailScreen title="Money">
      <ActivityIndicator accessibilityLabel="Looking for the unconfirmed money save" />
    </DetailScreen>
  );
}
