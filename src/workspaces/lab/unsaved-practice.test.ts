/*
 * Checks that a practice save which fails while being stored stays pending and can be finished
 * later, for trips and for the catalogue alike. Both run through the same steps on one lab, whose
 * transactions fail for as long as the disk is said to be full.
 */
import { expect, test } from "vitest";
import { createLab, plan } from "../../../test-support/lab-trips";
import { createDispatchRuntime, createLabTrips } from "./lab-trips";
import { createCatalogueRuntime } from "./sample-catalogue";

/** A lab on a phone whose disk is full whenever a practice save is about to be stored. */
function crowdedPhone() {
  const { lab, newId } = createLab();
  // An object, so that the test can change it after the lab was built; each transaction reads it
  // anew.
  const disk = { isFull: true };
  const crowded: typeof lab = {
    ...lab,
    withEncryptedTransaction: (work) =>
      lab.withEncryptedTransaction(async (own) => {
        // The work runs in full before the failure, and the error is thrown inside the real
        // transaction, so what was written is rolled back.
        const result = await work(own);
        if (disk.isFull) throw new Error("database or disk is full");
        return result;
      }),
  };
  return { disk, lab: crowded, newId };
}

test("a practice save that the disk had no room for is made up for, and the next one follows", async () => {
  const { disk, lab, newId } = crowdedPhone();
  const record = { requestId: newId(), recordId: null, expectedVersion: 0 };
  const trips = createDispatchRuntime(createLabTrips(lab, newId));
  const catalogue = createCatalogueRuntime(lab, newId);
  const customer = { ...record, definition: { kind: "customer", label: "North", status: "active" } } as const;

  for (const [{ controller, list }, save, next] of [
    [trips, () => trips.controller.save(plan(1)), () => trips.controller.next()],
    [catalogue, () => catalogue.controller.save(customer), () => catalogue.controller.newForm()],
  ] as const) {
    disk.isFull = true;
    await controller.restore();
    await save();
    // Reconciling fails as well while the disk is full, and must leave the save pending with
    // nothing listed.
    await controller.reconcile();
    expect([controller.getSnapshot().kind, await list()]).toEqual(["pending", []]);

    disk.isFull = false;
    await controller.reconcile();
    expect([controller.getSnapshot().kind, await list()]).toMatchObject(["confirmed", { length: 1 }]);
    await next();
    expect(controller.getSnapshot().kind).toBe("ready");
  }
});
