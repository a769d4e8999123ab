/*
 * Fetches the user's companies from the app API as raw rows. Each listing runs inside
 * `askSignedIn`, which supplies the token for the request, and `readRows` turns the reply into
 * rows or a refusal. Whatever fails on the way leaves as an `AccessError`, its reason narrowed by
 * `refusalReason`.
 */
import { AccessError } from "../app-api/access-error";
import { apiUrl, requireApiBase } from "../app-api/api-address";
import { asksForAuthenticator, bearer, sendRequest, type Fetcher } from "../app-api/http-request";
import { askSignedIn, type TokenSource } from "../app-api/signed-in";
import { isRecord } from "../basics/records";
import {
  MOST_COMPANIES,
  parseCompanies,
  refusalReason,
  type AccessGateway,
  type CompanyMembershipRow,
} from "./access";

const TIMEOUT_MS = 10_000;

export interface AccessGatewayOptions extends TokenSource {
  origin: string;
  fetcher: Fetcher;
}

/** The user's companies, as the app API lists them. */
export function createHttpAccessGateway({ origin, fetcher, ...source }: AccessGatewayOptions): AccessGateway {
  const address = apiUrl(requireApiBase(origin), "/v1/companies");

  return {
    async listCompanies() {
      try {
        return await askSignedIn(source, (token) => {
          const headers = { Authorization: bearer(token) };
          return sendRequest(fetcher, address, { headers, timeoutMs: TIMEOUT_MS }, readRows);
        });
      } catch (failure) {
        throw new AccessError(refusalReason(failure));
      }
    },
  };
}

async function readRows(reply: Response): Promise<CompanyMembershipRow[]> {
  if (reply.status === 401) throw new AccessError("signed_out");
  // A 403 means a missing second factor only if the reply itself asks for one. Any other 403 falls
  // through to "unavailable" below.
  if (reply.status === 403 && (await asksForAuthenticator(reply))) throw new AccessError("mfa_required");
  if (!reply.ok) throw new AccessError("unavailable");

  const body: unknown = await reply.json();
  const listed = isRecord(body) ? body["companies"] : undefined;
  if (!Array.isArray(listed) || listed.length > MOST_COMPANIES) throw new AccessError("unavailable");
  const rows = listed.map((company: unknown) => {
    if (!isRecord(company)) throw new AccessError("unavailable");
    return { company_id: company["companyId"], company_name: company["companyName"], role: company["role"] };
  });
  // Called for its refusal alone: its result, with the ids in lower case, is dropped. The rows go
  // out as received, and the access controller parses them again.
  parseCompanies(rows);
  return rows;
}
