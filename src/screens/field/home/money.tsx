import type { ReactElement, ReactNode } from "react";
import { isSessionPreview } from "../../../session/settings";
import { FieldCompanyMoney } from "./field-company-money";
import { OfficeShell } from "./office-shell";
import { SampleScreens } from "./sample-screens";

/** The tab of the company's money, and of the screens on which people practise with money. */
export function Money() {
  return <FieldCompanyMoney connected={!isSessionPreview} Frame={MoneyPage} />;
}

function MoneyPage({ children, rows = [] }: { children?: ReactNode; rows?: readonly ReactElement[] }) {
  return (
    <OfficeShell active="Money" rows={isSessionPreview ? [...rows, <SampleScreens key="samples" />] : rows}>
      {children}
    </OfficeShell>
  );
}
