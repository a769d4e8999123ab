import type { Digest } from "../../field-protocol/checks";
import { financialJson } from "../../money-book/canonical-json";
import { requireFinancial } from "../../money-book/financial-error";
import {
  parseFinancialRead,
  parseFinancialReadPage,
  type FinancialReadPage,
  type FinancialReadRequest,
} from "../../money-book/messages/financial-read";
import { financialProjection, pageFinancialRows } from "../../money-book/projections/financial-read";
import type { FinancialReader } from "../../requests/financial-read-controller";
import {
  createLocalReader,
  type LocalReaderPorts,
  type LocalReading,
} from "../local-operations/local-readers";

/** Reads a company's money page by page. */
export function createCompanyReader(ports: LocalReaderPorts, digest: Digest): FinancialReader {
  const reader = createLocalReader(ports)((reading, request: FinancialReadRequest) =>
    readPage(reading, request, digest),
  );
  return { read: async (request, ...member) => reader.read(parseFinancialRead(request), ...member) };
}

/**
 * All pages of a listing must come from the same records: the first page's fingerprint comes back with each question,
 * and a page of other records is a "conflict".
 */
async function readPage(
  { lease, book, company }: LocalReading,
  request: FinancialReadRequest,
  digest: Digest,
): Promise<FinancialReadPage> {
  // No trip can be charged in this workspace.
  const lookup = { ...company.sources, chargeTrip: async () => null };
  const projection = await financialProjection(lookup, book, lease, request);
  const { userId, role } = lease;
  const { revision } = book;
  const listing = { ...request, snapshot: null, page: 0 };
  const snapshot = await digest(
    financialJson({ request: listing, user: userId, role, revision, projection }),
  );
  requireFinancial(request.snapshot === null || request.snapshot === snapshot, "conflict");
  const { summary, rows } = projection;
  const page = { ...request, userId, revision, snapshot, summary, ...pageFinancialRows(rows, request) };
  return parseFinancialReadPage(page, request, userId, role);
}
