import { resolve } from "node:path";
import { Hono } from "hono";
import { startBackend } from "./backend";
import { listen } from "./loopback";
import { openHostedDatabase } from "./postgres";
import { startPostgres } from "./postgres-server";
import { addSampleCompany, SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "./sample-company";
import session from "./session.json";

const port = Number(new URL(session.localBackend).port);

try {
  // Tried before the data are touched: if the port is taken, another backend may be at work on them.
  await (await listen(new Hono(), port)).close();
} catch (failure) {
  const { message } = failure as Error;
  console.error(`\nNo backend: ${message}. The app looks for it there, so only one can run.`);
  process.exit(1);
}

const postgres = await startPostgres(resolve("backend/data")).catch(({ message }: Error) => {
  console.error(`\nNo backend: ${message}`);
  process.exit(1);
});
const database = await openHostedDatabase(postgres.folder, "postgres");
const backend = await startBackend({ port, database });
if (backend.companies.size === 0) await addSampleCompany(backend);

for (const signal of ["SIGINT", "SIGTERM"]) {
  process.once(signal, () => {
    void backend
      .close()
      .then(database.end)
      .then(postgres.stop)
      .then(() => process.exit());
  });
}

const { owner, office, driver } = SAMPLE_CONTACTS;
console.log(`
The backend of this machine answers at ${backend.address}.
  It keeps everything in ${postgres.data}: without that folder it begins anew.
  Owner ${owner}, office ${office}, driver ${driver}: the password is "${SAMPLE_PASSWORD}".
  Authenticator code    curl ${backend.address}/desk/code/${owner}
  Password reset code   curl ${backend.address}/desk/reset/${owner}
  A fault for the next request: lost-reply, unavailable, endless-body or redirect
                        curl "${backend.address}/desk/fail/lost-reply?path=/catalogue"
  A phone reaches it after  adb reverse tcp:${port} tcp:${port}
`);
