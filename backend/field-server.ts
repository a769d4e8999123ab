import { createServer } from "node:http";
import { Server as Listener } from "node:net";
import { join } from "node:path";
import { getRequestListener } from "@hono/node-server";
import { Hono } from "hono";
import { cors } from "hono/cors";
import { createFieldFront } from "../src/field-server/hosted/field-front";
import { openFieldServer } from "./open-field-server";
import { openPostgresAt } from "./postgres";

// The companies' field server alone, beside a hosted project that has all else.
const SETTINGS = {
  PROJECT_URL: "the project's address, without a path",
  PUBLISHABLE_KEY: "the project's key that the app is built with",
  DATABASE_URL: "the address of the project's database, with its owner's name and password",
  PORT: "the port to answer at",
};
const LONGEST_REQUEST_WAY_MS = 2000;
/** Requests that aren't answered by then wait for something that won't come. */
const LONGEST_STOP_MS = 10_000;

/** The password must hold no "/", "?" or "@" of its own, or a piece of it would be taken for the host's name. */
const DATABASE_ADDRESS = /^postgres(ql)?:\/\/[^/?]+@[^/?@]+(\/[^/?@]*)?(\?|$)/;
const MOST_PORT = 65_535;

const { PROJECT_URL: url, PUBLISHABLE_KEY: publishableKey, DATABASE_URL, PORT } = readSettings();
const database = openDatabase();
const server = createServer(getRequestListener(createService().fetch));
server.on("error", ({ message }) => stopWith(`No field server: ${message}`));
await database
  .runFiles(join(import.meta.dirname, "../src/field-server/postgres/sql"))
  .catch(({ message }: Error) => stopWith(`The database could not be prepared: ${message}`));
server.listen(Number(PORT), () => console.log(`The field server answers at port ${PORT}.`));
for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, stop);

function openDatabase() {
  try {
    return openPostgresAt(DATABASE_URL);
  } catch (failure) {
    // The failure's message may quote the address, with its password.
    const { code, path } = failure as NodeJS.ErrnoException;
    return stopWith(
      path
        ? `No field server: the certificate ${path}, which DATABASE_URL names, can't be read (${code}).`
        : "No field server: DATABASE_URL can't be read.",
    );
  }
}

function createService() {
  const service = new Hono();
  // The browser build comes from another address.
  service.use(cors());
  try {
    const field = openFieldServer({ database, provider: { url, publishableKey }, fetch, now: Date.now });
    return service.mount("/functions/v1", createFieldFront(field).fetch);
  } catch (failure) {
    return stopWith(
      `No field server: ${(failure as Error).message}. Look at PROJECT_URL and PUBLISHABLE_KEY.`,
    );
  }
}

/** Answers the requests that have begun, and takes no new ones: the hosting leads those to another server. */
function stop() {
  // Phones keep their connections open, and would go on sending requests through them.
  server.prependListener("request", (_request, answer) => answer.setHeader("connection", "close"));
  // The HTTP server's own `close` would cut off connections that look idle, though a request may be on its way.
  Listener.prototype.close.call(server, () => void database.end());
  setTimeout(() => server.closeIdleConnections(), LONGEST_REQUEST_WAY_MS).unref();
  setTimeout(() => server.closeAllConnections(), LONGEST_STOP_MS).unref();
}

function readSettings() {
  const missing = Object.entries(SETTINGS).filter(([name]) => !process.env[name]);
  if (missing.length > 0) {
    const list = missing.map(([name, meaning]) => `\n  ${name}  ${meaning}`).join("");
    stopWith(`No field server: these settings are missing.${list}`);
  }
  const settings = process.env as Record<string, string> as Record<keyof typeof SETTINGS, string>;
  if (!/^\d+$/.test(settings.PORT) || Number(settings.PORT) > MOST_PORT)
    stopWith(`No field server: PORT is ${settings.PORT}, and must be a number up to ${MOST_PORT}.`);
  if (!DATABASE_ADDRESS.test(settings.DATABASE_URL))
    stopWith(
      "No field server: DATABASE_URL must read postgres://NAME:PASSWORD@HOST:5432/postgres. In its password, write / as %2F, ? as %3F, @ as %40 and % as %25.",
    );
  return settings;
}

function stopWith(message: string): never {
  console.error(message);
  process.exit(1);
}
