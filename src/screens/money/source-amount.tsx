import { AmountLine } from "../../ui/kit/money/amount-line";

/** The one amount that a record is about. */
export const SourceAmount = ({ label = "", children }: { label?: string; children: string }) => (
  <AmountLine label={label} size={28}>
    {children}
  </AmountLine>
);
