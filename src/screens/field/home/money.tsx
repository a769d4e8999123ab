import type { ReactElement, ReactNode } from "react";
import { Text } from "react-native";
import { isSessionPreview } from "../../../session/settings";
import { officeStyles } from "../../../ui/frames/office-styles";
import { useScheme } from "../../../ui/theme/scheme";
import { FieldCompanyMoney } from "./field-company-money";
import { OfficeShell } from "./office-shell";
import { SampleScreens } from "./sample-screens";

/** The tab of the company's money, and of the screens on which people practise with money. */
export function Money() {
  return <FieldCompanyMoney connected={!isSessionPreview} Frame={MoneyPage} />;
}

function MoneyPage({ children, rows = [] }: { children?: ReactNode; rows?: readonly ReactElement[] }) {
  useScheme();
  return (
    <OfficeShell active="Money" rows={isSessionPreview ? [...rows, <SampleScreens key="samples" />] : rows}>
      <Text role="heading" style={officeStyles.title}>
        Money
      </Text>
      {children}
    </OfficeShell>
  );
}
