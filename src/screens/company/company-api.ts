import type { Fetcher } from "../../app-api/http-request";
import { crypto } from "../../platform/crypto";
import { fetcher } from "../../platform/http";
import { sessionSettings } from "../../session/settings";

/** The server of the user's company, as this build reaches it. */
export interface CompanyApi {
  origin: string;
  fetcher: Fetcher;
  /** A new id for every request that changes something. */
  uuid(): string;
}

/** Undefined in a preview build, where no company is connected. */
export const companyApi: CompanyApi | undefined = sessionSettings?.enabled
  ? { origin: sessionSettings.apiOrigin, fetcher, uuid: crypto.randomUuid }
  : undefined;
