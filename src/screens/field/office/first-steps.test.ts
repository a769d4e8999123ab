import { expect, test } from "vitest";
import type { SetupKind } from "../../../field-protocol/dispatch/setup-records";
import type { GuideFlags } from "../../../ui/guide/guide-flags";
import type { TeamListing } from "../../company/team/team-port";
import { firstSteps } from "./first-steps";

const ALL: SetupKind[] = ["customer", "site", "truck", "material"];
const setup = { id: "", version: 1, expiresAt: "", state: "pending" } as const;
const member = { userId: "", status: "active", label: "" } as const;

test.for<
  [
    found: { kinds?: SetupKind[]; drivers?: number; trips?: unknown[] },
    team: Partial<TeamListing> | undefined,
    flags: GuideFlags,
    done: string,
  ]
>([
  [{}, undefined, {}, "- - - -"],
  [{ kinds: ["truck", "site", "customer"] }, undefined, {}, "- - - -"],
  [{ kinds: ALL, drivers: 1, trips: [1] }, undefined, {}, "setup drivers - trip"],
  [{}, undefined, { office: true }, "- - office -"],
  [{}, { setups: [{ ...setup, phone: "+639171234567" }] }, {}, "- drivers - -"],
  [{}, { setups: [{ ...setup, phone: "+639171234567", state: "expired" }] }, {}, "- - - -"],
  [{}, { setups: [{ ...setup, email: "ana@hauling.example" }] }, {}, "- - office -"],
  [
    {},
    {
      members: [
        { ...member, role: "office" },
        { ...member, role: "driver" },
      ],
    },
    {},
    "- drivers office -",
  ],
])("%j with the team %j and %j: %s", ([found, team, flags, done]) => {
  const progress = { kind: "ready" as const, kinds: [], drivers: 0, trips: [], ...found };
  const steps = firstSteps(progress, team && { members: [], setups: [], ...team }, flags);
  const names = ["setup", "drivers", "office", "trip"];
  expect(steps.map(({ isDone }, place) => (isDone ? names[place] : "-")).join(" ")).toBe(done);
});
