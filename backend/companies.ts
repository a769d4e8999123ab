import { randomUUID } from "node:crypto";
import type { CatalogueRecord, CatalogueStoredResult } from "../src/catalogue/catalogue-records";
import type { CompanyRole } from "../src/team/team-records";
import type { Trip } from "../src/trips/trip";
import type { TripReceipt } from "../src/trips/wire";
import { newCode, typedCodeDigest } from "./secrets";

const SETUP_MS = 72 * 3_600_000;

export interface Member {
  role: CompanyRole;
  status: "active" | "suspended";
  name?: string;
}

export interface Invitation {
  id: string;
  contact: string;
  state: "pending" | "revoked" | "accepted";
  expiresAt: number;
  secretDigest: string;
}

/** A one-time code with which a new member makes the account. */
export interface Setup {
  id: string;
  /** The phone number of a driver, the e-mail address of an office member. */
  contact: string;
  name?: string;
  state: "pending" | "locked" | "consumed" | "revoked" | "replaced";
  version: number;
  expiresAt: number;
  codeDigest: string;
}

export interface Company {
  id: string;
  name: string;
  version: number;
  members: Map<string, Member>;
  invitations: Invitation[];
  /** The newest first. */
  setups: Setup[];
  catalogue: Map<string, CatalogueRecord>;
  catalogueResults: Map<string, CatalogueStoredResult>;
  trips: Map<string, Trip>;
  tripReceipts: Map<string, TripReceipt>;
}

export function createCompany(name: string, id: string = randomUUID()): Company {
  return {
    id,
    name,
    version: 1,
    members: new Map(),
    invitations: [],
    setups: [],
    catalogue: new Map(),
    catalogueResults: new Map(),
    trips: new Map(),
    tripReceipts: new Map(),
  };
}

export function isPending({ state, expiresAt }: Setup | Invitation, now: number): boolean {
  return state === "pending" && expiresAt > now;
}

/** The state that the owner is shown. "expired" is never stored: it follows from the time. */
export function shownState<Entry extends Setup | Invitation>(
  entry: Entry,
  now: number,
): Entry["state"] | "expired" {
  return entry.state === "pending" && !isPending(entry, now) ? "expired" : entry.state;
}

/** Puts a new setup first, and gives the only copy of its code. */
export function openSetup(company: Company, contact: string, name: string | undefined, now: number) {
  const code = newCode(3, 4);
  const setup: Setup = {
    id: randomUUID(),
    contact,
    ...(name !== undefined && { name }),
    state: "pending",
    version: 1,
    expiresAt: now + SETUP_MS,
    codeDigest: typedCodeDigest(code),
  };
  company.setups.unshift(setup);
  return { setup, code };
}
