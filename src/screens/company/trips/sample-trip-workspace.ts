/*
 * Builds the same trip workspace as the company screen, but over the lab's store, sample catalogue
 * and sample drivers. The store takes the place of the server for the workflow, and the result
 * adds a limit on new trips and the switch that loses a reply.
 */
import type { CatalogueRecord } from "../../../catalogue/catalogue-records";
import { createTripWorkflow } from "../../../trips/workflow";
import { dispatchSamples, sampleTripScope } from "../../../workspaces/lab/dispatch-samples";
import type { LabTrips } from "../../../workspaces/lab/lab-trips";
import { MOST_SAMPLE_TRIPS } from "../../../workspaces/lab/sample-dispatch";
import type { DriverDirectory } from "./driver-directory";
import { createCompanyTripWorkspace, type TripWorkspaceOptions } from "./trip-workspace";

export type SampleTripWorkspace = ReturnType<typeof createSampleTripWorkspace>;

/** The office's work on trips over the samples of the lab: nothing leaves the phone. */
export function createSampleTripWorkspace({ store, journal, newId }: LabTrips) {
  const controller = createTripWorkflow(sampleTripScope, journal, store);
  const workspace = createCompanyTripWorkspace({
    trips: {
      scope: sampleTripScope,
      controller,
      // The whole store is one page, so the record count in the snapshot is the count of all
      // sample trips.
      list: async () => ({ records: await store.list(), nextAfterId: null }),
      dispose: controller.lock,
    },
    catalogue: sampleCatalogue,
    directory: sampleDrivers,
    newId,
  });

  function canCreate(): boolean {
    const { status, records } = workspace.getSnapshot();
    // Before the list is loaded, an empty one would look like free room, so the answer is no until
    // then.
    return status === "loaded" && records.length < MOST_SAMPLE_TRIPS;
  }
  const { loseNextResponse, isReplyLossArmed } = store;
  return {
    ...workspace,
    canCreate,
    // Must follow the spread to replace the workspace's own beginDraft, which it still calls when
    // there is room.
    beginDraft() {
      if (canCreate()) workspace.beginDraft();
    },
    loseNextResponse,
    isReplyLossArmed,
  };
}

const { customers, sites, trucks, materials, drivers } = dispatchSamples;

const recordOf = (
  kind: CatalogueRecord["kind"],
  { id, label }: { id: string; label: string },
  own: Partial<CatalogueRecord> = {},
): CatalogueRecord => ({
  id,
  kind,
  label,
  status: "active",
  unit: null,
  parentId: null,
  ownership: null,
  version: 1,
  ...own,
});

/**
 * Sites carry their customer's id as parentId, and only materials have a unit.
 */
const RECORDS = [
  ...customers.map((customer) => recordOf("customer", customer)),
  ...sites.map((site) => recordOf("site", site, { parentId: site.customerId })),
  ...trucks.map((truck) => recordOf("truck", truck, { ownership: "owned" })),
  ...materials.map((material) => recordOf("material", material, { unit: material.unit })),
];

/** Fewer records than one page holds. */
const sampleCatalogue: TripWorkspaceOptions["catalogue"] = {
  scope: sampleTripScope,
  list: async ({ kind }) => ({
    records: RECORDS.filter((record) => record.kind === kind),
    nextAfterId: null,
  }),
  // The samples are constants in memory, so there is nothing to release.
  dispose() {},
};

const sampleDrivers: DriverDirectory = {
  scope: sampleTripScope,
  // Renames userId to id, the field that the directory check requires.
  list: async () => drivers.map(({ userId: id, ...driver }) => ({ id, ...driver })),
};
