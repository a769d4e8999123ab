import type { LabDatabase } from "../../storage/create-lab-database";
import { sqlTripJournal, type TripJournalStore } from "../../trips/journal";
import { createTripWorkflow, type TripWorkflow } from "../../trips/workflow";
import { sampleTripScope } from "./dispatch-samples";
import { createSampleDispatch, type SampleDispatch } from "./sample-dispatch";

export interface LabTrips {
  store: SampleDispatch;
  /** Keeps the one save that is under way, whichever screen began it. */
  journal: TripJournalStore;
  newId(): string;
}

/** The lab's trips for one screen. All screens share them, but each has its own switch that loses a reply. */
export function createLabTrips(lab: LabDatabase, newId: () => string): LabTrips {
  const connection = async () => (await lab.database()).db;
  return {
    store: createSampleDispatch(connection, lab.withEncryptedTransaction, newId),
    journal: sqlTripJournal(connection, sampleTripScope),
    newId,
  };
}

/** What the lab's dispatch screen works through, and all who only read its trips. */
export interface DispatchRuntime
  extends Pick<SampleDispatch, "list" | "loseNextResponse">, Pick<LabTrips, "journal" | "newId"> {
  controller: TripWorkflow;
}

export function createDispatchRuntime({ store, journal, newId }: LabTrips): DispatchRuntime {
  const { list, loseNextResponse } = store;
  return {
    controller: createTripWorkflow(sampleTripScope, journal, store),
    journal,
    newId,
    list,
    loseNextResponse,
  };
}
