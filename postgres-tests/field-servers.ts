import { spawn } from "node:child_process";
import { once } from "node:events";
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { onTestFinished } from "vitest";
import type { Backend } from "../backend/backend";
import { listen } from "../backend/loopback";
import session from "../backend/session.json";

/** Makes the program send requests for the hosted project to the backend on this machine. */
const LEAD_TO_BACKEND = `data:text/javascript,
  const { fetch } = globalThis;
  globalThis.fetch = (address, init) =>
    fetch(String(address).replace("${session.authUrl}", process.env.BACKEND), init);`;

interface HostedProject {
  backend: Pick<Backend, "address">;
  databaseAddress: string;
}

/** The address of a database of the server whose socket lies in the folder. */
export const databaseAddress = (folder: string, name: string) =>
  `postgres://postgres@localhost/${name}?host=${folder}`;

/** The field server's own program, beside a project that has all else. */
export async function startFieldServer(project: HostedProject, script = "scripts/field-server.mjs") {
  const port = await freePort();
  let stop = await run();
  onTestFinished(() => stop());

  async function run() {
    const program = spawn(process.execPath, ["--import", LEAD_TO_BACKEND, script], {
      env: {
        ...process.env,
        PROJECT_URL: session.authUrl,
        PUBLISHABLE_KEY: session.publishableKey,
        DATABASE_URL: project.databaseAddress,
        PORT: String(port),
        BACKEND: project.backend.address,
      },
      stdio: ["ignore", "pipe", "inherit"],
    });
    const ended = once(program, "exit");
    const [answer] = (await Promise.race([once(program.stdout, "data"), ended])) as unknown[];
    if (typeof answer === "number") throw new Error("The field server did not start: it says why above.");
    return async () => {
      program.kill();
      await ended;
    };
  }
  return {
    address: `http://127.0.0.1:${port}`,
    /** Ends once the server has answered all requests that had begun. */
    stop: () => stop(),
    async restart() {
      await stop();
      stop = await run();
    },
  };
}

/** Starts two field servers over one database. Requests for field work go to each in turn. */
export async function startFieldServers(project: HostedProject) {
  const servers = await Promise.all([startFieldServer(project), startFieldServer(project)]);
  let turn = 0;
  const host = new Hono<{ Bindings: HttpBindings }>();
  host.all("/functions/v1/field/*", async ({ req }) => {
    const { pathname, search } = new URL(req.url);
    const body = await req.arrayBuffer();
    // `fetch` unpacks the answers, so they must not be passed on as packed ones.
    const headers = new Headers(req.raw.headers);
    headers.set("accept-encoding", "identity");
    const next = (turn += 1) % 2;
    const ask = (nth: number) =>
      fetch(`${servers[nth]!.address}${pathname}${search}`, {
        method: req.method,
        headers,
        ...(body.byteLength > 0 && { body }),
      });
    // When a server takes no connection, it has not seen the request: the other one is asked.
    return ask(next).catch(() => ask(1 - next));
  });
  host.all("*", ({ req }) => fetch(req.url.replace(/^http:\/\/[^/]+/, project.backend.address), req.raw));
  const { address, close } = await listen(host);
  onTestFinished(close);
  return { address, restartOne: () => void servers[0].restart() };
}

async function freePort(): Promise<number> {
  const { address, close } = await listen(new Hono());
  await close();
  return Number(new URL(address).port);
}
