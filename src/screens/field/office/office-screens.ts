import type { ComponentType } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { ActionIntent } from "../../../money-book/messages/source-actions";
import type { ActionPatch } from "../../../requests/source-actions/action-draft";
import type { BillingPlace } from "../../money/next-steps/next-step";
import { FieldBillingWorkspace } from "../billing/field-billing-workspace";
import { FieldCompanyTrips } from "../dispatch/field-company-trips";
import {
  FieldDispatchWorkspace,
  type FieldDispatchWorkspaceProps,
} from "../dispatch/field-dispatch-workspace";
import { FieldFinancialAction } from "../money/field-financial-action";
import { FieldFinancialRecords } from "../money/field-financial-records";
import { MoneyTab, type MoneyTabProps } from "../money/money-tab";
import { FieldRecoveryEntry } from "../open-requests/field-recovery-entry";
import type { OfficePage } from "./office-page";
import { TeamTab } from "./team-tab";

/** Where the workspace starts after its user was asked for the authenticator on the way there. */
export type OfficeTarget = "review" | "money" | "recovery" | "history" | "billing";

interface OfWorkspace {
  runtime: FieldRuntime;
}

/** Opened over the pages. Its way back leads to the page that it was opened from. */
interface OpenedScreen extends OfWorkspace {
  onBack(): void;
}

/** These screens come all together or not at all: what one of them begins, another one settles. */
export interface MoneyScreens {
  Tab: ComponentType<MoneyTabProps>;
  /** Decides on an expense or a collection that a driver reported. */
  Review: ComponentType<OpenedScreen & { intent: ActionIntent; known?: ActionPatch | undefined }>;
  /** Settles the one money request that is under way. */
  Recovery: ComponentType<OpenedScreen>;
  Billing: ComponentType<OpenedScreen & { start?: BillingPlace | undefined }>;
  Records: ComponentType<OpenedScreen>;
}

/**
 * Where the office's workspace leads, beside its own pages. What is missing here is offered nowhere: there
 * is no tab for it, and no button.
 */
export interface OfficeScreens {
  /** Plans trips, in a frame of its own: the owner's "Trips", the office's "Dispatch". */
  Dispatch?: ComponentType<FieldDispatchWorkspaceProps>;
  /** The office's "Trips". The list grows for years, so it goes into the frame as `rows`. */
  CompanyTrips?: ComponentType<OfWorkspace & { onPlan(): void; Frame: typeof OfficePage }>;
  Team?: ComponentType<OfWorkspace & { companyId: string }>;
  money?: MoneyScreens;
}

export const officeScreens: OfficeScreens = {
  Dispatch: FieldDispatchWorkspace,
  CompanyTrips: FieldCompanyTrips,
  Team: TeamTab,
  money: {
    Tab: MoneyTab,
    Review: FieldFinancialAction,
    Recovery: FieldRecoveryEntry,
    Billing: FieldBillingWorkspace,
    Records: FieldFinancialRecords,
  },
};
