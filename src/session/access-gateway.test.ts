/*
 * Checks how companies are listed with a bearer token, and which reason a failed listing is
 * reported under. A test that needs a reply sets `answer` first; the fetcher then reroutes the
 * call to a local server, which notes the request in `seen`. The tests of waiting move a fake or
 * hand-driven clock, so that no time-out has to pass in real time.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { createClock } from "../../test-support/clock";
import { deferred } from "../../test-support/deferred";
import { AccessError } from "../app-api/access-error";
import { sendRequest, type Fetcher } from "../app-api/http-request";
import { FinancialError } from "../money-book/financial-error";
import { createHttpAccessGateway } from "./access-gateway";

const ORIGIN = "https://api.pantrova.test";
const COMPANY = {
  companyId: "00000000-0000-4000-8000-000000000001",
  companyName: "Dela Cruz",
  role: "driver",
};
/**
 * Gives each index its own id: 7 ends in 007 and 100 in 100. The list of 101 thus holds no
 * duplicate that could be the cause of its refusal.
 */
const companyNumber = (_: unknown, number: number) => ({
  ...COMPANY,
  companyId: COMPANY.companyId.slice(0, -3) + String(number).padStart(3, "0"),
});

// A server of this machine stands in for the origin: redirects and endless bodies are real ones.
let answer: (request: IncomingMessage, response: ServerResponse) => void;
const seen: IncomingMessage[] = [];
const server = createServer((request, response) => {
  seen.push(request);
  answer(request, response);
});
/**
 * The gateway takes only https origins, so the plain local address is swapped in here. The port is
 * known only once the server listens, hence the look-up on each call. `init` passes through
 * untouched, so the redirect and abort settings under test still apply.
 */
const toServer: Fetcher = (address, init) => {
  const { port } = server.address() as AddressInfo;
  return fetch(address.replace(ORIGIN, `http://127.0.0.1:${port}`), init);
};

// Port 0 lets the system pick a free one.
beforeAll(() => new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening)));
afterEach(() => void seen.splice(0));
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

/**
 * An `Error` given as the token is thrown by `getToken`, as a failing token store would do.
 */
function gateway(token: string | null | Error = "a.b-c_d") {
  return createHttpAccessGateway({
    origin: ORIGIN,
    fetcher: toServer,
    async getToken() {
      if (token instanceof Error) throw token;
      return token;
    },
  });
}
/**
 * A string goes out as it stands, which allows bodies that aren't JSON.
 */
function reply(status: number, body: unknown) {
  answer = (_, response) =>
    void response.writeHead(status).end(typeof body === "string" ? body : JSON.stringify(body));
}

test("the listing carries the token and nothing else of the user, and yields rows", async () => {
  reply(200, { companies: [{ ...COMPANY, since: 2020 }], more: true });
  await expect(gateway().listCompanies()).resolves.toEqual([
    { company_id: COMPANY.companyId, company_name: COMPANY.companyName, role: COMPANY.role },
  ]);
  const [{ method, url, headers }] = seen as [IncomingMessage];
  expect([method, url, headers.authorization, headers.cookie]).toEqual([
    "GET",
    "/v1/companies",
    "Bearer a.b-c_d",
    undefined,
  ]);
});

// A refused sign-in and a missing second factor keep reasons of their own. One bad or repeated row
// fails the whole listing rather than being left out.
test.each([
  [401, "", "signed_out"],
  [403, { error: "mfa_required" }, "mfa_required"],
  [403, { error: "forbidden" }, "unavailable"],
  [403, "<html>", "unavailable"],
  [500, { companies: [] }, "unavailable"],
  [200, "<html>", "unavailable"],
  [200, { companies: {} }, "unavailable"],
  [200, { companies: [null] }, "unavailable"],
  [200, { companies: [COMPANY, COMPANY] }, "unavailable"],
  [200, { companies: Array.from({ length: 101 }, companyNumber) }, "unavailable"],
] as const)("status %i with %j means %s", async (status, body, reason) => {
  reply(status, body);
  await expect(gateway().listCompanies()).rejects.toEqual(new AccessError(reason));
});

test("a redirect is refused, so that the token goes to nobody else", async () => {
  answer = (_, response) => void response.writeHead(307, { location: "/elsewhere" }).end();
  await expect(gateway().listCompanies()).rejects.toEqual(new AccessError("unavailable"));
  // A followed redirect would have reached this server as a second request.
  expect(seen).toHaveLength(1);
});

// Errors that already carry a reason keep it, while a plain `Error` becomes "unavailable".
test.each([
  [null, "signed_out"],
  ["", "signed_out"],
  ["a+b", "signed_out"],
  ["a/b", "signed_out"],
  ["a\n", "signed_out"],
  ["x".repeat(8186), "signed_out"],
  [new AccessError("mfa_required"), "mfa_required"],
  [new FinancialError("mfa_required"), "mfa_required"],
  [new Error("store locked"), "unavailable"],
] as const)("without a usable token nothing is sent", async (token, reason) => {
  await expect(gateway(token).listCompanies()).rejects.toEqual(new AccessError(reason));
  expect(seen).toEqual([]);
});

test("a listing is given up after ten seconds", async () => {
  vi.useFakeTimers();
  try {
    const silent = createHttpAccessGateway({
      origin: ORIGIN,
      getToken: async () => "token",
      // Never settles, not even on an abort, so the rejection has to come from the gateway's own
      // timer.
      fetcher: () => new Promise(() => {}),
    });
    const outcome = vi.fn<(failure: unknown) => void>();
    silent.listCompanies().catch(outcome);
    await vi.advanceTimersByTimeAsync(9999);
    expect(outcome).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(outcome).toHaveBeenCalledWith(new AccessError("unavailable"));
  } finally {
    // Later tests talk to a real server and would hang on fake timers, so these are restored even
    // when a check fails.
    vi.useRealTimers();
  }
});

test("the time-out covers a body that never ends, and hangs up on it", async () => {
  const clock = createClock();
  const hungUp = deferred();
  answer = (_, response) => {
    response.writeHead(200).write("{");
    // Each space moves the clock by 10, so 100 of them use up the 1000 ms while bytes still
    // arrive.
    const dripping = setInterval(() => {
      response.write(" ");
      clock.advance(10);
    }, 1);
    response.on("close", () => {
      clearInterval(dripping);
      hungUp.resolve();
    });
  };
  const request = { headers: {}, timeoutMs: 1000, clock };
  await expect(sendRequest(toServer, ORIGIN, request, (body) => body.json())).rejects.toThrow("in time");
  // Resolves only when the server sees the connection close; a client that merely stopped waiting
  // would leave the test hanging here.
  await hungUp.promise;
});

test("a reply that comes in parts is waited for as long as they come", async () => {
  const clock = createClock();
  let sendNext = () => {};
  answer = async (_, response) => {
    response.writeHead(200).write("[0");
    for (let part = 1; part < 8; part += 1) {
      await new Promise<void>((resolve) => void (sendNext = resolve));
      // The padding is white space, which JSON allows between its tokens, so the joined parts
      // still parse.
      response.write(`,"₱${part}"`.padEnd(1000));
    }
    response.end("]");
  };
  /** Whenever more was heard, nearly all of the time-out passes before the next part. */
  const setTimer: typeof clock.setTimer = (callback, delayMs) => {
    // Runs after the timer below is set. With a delay of 1000 the clock then moves 999, one short
    // of firing, before the next part is sent.
    setImmediate(() => {
      clock.advance(delayMs - 1);
      sendNext();
    });
    return clock.setTimer(callback, delayMs);
  };
  const request = { headers: {}, timeoutMs: 1000, clock: { ...clock, setTimer } };
  const whole = await sendRequest(toServer, ORIGIN, request, (body) => body.json());
  expect(whole).toEqual([0, "₱1", "₱2", "₱3", "₱4", "₱5", "₱6", "₱7"]);
});

test("only a secure origin is taken", () => {
  const options = { getToken: async () => "token", fetcher: toServer };
  expect(() => createHttpAccessGateway({ ...options, origin: "http://api.pantrova.test" })).toThrow(
    "A secure API origin is required",
  );
  // Text that is no URL at all fails with another error than an insecure origin does.
  expect(() => createHttpAccessGateway({ ...options, origin: "api" })).toThrow(TypeError);
});
