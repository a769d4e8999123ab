import { AccessError } from "./access-error";
import { apiUrl, requireApiBase } from "./api-address";
import { parseUuid } from "./api-checks";
import { asksForAuthenticator, bearer, sendRequest, type Fetcher } from "./http-request";
import { askSignedIn, type TokenSource } from "./signed-in";
import { requireTeam, TeamError, type TeamReason } from "./team-error";

const TIMEOUT_MS = 10_000;

/** When `getToken` fails with an `AccessError` or a `TeamError`, the caller gets that same error. */
export interface ApiClientOptions extends TokenSource {
  origin: string;
  fetcher: Fetcher;
}

/**
 * Which statuses, besides 401 and 403, say for certain that nothing was done, and what the caller learns
 * then. "none": no status says so, not even these two. Only the stored result tells how such a write ended.
 */
export type Refusals = Readonly<Record<number, TeamReason>> | "none";
export const WRITE_REFUSALS: Refusals = { 400: "invalid_request", 409: "conflict", 413: "invalid_request" };

export interface ApiCall<Result> {
  path: string;
  /** The JSON text to post. A call without one is a GET. */
  body?: string;
  refusals?: Refusals;
  /** Reads the reply's JSON. A `TeamError` "forbidden" that it throws reaches the caller as the server's refusal. */
  parse(reply: unknown): Result;
  /** Makes the error for a question whose end nobody knows: by default a `TeamError` "unavailable". */
  unproven?(): Error;
}

export interface ApiClient {
  /** Gets the user's token before it sends anything: if that fails, nothing was sent. */
  ask<Result>(call: ApiCall<Result>): Promise<Result>;
}

/** How every client of the app API asks: the same headers, and the same meaning of each answer. */
export function createApiClient({ origin, getToken, distrust, fetcher }: ApiClientOptions): ApiClient {
  const base = requireApiBase(origin);
  const source: TokenSource = {
    distrust,
    async getToken() {
      try {
        return await getToken();
      } catch (failure) {
        throw isRefusal(failure) ? failure : new TeamError("unavailable");
      }
    },
  };

  return {
    async ask({ path, body, refusals = {}, parse, unproven = () => new TeamError("unavailable") }) {
      const address = apiUrl(base, path);
      return askSignedIn(source, async (token) => {
        const headers = { Authorization: bearer(token), "Content-Type": "application/json" };
        const request = {
          headers,
          timeoutMs: TIMEOUT_MS,
          ...(body !== undefined && { method: "POST" as const, body }),
        };
        // Kept outside, since the status alone decides: a refusal counts even if the rest of the reply is lost.
        let refusal: AccessError | TeamError | undefined;
        try {
          return await sendRequest(fetcher, address, request, async (reply) => {
            refusal = refusalOf(reply.status, refusals);
            if (refusal && reply.status === 403 && (await asksForAuthenticator(reply)))
              refusal = new AccessError("mfa_required");
            requireTeam(reply.ok, "unavailable");
            return parse(await reply.json());
          });
        } catch (failure) {
          throw refusal ?? (isForbidden(failure) ? failure : unproven());
        }
      });
    },
  };
}

/**
 * A request as the text to send, and as the record that the server will read from it. The checks look at that
 * record, so that they see exactly what is sent.
 */
export function wireForm(request: unknown): { body: string; request: unknown } {
  try {
    const body = JSON.stringify(request);
    return { body, request: JSON.parse(body) };
  } catch {
    throw new TeamError("invalid_request");
  }
}

/** The path under which the app API keeps a company. */
export function companyPath(companyId: unknown): string {
  return `/v1/companies/${parseUuid(companyId)}`;
}

function refusalOf(status: number, refusals: Refusals): AccessError | TeamError | undefined {
  if (refusals === "none") return undefined;
  if (status === 401) return new AccessError("signed_out");
  const reason = status === 403 ? "forbidden" : refusals[status];
  return reason && new TeamError(reason);
}

function isRefusal(failure: unknown): failure is AccessError | TeamError {
  return failure instanceof AccessError || failure instanceof TeamError;
}

function isForbidden(failure: unknown): failure is TeamError {
  return failure instanceof TeamError && failure.reason === "forbidden";
}
