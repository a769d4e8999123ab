/*
 * Joins the trip list with the forms that plan, cancel and assign, and lets one of them be open at
 * a time. The forms share one reader and one controller, so a save begun in one shows in the flow
 * that decides whether another may begin. The parts must belong to the same scope, which is
 * checked before anything is built on them. Locking the controller is the common way to end the
 * work, whether the workspace is disposed or the catalogue's access ends.
 */
import type { CatalogueBinding } from "../../../catalogue/catalogue-binding";
import { isOpen, type SaveStanding } from "../../../kept-saves/save-workflow";
import { tripScopeKey } from "../../../trips/journal";
import { isOpenTrip } from "../../../trips/rules";
import type { SessionTripBinding } from "../../../trips/session-binding";
import type { Watched } from "../../../ui/use-snapshot";
import { activeDrivers, type DriverDirectory } from "./driver-directory";
import { createTripAssignment } from "./trip-assignment";
import { createTripCancellation } from "./trip-cancellation";
import { createTripDraftEditor } from "./trip-draft-editor";
import { createTripReader, isUsable } from "./trip-reader";

export interface TripWorkspaceOptions {
  trips: SessionTripBinding;
  /** What new trips are planned from. When its access ends, the trips are locked too. */
  catalogue: Pick<CatalogueBinding, "scope" | "list" | "dispose"> & { controller?: Watched<SaveStanding> };
  /** Without a directory no driver can be chosen. */
  directory?: DriverDirectory;
  newId(): string;
}

export type TripWorkspace = ReturnType<typeof createCompanyTripWorkspace>;

/**
 * The office's work on the company's trips: their list, and one form at a time over it. It disposes the bindings that
 * it was given.
 */
export function createCompanyTripWorkspace({ trips, catalogue, directory, newId }: TripWorkspaceOptions) {
  const { scope, controller } = trips;
  let isDisposed = false;

  function dispose() {
    if (isDisposed) return;
    // Set before the parts are disposed, so a call that comes back here meanwhile returns at once.
    isDisposed = true;
    catalogue.dispose();
    // Locks the workflow, which empties the list and every form.
    trips.dispose();
  }
  try {
    requireSameScope(directory, "Driver directory scope mismatch");
    requireSameScope(catalogue, "Trip/catalogue scope mismatch");
  } catch (failure) {
    // The caller gets no workspace to dispose, so the bindings have to be ended here before the
    // error goes on.
    dispose();
    throw failure;
  }
  function requireSameScope(part: Pick<DriverDirectory, "scope"> | undefined, refusal: string) {
    // Scopes are compared by their keys, so two equal objects match. A part that was not given
    // passes.
    if (part && tripScopeKey(part.scope) !== tripScopeKey(scope)) throw new Error(refusal);
  }

  const reader = createTripReader(trips);
  const form = { reader, controller, newId };
  const editor = createTripDraftEditor({ ...form, catalogue });
  const cancellation = createTripCancellation(form);
  const assignment = createTripAssignment({
    ...form,
    readDrivers: async () => (directory ? activeDrivers(directory, scope) : []),
  });
  catalogue.controller?.subscribe(() => {
    if (!isOpen(catalogue.controller!.getSnapshot())) controller.lock();
  });

  const mayBegin = () =>
    isUsable(reader) &&
    !editor.getSnapshot().draft &&
    !cancellation.getSnapshot().trip &&
    !assignment.getSnapshot().trip;
  // Looks only through the page now shown: an unknown id, or a trip that is no longer open, gives
  // undefined and begins nothing.
  const changeable = (tripId: string) =>
    mayBegin()
      ? reader.getSnapshot().records.find((trip) => trip.id === tripId && isOpenTrip(trip))
      : undefined;

  return {
    ...reader,
    // Stands after `...reader` to take the place of its `open`, which knows nothing of the
    // disposal.
    async open() {
      if (!isDisposed) await reader.open();
    },
    dispose,
    editor,
    cancellation,
    assignment,
    assignmentAvailable: directory !== undefined,
    beginDraft() {
      if (mayBegin()) editor.begin();
    },
    beginCancellation(tripId: string) {
      const trip = changeable(tripId);
      if (trip) cancellation.begin(trip);
    },
    async beginAssignment(tripId: string) {
      const trip = directory && changeable(tripId);
      if (trip) await assignment.begin(trip);
    },
  };
}
