import type { FinancialSummaries } from "../money-book/messages/financial-read";

/** What a billing request would do to the money of its customer or driver. */
export type BillingPreview = PreviewOf<"customer"> | PreviewOf<"driver">;

interface PreviewOf<View extends "customer" | "driver"> {
  /** The request's canonical text, exactly as it is sent later. */
  bytes: string;
  /** Changes with the request, and with everybody and everything that it was judged against. */
  sourceFingerprint: string;
  view: View;
  /** The name of the customer or driver. */
  label: string;
  before: FinancialSummaries[View];
  after: FinancialSummaries[View];
}

/** Whom and what the office can bill. */
export interface BillingDirectory {
  /** All customers of the company's setup list, in its order. */
  customers: readonly { id: string; label: string; active: boolean }[];
  drivers: readonly { id: string; label: string }[];
  /** The confirmed deliveries. */
  trips: readonly {
    id: string;
    label: string;
    /** Null until the trip is charged. */
    chargeId: string | null;
    /** False while the trip's customer is archived. */
    billable: boolean;
  }[];
}
