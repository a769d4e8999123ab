import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { ReportedTrips } from "../money/reported-trips";
import type { MoneyScreens } from "./office-screens";
import type { Opened } from "./use-office-place";

export interface OpenedMoneyProps {
  opened: Exclude<Opened, { kind: "delivery" | "first-payment" }>;
  runtime: FieldRuntime;
  screens: MoneyScreens;
  onBack(): void;
}

/** The screen of one money task. */
export function OpenedMoney(props: OpenedMoneyProps) {
  return (
    <ReportedTrips runtime={props.runtime}>
      <Task {...props} />
    </ReportedTrips>
  );
}

function Task({ opened, screens, ...shared }: OpenedMoneyProps) {
  const { Review, Recovery, Billing, Records } = screens;
  switch (opened.kind) {
    case "billing":
      return <Billing key={opened.after} {...shared} start={opened} />;
    case "history":
      return <Records {...shared} />;
    case "recovery":
      return <Recovery {...shared} />;
    case "decision":
      return <Review key={opened.after} {...shared} intent={opened.intent} known={opened.known} />;
  }
}
