import { parsedJson } from "../../basics/json";
import { isRecord } from "../../basics/records";
import type { LabReportRow } from "../../storage/create-lab-database";
import { assignmentOf } from "./assignments";

/** A delivery report as it was entered. */
export interface LabReportEntry {
  /** The sample assignment that it answers. */
  readonly tripId: string;
  /** Cubic metres. */
  readonly quantity: string;
  readonly receiver: string;
  /** Empty until a photo was taken. */
  readonly photoUri: string;
}

/** Undefined when the entry can be saved, else what the user has to mend first. */
export function validateReport({ tripId, quantity, receiver, photoUri }: LabReportEntry): string | undefined {
  if (!assignmentOf(tripId)) return "Choose a sample assignment first.";
  if (!isLoad(quantity)) return "Enter a quantity above 0, up to 999.999 m³ (at most 3 decimal places).";
  if (!isName(receiver.trim())) return "Enter the sample receiver’s name (1–80 characters).";
  if (!photoUri.startsWith("file://")) return "Take a sample delivery photo before saving.";
  return undefined;
}

const isLoad = (quantity: string) => /^\d{1,3}(\.\d{1,3})?$/.test(quantity) && Number(quantity) > 0;
const isName = (text: string) => text.trim() !== "" && text.length <= 80;

/** How a report is kept. */
export interface ReportCapturePorts {
  /** Stores a copy of the photo under this id, and gives the copy's address. */
  persistPhoto(source: string, photoId: string): Promise<string>;
  /** Lower-case hexadecimal SHA-256. */
  hash(text: string): Promise<string>;
  insert(row: LabReportRow): Promise<void>;
}

/** Keeps the photo first and its row after it, so that no row ever names a photo that isn't there. */
export async function captureReport(
  entry: LabReportEntry,
  requestId: string,
  capturedAt: string,
  { persistPhoto, hash, insert }: ReportCapturePorts,
): Promise<LabReportRow> {
  const refusal = validateReport(entry);
  if (refusal !== undefined) throw new Error(refusal);
  const photoUri = await persistPhoto(entry.photoUri, requestId);
  const payload = JSON.stringify({
    protocolVersion: 1,
    requestId,
    tripId: entry.tripId,
    quantity: entry.quantity,
    unit: "m3",
    receiver: entry.receiver.trim(),
    photoId: requestId,
    capturedAt,
  });
  const row: LabReportRow = {
    id: requestId,
    trip_id: entry.tripId,
    payload,
    payload_hash: await hash(payload),
    photo_uri: photoUri,
    created_at: capturedAt,
    status: "local_only",
  };
  await insert(row);
  return row;
}

/** What a stored report says; undefined when it doesn't agree with its own row. */
export function savedReportDetails(row: LabReportRow): { quantity: string; receiver: string } | undefined {
  const payload = parsedJson(row.payload);
  if (!isRecord(payload)) return undefined;
  const { protocolVersion, tripId, requestId, photoId, capturedAt, unit, quantity, receiver } = payload;
  const isOfRow =
    tripId === row.trip_id &&
    requestId === row.id &&
    photoId === row.id &&
    capturedAt === row.created_at &&
    row.status === "local_only";
  if (protocolVersion !== 1 || unit !== "m3" || !isOfRow) return undefined;
  if (typeof quantity !== "string" || !isLoad(quantity)) return undefined;
  if (typeof receiver !== "string" || !isName(receiver)) return undefined;
  return { quantity: `${quantity} m³`, receiver };
}
