import type { SetupKind } from "../../../field-protocol/dispatch/setup-records";
import type { GuideFlags } from "../../../ui/guide/guide-flags";
import type { TeamListing } from "../../company/team/team-port";
import type { CompanyToday } from "../dispatch/company-today";

/** The company's records that show which steps its owner has done. */
export type CompanyProgress = Pick<CompanyToday, "kind" | "kinds" | "drivers"> & {
  trips: readonly unknown[];
};

/** Where the owner does a step. */
export type StepPlace = "setup" | "team" | "trip";

export interface FirstStep {
  title: string;
  detail: string;
  action: string;
  place: StepPlace;
  isDone: boolean;
  /** The company can go without it. */
  isOptional: boolean;
}

const NEEDED: readonly SetupKind[] = ["customer", "site", "truck", "material"];

/** What a new company needs before its first delivery. The team is undefined while nobody could read it. */
export function firstSteps(
  progress: CompanyProgress,
  team: TeamListing | undefined,
  flags: GuideFlags,
): readonly FirstStep[] {
  const missing = NEEDED.filter((kind) => !progress.kinds.includes(kind));
  const hasMember = (role: "driver" | "office") => team?.members.some((member) => member.role === role);
  // A person who was handed a setup code counts as added.
  const isAwaited = (contact: "phone" | "email") =>
    team?.setups.some((setup) => setup.state === "pending" && setup[contact] !== undefined);

  return [
    {
      title: "Add customers, sites, trucks and materials",
      detail: `Every trip needs one of each. Still needed: ${missing.join(", ")}.`,
      action: "Add company setup",
      place: "setup",
      isDone: missing.length === 0,
      isOptional: false,
    },
    {
      title: "Add your Drivers",
      detail: "Each Driver gets a one-time setup code for their phone.",
      action: "Add a Driver",
      place: "team",
      isDone: progress.drivers > 0 || hasMember("driver") === true || isAwaited("phone") === true,
      isOptional: false,
    },
    {
      title: "Add Office staff",
      detail: "Optional. For a dispatcher or clerk; skip it if you do this yourself.",
      action: "Add an Office member",
      place: "team",
      isDone: flags.office === true || hasMember("office") === true || isAwaited("email") === true,
      isOptional: true,
    },
    {
      title: "Plan your first trip",
      detail: "Pick the customer, site, truck and load, then assign a Driver.",
      action: "Plan a trip",
      place: "trip",
      isDone: progress.trips.length > 0,
      isOptional: false,
    },
  ];
}
