import { apiBase } from "../session/api-address";
import { companyPath, createApiClient, type ApiClientOptions } from "../session/api-client";
import { parseTripPage, parseTripQuery, type TripPage } from "./list";
import {
  parseTripReceipt,
  parseTripSaved,
  tripInput,
  type TripReceipt,
  type TripRequest,
  type TripSaved,
} from "./wire";

/** The write may have been applied. Only its stored outcome settles it: it is never sent again. */
export class UncertainTripWrite extends Error {
  override name = "UncertainTripWrite";

  constructor(
    readonly requestId: string,
    readonly companyId: string,
  ) {
    super("Trip save result uncertain. Check the original request.");
  }
}

export interface TripHttpClient {
  /** The page after this trip, or the first. */
  list(companyId: string, afterId?: string): Promise<TripPage>;
  /** The stored outcome of this very write, or null when the server has none. */
  receipt(companyId: string, request: TripRequest): Promise<TripReceipt | null>;
  save(companyId: string, request: TripRequest): Promise<TripSaved>;
}

/** A company's trips at the app API. Fails with `AccessError`, `TeamError` or `UncertainTripWrite`. */
export function createTripHttpClient(options: ApiClientOptions): TripHttpClient {
  if (!isTripsOrigin(options.origin)) throw new Error("A canonical HTTPS API origin is required");
  const api = createApiClient(options);
  const refusals = { 409: "conflict" } as const;

  return {
    async list(companyId, afterId) {
      const parameters = new URLSearchParams({ pageSize: "50" });
      if (afterId !== undefined) parameters.set("afterId", afterId);
      const query = parseTripQuery(companyId, parameters);
      return api.ask({
        path: `${companyPath(companyId)}/trips?${parameters}`,
        refusals,
        parse: (reply) => parseTripPage(reply, query),
      });
    },
    async receipt(companyId, request) {
      const { body, write } = tripInput(companyId, request);
      return api.ask({
        path: `${companyPath(companyId)}/trips/result`,
        body,
        refusals,
        parse: (reply) => parseTripReceipt(reply, write),
      });
    },
    async save(companyId, input) {
      const { request, write } = tripInput(companyId, input);
      const { action, command } = request;
      return api.ask({
        path: `${companyPath(companyId)}/trips${action === "create" ? "" : `/${action}`}`,
        body: JSON.stringify(command),
        // No status tells for certain that nothing was done.
        refusals: "none",
        parse: (reply) => parseTripSaved(reply, write),
        unproven: () => new UncertainTripWrite(write.requestId, write.companyId),
      });
    },
  };
}

/** The trips API stands at the root of an origin of its own, without a port. */
export function isTripsOrigin(origin: string): boolean {
  return URL.canParse(origin) && apiBase(origin, { port: false }) === new URL(origin).origin;
}
