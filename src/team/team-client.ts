/*
 * Puts the questions and writes about a company's team to the app API. Each method works out its
 * path, hands the shared `api` a parser, and resolves to what that parser makes of the reply. A
 * write passes one more stage first: its kind, company and body are checked before anything is
 * asked. The only state shared between calls is the `api` made from the options.
 */
import {
  companyPath,
  createApiClient,
  wireForm,
  WRITE_REFUSALS,
  type ApiClientOptions,
} from "../app-api/api-client";
import { parseTeamSnapshot, type TeamSnapshot } from "./team-records";
import {
  parseSetupListing,
  parseTeamReply,
  parseTeamWrite,
  type SetupListingRow,
  type TeamWriteBody,
  type TeamWriteCommand,
  type TeamWriteReply,
} from "./team-writes";

/** The write may have been applied. Read the team again before anything else is tried. */
export class UncertainTeamWrite extends Error {
  override name = "UncertainTeamWrite";

  /**
   * The id is the one `parseTeamWrite` returned, so it is in lower case even if the caller gave it
   * in capitals.
   */
  constructor(readonly requestId: string) {
    super("Result uncertain. Reconcile before another write.");
  }
}

export interface SetupListing {
  readonly setups: readonly SetupListingRow[];
}

export interface TeamHttpClient {
  read(companyId: string): Promise<TeamSnapshot>;
  driverSetups(companyId: string): Promise<SetupListing>;
  officeSetups(companyId: string): Promise<SetupListing>;
  /** `companyId` is null for a write about the user's own account. */
  write<Kind extends TeamWriteCommand>(
    kind: Kind,
    companyId: string | null,
    body: TeamWriteBody<Kind>,
  ): Promise<TeamWriteReply<Kind>>;
}

/** A company's team at the app API. Fails with `AccessError`, `TeamError` or `UncertainTeamWrite`. */
export function createTeamHttpClient(options: ApiClientOptions): TeamHttpClient {
  const api = createApiClient(options);

  return {
    // Because the method is `async`, a company id that `companyPath` refuses becomes a rejected
    // promise, not a throw at the call.
    async read(companyId) {
      return api.ask({ path: `${companyPath(companyId)}/team`, parse: parseTeamSnapshot });
    },
    async driverSetups(companyId) {
      // Naming "phone" makes one row with an e-mail address refuse the whole listing.
      // `officeSetups` does the reverse.
      const parse = (reply: unknown) => ({ setups: parseSetupListing("phone", reply) });
      return api.ask({ path: `${companyPath(companyId)}/driver-setups`, parse });
    },
    async officeSetups(companyId) {
      const parse = (reply: unknown) => ({ setups: parseSetupListing("email", reply) });
      return api.ask({ path: `${companyPath(companyId)}/office-setups`, parse });
    },
    async write(kind, companyId, input) {
      const { body, request } = wireForm(input);
      // A refusal here ends the call before `api.ask`, so it can't be mistaken for an uncertain
      // write. The check returns no body: trimmed or lower-cased values it finds are not put into
      // the `body` that goes out.
      const { path, requestId } = parseTeamWrite(kind, companyId, request);
      return api.ask({
        path,
        body,
        refusals: WRITE_REFUSALS,
        parse: (reply) => parseTeamReply(kind, reply),
        unproven: () => new UncertainTeamWrite(requestId),
      });
    },
  };
}
