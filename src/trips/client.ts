import { apiBase } from "../app-api/api-address";
import { companyPath, createApiClient, type ApiClientOptions } from "../app-api/api-client";
import { tripClientPage, tripList, type TripPage } from "./list";
import {
  tripReceipt,
  tripSaved,
  tripInput,
  type TripReceipt,
  type TripRequest,
  type TripSaveResult,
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
  save(companyId: string, request: TripRequest): Promise<TripSaveResult>;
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
      const query = tripList(companyId, parameters);
      return api.ask({
        path: `${companyPath(companyId)}/trips?${parameters}`,
        refusals,
        parse: (reply) => tripClientPage(reply, query),
      });
    },
    async receipt(companyId, request) {
      const { body, command } = tripInput(companyId, request);
      return api.ask({
        path: `${companyPath(companyId)}/trips/result`,
        body,
        refusals,
        parse: (reply) => tripReceipt(reply, command),
      });
    },
    async save(companyId, request) {
      const { snapshot, command } = tripInput(companyId, request);
      const { action } = snapshot;
      return api.ask({
        path: `${companyPath(companyId)}/trips${action === "create" ? "" : `/${action}`}`,
        body: JSON.stringify(snapshot.command),
        // No status proves that nothing was done.
        refusals: "none",
        parse: (reply) => tripSaved(reply, command),
        unproven: () => new UncertainTripWrite(command.receipt.request, command.receipt.company),
      });
    },
  };
}

/** True for an origin with neither path nor port, where the trips API is. */
export function isTripsOrigin(origin: string): boolean {
  return URL.canParse(origin) && apiBase(origin, { port: false }) === new URL(origin).origin;
}
