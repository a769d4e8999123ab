import type { FieldGrant } from "../../../field-protocol/queue";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import type { AccessSnapshot, CompanyMembership } from "../../../session/access";
import type { CompanySessionLease } from "../../../session/company-session";
import type { SessionSnapshot } from "../../../session/session-snapshot";
import type { OfficeTarget } from "../office/office-screens";

/** What the controllers of field work show at one moment. */
export interface FieldMoment {
  readonly account: Pick<SessionSnapshot, "kind">;
  readonly access: AccessSnapshot;
  readonly lease: CompanySessionLease | null;
  readonly field: FieldControllerSnapshot;
  /** Whose kept sign-in the phone's own lock has opened. */
  readonly openedUserId: string | null;
}

/** What the entry remembers of the moments before. */
export interface FieldPast {
  /** The lease that the office's workspace was opened for. */
  readonly openedLeaseId: string | null;
  /** The last lease under which a workspace was opened by itself. */
  readonly automaticLeaseId: string | null;
  /** The authenticator was asked for on the way to a part of the office's workspace. */
  readonly stepUp: { readonly companyId: string; readonly target: OfficeTarget } | null;
  /** The user left a workspace by its account button, and stays on the account until they want more. */
  readonly hasLeft: boolean;
  /** The user who passed the phone's lock, once their saved work was looked for. */
  readonly returnedUserId: string | null;
  /** Whose work was open last: the phone may hold it still. */
  readonly workOf: string | null;
  /** Whose time offline has run out: only a download opens their trips again. */
  readonly ranOut: string | null;
}

/** Where this entry stands: on the home screen it takes the obvious next steps by itself. */
export interface FieldEntrance {
  readonly home: boolean;
  readonly isPreview: boolean;
}

export type FieldScreen = "driver" | "office" | "sign_in" | "sample_account" | "account";

export type FieldStep =
  | { readonly do: "open" | "hide" | "forget_step_up" | "end_step_up" }
  | { readonly do: "select"; readonly companyId: string }
  | { readonly do: "reopen"; readonly userId: string; readonly companyId: string | undefined }
  | { readonly do: "disable"; readonly userId: string };

export interface FieldRoute {
  readonly screen: FieldScreen;
  /** What comes next without the user; null while there is nothing, or something else must end first. */
  readonly step: FieldStep | null;
  /** Whether the phone's back button leads into the workspace again. */
  readonly leadsBack: boolean;
  /** Whether work that is saved on the phone can be opened although no company can be reached. */
  readonly hasSavedWork: boolean;
  /** Whether the driver's time offline has run out. They go on by themselves as soon as there is signal. */
  readonly needsSignal: boolean;
}

/** Where the user of field work belongs now, and how they get on from there. */
export function fieldRoute(moment: FieldMoment, past: FieldPast, entrance: FieldEntrance): FieldRoute {
  const isOver = needsSignal(moment, past);
  const hasSavedWork = !isOver && isCutOffFromWork(moment, past);
  return {
    screen: screenOf(moment, past, entrance),
    step: nextStep(moment, past, entrance),
    leadsBack: entrance.home && (hasSavedWork || isClosed(moment, past)),
    hasSavedWork,
    needsSignal: isOver,
  };
}

/** Whether the service has said where the user stands. Null while it is asked. */
export function hasAnswered({ account, access }: Pick<FieldMoment, "account" | "access">): boolean | null {
  const isOpen = account.kind === "unavailable" || account.kind === "recovery_required";
  if (isOpen || access.kind === "unavailable") return false;
  if (account.kind === "checking") return null;
  const isListing = access.kind === "signed_out" || access.kind === "checking";
  return account.kind === "ready" && isListing ? null : true;
}

function screenOf(
  { account, lease, field }: FieldMoment,
  past: FieldPast,
  entrance: FieldEntrance,
): FieldScreen {
  if (field.grant) return "driver";
  if (lease?.online && isOfficeOpen(lease, past)) return "office";
  if (entrance.isPreview) return "sample_account";
  return entrance.home && account.kind === "signed_out" ? "sign_in" : "account";
}

function nextStep(moment: FieldMoment, past: FieldPast, { home }: FieldEntrance): FieldStep | null {
  return (
    stepAfterStepUp(moment, past) ??
    stepOfReturn(moment, past) ??
    stepToCompany(moment, home) ??
    stepToWork(moment, past, home)
  );
}

/** The lease of a company that the user is in now. */
function openLease({ account, access, lease }: FieldMoment): CompanySessionLease | null {
  return account.kind === "ready" && access.kind === "ready" ? lease : null;
}

function stepAfterStepUp(moment: FieldMoment, { stepUp }: FieldPast): FieldStep | null {
  const lease = openLease(moment);
  if (!stepUp || !(lease || moment.account.kind === "signed_out")) return null;
  const isBack = lease && lease.companyId === stepUp.companyId && lease.role !== "driver";
  return { do: isBack ? "end_step_up" : "forget_step_up" };
}

/** The phone's lock opens a driver's work before the service can say whose driver they still are. */
function stepOfReturn(moment: FieldMoment, past: FieldPast): FieldStep | null {
  const { account, access, field, openedUserId } = moment;
  if (past.returnedUserId !== null) {
    if (account.kind === "signed_out") return { do: "hide" };
    if (field.grant && account.kind === "ready") return stepOnAnswer(field.grant, access);
  }
  const isAnswered = openedUserId === past.returnedUserId || past.hasLeft;
  if (openedUserId === null || isAnswered || field.grant || field.busy) return null;
  const companyId = access.kind === "ready" ? access.company.companyId : undefined;
  return { do: "reopen", userId: openedUserId, companyId };
}

function stepOnAnswer({ companyId, userId }: FieldGrant, access: AccessSnapshot): FieldStep | null {
  const isElsewhere = access.kind === "ready" && access.company.companyId !== companyId;
  if (isElsewhere) return { do: "hide" };
  const companies = companiesOf(access);
  const isDriver = companies?.some((company) => company.companyId === companyId && company.role === "driver");
  return isDriver === false ? { do: "disable", userId } : null;
}

function stepToCompany({ account, access, field }: FieldMoment, home: boolean): FieldStep | null {
  if (account.kind !== "ready" || access.kind !== "choose_company") return null;
  const onlyCompany = home && access.companies.length === 1 ? access.companies[0] : undefined;
  const companyId = field.grant?.companyId ?? onlyCompany?.companyId;
  return companyId === undefined ? null : { do: "select", companyId };
}

/** Opens the workspace by itself once for each lease. If that fails, the user has to ask for it. */
function stepToWork(moment: FieldMoment, past: FieldPast, home: boolean): FieldStep | null {
  const lease = openLease(moment);
  if (!lease) return null;
  const { grant, busy } = moment.field;
  if (grant) return null;
  const isDone = past.automaticLeaseId === lease.leaseId || isOfficeOpen(lease, past);
  const mustWait = lease.role === "driver" && busy;
  return home && !isDone && !past.hasLeft && !mustWait ? { do: "open" } : null;
}

function isOfficeOpen({ role, leaseId }: CompanySessionLease, { openedLeaseId }: FieldPast): boolean {
  return role !== "driver" && openedLeaseId === leaseId;
}

/** The user's companies; undefined while the service has not listed them. */
function companiesOf(access: AccessSnapshot): readonly CompanyMembership[] | undefined {
  if (access.kind === "choose_company") return access.companies;
  if (access.kind === "ready") return [access.company];
  return access.kind === "no_access" ? [] : undefined;
}

/** Whether the user stands outside of a workspace that was open, or could have been. */
function isClosed(moment: FieldMoment, past: FieldPast): boolean {
  const lease = openLease(moment);
  if (!lease || moment.field.grant || isOfficeOpen(lease, past)) return false;
  return past.hasLeft || past.automaticLeaseId === lease.leaseId;
}

function needsSignal({ access, lease, field, openedUserId }: FieldMoment, { ranOut }: FieldPast): boolean {
  // If the service asks for a company, or says that there is none, the phone has signal.
  const hasAnswer = access.kind === "choose_company" || access.kind === "no_access";
  if (field.grant || ranOut === null || hasAnswer) return false;
  const isDriver = lease === null || lease.role === "driver";
  return isDriver && ranOut === (lease?.userId ?? openedUserId);
}

function isCutOffFromWork({ account, access, field, openedUserId }: FieldMoment, past: FieldPast): boolean {
  const isCutOff = account.kind !== "ready" || access.kind === "unavailable";
  const isOwnWork = openedUserId !== null && openedUserId === past.workOf;
  const opensByItself = !past.hasLeft && openedUserId !== past.returnedUserId;
  return isCutOff && isOwnWork && !opensByItself && !field.grant && !field.busy;
}
