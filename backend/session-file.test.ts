import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import configure from "../app.config.js";
import session from "./session.json";

/** The session settings of a build whose session file has these changes. */
function build(changes: object) {
  const folder = mkdtempSync(join(tmpdir(), "pantrova-session-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, "session.json");
  writeFileSync(file, JSON.stringify({ ...session, ...changes }));
  vi.stubEnv("PANTROVA_SESSION", file);
  onTestFinished(() => void vi.unstubAllEnvs());
  return configure({ config: {} }).extra.session;
}

test("a build takes no addresses that its phones would refuse", () => {
  const project = "https://abc123.supabase.co";
  const api = `${project}/functions/v1/api`;
  expect(build({ authUrl: `${project}/`, apiOrigin: `${api}/` })).toMatchObject({
    authUrl: project,
    apiOrigin: api,
  });
  for (const [name, value] of Object.entries({
    authUrl: "https://PROJECT.supabase.co",
    apiOrigin: "http://abc123.supabase.co",
    driverSetupUrl: undefined,
    publishableKey: "sb_secret_1",
  })) {
    expect(() => build({ [name]: value })).toThrow(`"${name}" in `);
  }
});
