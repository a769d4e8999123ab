/*
 * Plays a driver's part on a field controller, going by what its snapshot shows. One function
 * picks a step and hands it back unrun, so the caller decides when it happens; another completes
 * an open report with fixed entries. Photos and saving go through functions that the caller
 * supplies.
 */
import { expect } from "vitest";
import type { FieldClaim } from "../../src/field-protocol/claim";
import type { FieldQueueRecord } from "../../src/field-protocol/queue";
import type { AcquirePhoto } from "../../src/field/controller/capture-steps";
import type { FieldController } from "../../src/field/controller/field-controller";
import type { FieldDraft } from "../../src/field/draft";
import type { Random } from "../random";

export const claimIn = ({ wire }: FieldQueueRecord) => JSON.parse(wire.bytes) as FieldClaim;

export interface DriverHands {
  takePhoto: AcquirePhoto;
  save(draft: FieldDraft): Promise<boolean>;
}

/** A random next step of a driver, out of those that the screens offer now. */
export function nextDriverStep(
  random: Random,
  field: FieldController,
  { takePhoto, save }: DriverHands,
): () => unknown {
  const { grant, downloads, queue, draft, photoRecovery, checkpointRecovery } = field.getSnapshot();
  if (!grant || checkpointRecovery) return field.refresh;
  if (!draft) {
    // There may be no trips left: the office can take them all back.
    if (downloads.length === 0) return field.download;
    const download = random.pick(downloads);
    // A queued delivery counts whatever its transfer state is, so an uploaded one also rules out a
    // second.
    const isReported = queue.some(
      (record) => record.download.tripId === download.tripId && claimIn(record).kind === "delivery",
    );
    // For a reported trip the list is expense, collection, expense: the repeated entry takes the
    // place of the delivery.
    const kind = random.pick(["expense", "collection", isReported ? "expense" : "delivery"] as const);
    const begin = () => field.begin(download, kind, grant);
    // Repeated entries are weights: with an even pick, three of six begin a report, two sync and
    // one refreshes.
    return random.pick([begin, begin, begin, field.sync, field.sync, field.refresh]);
  }
  if (photoRecovery) return () => field.resumePhoto(draft);
  const amount = String(1 + random.below(900));
  return random.pick<() => unknown>([
    () => field.edit(draft, { amount, description: "Paid at the gate", reference: "CR 7" }),
    () => field.photo(draft, takePhoto),
    () => field.photo(draft, takePhoto),
    () => save(draft),
    () => save(draft),
    () => (random.chance(0.2) ? field.discard(draft) : field.lock()),
  ]);
}

/** Ends the report that the driver was entering, if there is one. */
export async function finishReport(field: FieldController, { save }: Pick<DriverHands, "save">) {
  if (field.getSnapshot().photoRecovery) {
    expect(await field.resumePhoto(field.getSnapshot().draft!)).toBe(true);
  }
  // Read only after the photo is resumed, since that may have changed the draft.
  const { draft } = field.getSnapshot();
  if (!draft) return;
  expect(field.edit(draft, { amount: "250", description: "Paid at the gate", reference: "CR 7" })).toBe(true);
  // The snapshot is read again because `draft` still holds the entries from before the edit.
  expect(await save(field.getSnapshot().draft!)).toBe(true);
}

export const unsentReports = (field: FieldController) =>
  field.getSnapshot().queue.filter(({ transfer }) => transfer !== "uploaded");
