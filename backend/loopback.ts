import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { createAdaptorServer, type HttpBindings } from "@hono/node-server";
import type { Hono } from "hono";
import type { Fetcher } from "../src/app-api/http-request";

/** Serves on this machine alone, at a free port unless one is given. */
export async function listen(service: Hono<{ Bindings: HttpBindings }>, port = 0) {
  const server = createAdaptorServer({ fetch: service.fetch });
  server.listen(port, "127.0.0.1");
  await once(server, "listening");
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    address,
    /** Reaches this service under the hosted service's own names. */
    fetcher: ((url, init) => fetch(url.replace(/^https:\/\/[^/]+/, address), init)) satisfies Fetcher,
    async close() {
      if ("closeAllConnections" in server) server.closeAllConnections();
      await new Promise((closed) => server.close(closed));
    },
  };
}
