/*
 * Checks the lab's practice catalogue: the rules for its records, the repeating of a request, and
 * a reply that gets lost. The first two tests call the store directly, while the last goes through
 * the controller of a runtime, as a screen would. Each test opens its own lab, and a request
 * describes a new active customer unless the test changes it.
 */
import { expect, test } from "vitest";
import { createLab } from "../../../test-support/workspaces/lab-trips";
import type { CatalogueDefinition, CatalogueSaveRequest } from "../../catalogue/catalogue-records";
import { createCatalogueRuntime, createSampleCatalogue, MOST_SAMPLE_RECORDS } from "./sample-catalogue";

function openCatalogue() {
  const { lab, newId } = createLab();
  const catalogue = createSampleCatalogue(lab, newId);
  const request = (
    definition: Partial<CatalogueDefinition> = {},
    recordId: string | null = null,
    expectedVersion = 0,
  ): CatalogueSaveRequest => ({
    requestId: newId(),
    recordId,
    expectedVersion,
    definition: { kind: "customer", label: "North", status: "active", ...definition },
  });
  const save = (...of: Parameters<typeof request>) => catalogue.save(request(...of));
  // Each start builds a new runtime on the same lab, so stored rows carry over while the switch
  // for losing a reply begins unset.
  return { catalogue, request, save, newId, start: () => createCatalogueRuntime(lab, newId) };
}

test("sample records keep the catalogue's rules", async () => {
  const { catalogue, save } = openCatalogue();
  const { recordId: customer } = await save();
  const site = { kind: "site", parentId: customer } as const;
  const { recordId: siteId } = await save(site);
  // Version 1 is current here, so the conflict comes from the site that is still active: the same
  // save passes once the site is archived.
  await expect(save({ status: "archived" }, customer, 1)).rejects.toThrow("conflict");
  await save({ ...site, status: "archived" }, siteId, 1);
  await save({ status: "archived" }, customer, 1);
  await expect(save(site)).rejects.toThrow("invalid_request");
  const { recordId: truck } = await save({ kind: "truck", ownership: "owned" });
  await save({ kind: "truck", ownership: "hired" }, truck, 1);
  // The change to hired made this version 2, so a save that still expects 1 is refused.
  await expect(save({ kind: "truck", ownership: "owned" }, truck, 1)).rejects.toThrow("conflict");

  // Three records exist by now, so 47 more saves fill the catalogue to 50.
  for (let count = (await catalogue.list()).length; count < MOST_SAMPLE_RECORDS; count += 1) await save();
  await expect(save()).rejects.toThrow("invalid_request");
  // A full catalogue refuses new records only. The customer is at version 2 since it was archived.
  await save({ label: "Renamed", status: "archived" }, customer, 2);
  expect(await catalogue.list()).toHaveLength(MOST_SAMPLE_RECORDS);
});

test("a request id stands for one sample save alone", async () => {
  const { catalogue, request } = openCatalogue();
  const first = request();
  expect(await catalogue.save(first)).toEqual(await catalogue.save(first));
  const other = { ...request({ label: "South" }), requestId: first.requestId };
  await expect(catalogue.save(other)).rejects.toThrow("conflict");
  expect(await catalogue.list()).toMatchObject([{ label: "North", version: 1 }]);
});

test("a reply is lost only once a save was stored, and the next run of the app finds that save", async () => {
  const { request, newId, start } = openCatalogue();
  const { controller, list, loseNextResponse } = start();
  await controller.restore();
  loseNextResponse();
  // No record has this parent id, so the save is refused before anything is stored, and the lost
  // reply stays due for the next save.
  await controller.save(request({ kind: "site", parentId: newId() }));
  expect(controller.getSnapshot()).toMatchObject({ kind: "ready", entry: { phase: "draft" } });
  await controller.save(request());
  expect(controller.getSnapshot().kind).toBe("pending");

  const next = start().controller;
  await next.restore();
  expect(next.getSnapshot().kind).toBe("pending");
  await next.reconcile();
  expect(next.getSnapshot()).toMatchObject({ kind: "confirmed", entry: { result: { version: 1 } } });
  // One record shows that reconciling found the stored save and didn't add a second.
  expect(await list()).toHaveLength(1);
});
