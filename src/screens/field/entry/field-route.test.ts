import { expect, test } from "vitest";
import { GRANT_LIFETIME_MS } from "../../../field-protocol/download";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import type { CompanySessionLease } from "../../../session/company-session";
import type { CompanyRole } from "../../../team/team-records";
import { fieldRoute, type FieldMoment, type FieldPast, type FieldRoute } from "./field-route";

const NOW = 1_000_000;

const company = (companyId: string, role: CompanyRole = "driver") => ({
  companyId,
  companyName: companyId,
  role,
});
const lease = (role: CompanyRole, changes: Partial<CompanySessionLease> = {}): CompanySessionLease => ({
  companyId: "north",
  userId: "ana",
  token: "token",
  expiresAt: NOW + 1,
  aal: "aal1",
  role,
  active: true,
  online: true,
  leaseId: "L1",
  ...changes,
});
const chosen = (role: CompanyRole = "driver", changes?: Partial<CompanySessionLease>) => ({
  access: { kind: "ready", company: company("north", role) } as const,
  lease: lease(role, changes),
});
const choice = (...companyIds: string[]) => ({
  access: { kind: "choose_company", companies: companyIds.map((id) => company(id)) } as const,
});
const closed: FieldControllerSnapshot = {
  grant: null,
  downloads: [],
  known: null,
  isBehind: false,
  queue: [],
  draft: null,
  photoRecovery: false,
  checkpointRecovery: false,
  busy: false,
  sending: "",
  photosOnWay: "",
  message: "",
};
/** The driver's work is open, with so much of the grant left. */
const working = (leftMs = GRANT_LIFETIME_MS, changes: Partial<FieldControllerSnapshot> = {}) => {
  const grant = { companyId: "north", userId: "ana", id: "G", leaseId: "G1", unlocked: true } as const;
  return { field: { ...closed, grant: { ...grant, expiresAt: NOW + leftMs }, ...changes } };
};
const by = (kind: FieldMoment["account"]["kind"]) => ({ account: { kind } });
const returned = { returnedUserId: "ana", workOf: "ana" };
const steppingUp = { stepUp: { companyId: "north", target: "money" } } as const;

const atHome = { home: true, isPreview: false };
const elsewhere = { home: false, isPreview: false };
const inPreview = { home: false, isPreview: true };

type Case = [
  what: string,
  moment: Partial<FieldMoment>,
  past: Partial<FieldPast>,
  expected: Partial<FieldRoute>,
  entrance?: typeof atHome,
];
const none = { step: null };

test.for<Case>([
  // Who belongs where.
  ["nobody is signed in", by("signed_out"), {}, { screen: "sign_in", ...none }],
  ["nobody is, not on the home", by("signed_out"), {}, { screen: "account" }, elsewhere],
  ["nobody is, in a preview", by("signed_out"), {}, { screen: "sample_account" }, inPreview],
  ["a driver is at work", { ...chosen(), ...working() }, {}, { screen: "driver", ...none }],
  ["a driver is at work without signal", { ...by("unavailable"), ...working() }, {}, { screen: "driver" }],
  [
    "the office's workspace was opened",
    chosen("owner"),
    { openedLeaseId: "L1" },
    { screen: "office", ...none },
  ],
  ["it was opened for another lease", chosen("owner"), { openedLeaseId: "L0" }, { screen: "account" }],
  [
    "it was opened, and is offline now",
    chosen("office", { online: false }),
    { openedLeaseId: "L1" },
    { screen: "account", ...none },
  ],

  // The company.
  ["there is one company", choice("north"), {}, { step: { do: "select", companyId: "north" } }],
  ["there is one, not on the home", choice("north"), {}, none, elsewhere],
  ["there are two", choice("north", "south"), {}, none],

  // The workspace, once for each lease.
  ["a driver came", chosen(), {}, { step: { do: "open" }, leadsBack: false }],
  ["an owner came", chosen("owner"), { automaticLeaseId: "L0" }, { step: { do: "open" } }],
  ["a driver came, not on the home", chosen(), {}, { ...none, leadsBack: false }, elsewhere],
  ["the download failed", chosen(), { automaticLeaseId: "L1" }, { ...none, leadsBack: true }],
  ["the driver's records are busy", { ...chosen(), field: { ...closed, busy: true } }, {}, none],
  [
    "the user left, and the lease was renewed",
    chosen("office", { leaseId: "L2" }),
    { automaticLeaseId: "L1", hasLeft: true },
    { screen: "account", ...none, leadsBack: true },
  ],

  // The authenticator on the way to the office's money.
  ["it is being asked for", by("challenge"), steppingUp, none],
  ["it was given", chosen("office", { leaseId: "L2" }), steppingUp, { step: { do: "end_step_up" } }],
  [
    "another company was chosen meanwhile",
    chosen("office", { companyId: "south" }),
    steppingUp,
    { step: { do: "forget_step_up" } },
  ],
  ["the user signed out meanwhile", by("signed_out"), steppingUp, { step: { do: "forget_step_up" } }],

  // The phone's own lock.
  [
    "a driver passed it",
    { ...by("checking"), openedUserId: "ana" },
    {},
    { step: { do: "reopen", userId: "ana", companyId: undefined } },
    elsewhere,
  ],
  ["the phone holds nothing", { ...by("unavailable"), openedUserId: "ana" }, { returnedUserId: "ana" }, none],
  [
    "a driver left the work that it had opened",
    { ...by("unavailable"), openedUserId: "ana" },
    returned,
    { ...none, leadsBack: true, hasSavedWork: true },
  ],
  ["it was closed again", by("locked"), returned, { ...none, leadsBack: false, hasSavedWork: false }],
  [
    "the service lists the company of the open work",
    { ...choice("south", "north"), ...working() },
    returned,
    { screen: "driver", step: { do: "select", companyId: "north" } },
    elsewhere,
  ],
  [
    "the service doesn't list it",
    { ...choice("south"), ...working() },
    returned,
    { step: { do: "disable", userId: "ana" } },
  ],
  [
    "the driver works in its office now",
    { ...chosen("office"), ...working() },
    returned,
    { step: { do: "disable", userId: "ana" } },
  ],
  [
    "another company was chosen before the phone had opened the work",
    { access: { kind: "ready", company: company("south") }, ...working() },
    returned,
    { step: { do: "hide" } },
  ],
  [
    "the service lists none",
    { access: { kind: "no_access" }, ...working() },
    returned,
    { step: { do: "disable", userId: "ana" } },
  ],
  [
    "the service refuses the sign-in",
    { ...by("signed_out"), ...working() },
    returned,
    { step: { do: "hide" } },
  ],
  ["a sample driver works without one", { ...by("signed_out"), ...working() }, {}, none, inPreview],

  // The time offline.
  [
    "it has run out, and there is no signal",
    { ...by("unavailable"), openedUserId: "ana" },
    { ...returned, ranOut: "ana" },
    { ...none, needsSignal: true, hasSavedWork: false },
  ],
  [
    "it has run out for another driver of this phone",
    { ...by("unavailable"), openedUserId: "ana" },
    { ...returned, ranOut: "ben" },
    { needsSignal: false, hasSavedWork: true },
  ],
  [
    "the signal is back after it",
    { ...chosen("driver", { leaseId: "L2" }), openedUserId: "ana" },
    { ...returned, ranOut: "ana", automaticLeaseId: "L1" },
    { step: { do: "open" }, needsSignal: true },
  ],
  ["little of it is left", { ...chosen(), ...working(1) }, {}, none],
])("when %s", ([, moment, past, expected, entrance = atHome]) => {
  const shown: FieldMoment = {
    account: { kind: "ready" },
    access: { kind: "signed_out" },
    lease: null,
    field: closed,
    openedUserId: null,
    ...moment,
  };
  const remembered: FieldPast = {
    openedLeaseId: null,
    automaticLeaseId: null,
    stepUp: null,
    hasLeft: false,
    returnedUserId: null,
    workOf: null,
    ranOut: null,
    ...past,
  };
  expect(fieldRoute(shown, remembered, entrance)).toMatchObject(expected);
});
