import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldGrant } from "../../../field-protocol/queue";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";

/** What each tab of the driver's workspace is given. */
export interface DriverTabProps {
  runtime: FieldRuntime;
  grant: FieldGrant;
  /** What the phone holds of the driver's work. */
  work: FieldControllerSnapshot;
  isOnline: boolean;
  /** Whether the phone holds a report of this trip's delivery. */
  isReported(download: FieldDownload): boolean;
  /** Leads to the driver's money records, where they are offered. */
  openHistory: (() => void) | undefined;
}
