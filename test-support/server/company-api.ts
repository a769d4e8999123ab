import { request } from "node:http";
import { buffer } from "node:stream/consumers";
import type { Backend } from "../../backend/backend";
import session from "../../backend/session.json";
import type { Fetcher } from "../../src/app-api/http-request";
import type { CompanyApi } from "../../src/screens/company/company-api";

/** How the company's screens reach the backend in a test. */
export const companyApiOf = ({ address }: Pick<Backend, "address">): CompanyApi => ({
  origin: session.apiOrigin,
  fetcher: (url, init) => sendFromNode(url.replace(session.apiOrigin, address), init),
  uuid: () => crypto.randomUUID(),
});

/** A screen's own `fetch` is that of the page, which prints whatever a server refuses. */
const sendFromNode: Fetcher = (address, { method = "GET", headers, body }) =>
  new Promise((resolve, reject) => {
    const sent = request(address, { method, headers: Object.fromEntries(new Headers(headers)) }, (reply) => {
      buffer(reply).then(
        (content) => resolve(new Response(new Uint8Array(content), { status: reply.statusCode ?? 0 })),
        reject,
      );
    });
    sent.on("error", reject).end(body);
  });
