import { json, type Digest } from "./checks";
import { ensure } from "./field-error";

/** A stored record: its canonical text with its SHA-256, so that damage is found before anybody relies on it. */
export interface SealedRow {
  payload: string;
  sha256: string;
}

export async function seal(record: unknown, digest: Digest): Promise<SealedRow> {
  const payload = json(record);
  return { payload, sha256: await digest(payload) };
}

export async function unseal({ payload, sha256 }: SealedRow, digest: Digest): Promise<unknown> {
  ensure((await digest(payload)) === sha256, "unavailable");
  return JSON.parse(payload);
}
