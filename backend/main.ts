import { startBackend } from "./backend";
import { addSampleCompany, SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "./sample-company";
import session from "./session.json";

const backend = await startBackend({ port: Number(new URL(session.localBackend).port) }).catch(
  ({ message }: Error) => {
    console.error(`\nNo backend: ${message}. The app looks for it there, so only one can run.`);
    process.exit(1);
  },
);
await addSampleCompany(backend);

const { owner, office, driver } = SAMPLE_CONTACTS;
console.log(`
The backend of this machine answers at ${backend.address}. It forgets everything when it stops.
  Owner ${owner}, office ${office}, driver ${driver}: the password is "${SAMPLE_PASSWORD}".
  Authenticator code    curl ${backend.address}/desk/code/${owner}
  Password reset code   curl ${backend.address}/desk/reset/${owner}
  A fault for the next request: lost-reply, unavailable, endless-body or redirect
                        curl "${backend.address}/desk/fail/lost-reply?path=/catalogue"
  A phone reaches it after  adb reverse tcp:${new URL(backend.address).port} tcp:${new URL(backend.address).port}
`);
