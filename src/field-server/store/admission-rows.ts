/*
 * Stores and reads the links between reports and the book. A link is kept as a sealed payload
 * beside its two ids, which serve for lookup. Both ways of reading go through one select and then
 * one check, which opens the seal and compares the payload with the company and the ids of its
 * row.
 */
import { deepFreeze, isRecord } from "../../basics/records";
import type { AdmissionLink } from "../../field-protocol/admission";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { seal, type SealedRow } from "../../field-protocol/sealed-row";
import type { MoneyEvent } from "../../money-book/model/events";
import type { SqlValue } from "../../platform/ports";
import type { FieldSql } from "../ports";
import { unsealed } from "./stored-rows";

interface AdmissionRow extends SealedRow {
  source_id: string;
  book_id: string;
}

/** The links between drivers' reports and the book, in the order in which the office opened the reports. */
export async function readAdmissions(
  tx: FieldSql,
  companyId: string,
  most: number,
  digest: Digest,
): Promise<readonly AdmissionLink[]> {
  // One row more than allowed is asked for, so that too many can be told from just enough: with a
  // limit of 100, a 101st row makes the read fail instead of leaving links out unnoticed.
  const rows = await selectAdmissions(tx, companyId, "ORDER BY rowid LIMIT ?", most + 1);
  ensure(rows.length <= most, "unavailable");
  const links: AdmissionLink[] = [];
  for (const row of rows) links.push(await admissionIn(row, companyId, digest));
  return Object.freeze(links);
}

export async function findAdmission(
  tx: FieldSql,
  companyId: string,
  by: "source" | "book",
  id: string,
  digest: Digest,
): Promise<AdmissionLink | null> {
  // The type of "by" allows just two values, and each gives the name of an id column.
  const [row] = await selectAdmissions(tx, companyId, `AND ${by}_id=?`, id);
  return row ? admissionIn(row, companyId, digest) : null;
}

export async function insertAdmission(tx: FieldSql, link: AdmissionLink, digest: Digest): Promise<void> {
  const { payload, sha256 } = await seal(link, digest);
  await tx.execute(
    "INSERT INTO field_financial_admissions(company_id,source_id,book_id,payload,sha256) VALUES (?,?,?,?,?)",
    [link.companyId, link.sourceId, link.bookId, payload, sha256],
  );
}

/**
 * The extra text continues the WHERE clause after the company, so its parameters follow the
 * company id.
 */
export async function selectAdmissions(
  tx: FieldSql,
  companyId: string,
  which = "",
  ...parameters: readonly SqlValue[]
): Promise<readonly AdmissionRow[]> {
  return tx.queryAll<AdmissionRow>(
    `SELECT source_id,book_id,payload,sha256 FROM field_financial_admissions WHERE company_id=? ${which}`,
    [companyId, ...parameters],
  );
}

export async function admissionIn(
  row: AdmissionRow,
  companyId: string,
  digest: Digest,
): Promise<AdmissionLink> {
  const link = await unsealed(row, digest);
  // A payload with a good digest is still refused when it sits in the row of another company,
  // source or book entry.
  ensure(
    isRecord(link) &&
      link["companyId"] === companyId &&
      link["sourceId"] === row.source_id &&
      link["bookId"] === row.book_id,
    "unavailable",
  );
  return deepFreeze(link) as unknown as AdmissionLink;
}

/** Whether this is the event that took the report into the book. */
export function isAdmissionOf(link: AdmissionLink, event: MoneyEvent | undefined): boolean {
  // A missing event already fails this first comparison, so the lines below can read the event
  // directly.
  return (
    event?.actor.userId === link.authorId &&
    event.at === link.admittedAt &&
    event.command.requestId === link.bookId &&
    event.command.kind === (link.kind === "expense" ? "submit" : "submit-collection")
  );
}
