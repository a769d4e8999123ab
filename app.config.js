const { readFileSync } = require("node:fs");

const PROJECT = String.raw`https://[a-z0-9]+\.supabase\.co`;
/** The app refuses all others, but only on the phones. */
const FORMS = {
  authUrl: new RegExp(`^${PROJECT}$`),
  apiOrigin: new RegExp(String.raw`^(${PROJECT}/functions/v1/api|https://[\w.-]+(:\d+)?)$`),
  driverSetupUrl: new RegExp(`^${PROJECT}/functions/v1/driver-setup$`),
  publishableKey: /^sb_publishable_[\w-]+$/,
};

// A connected build is the same program with a `session` record in its configuration:
// PANTROVA_SESSION names the JSON file that holds it. Without it this is a preview build.
module.exports = ({ config }) => {
  const file = process.env.PANTROVA_SESSION;
  if (!file) return config;
  const session = JSON.parse(readFileSync(file, "utf8"));
  for (const [name, form] of Object.entries(FORMS)) {
    session[name] = String(session[name] ?? "").replace(/\/+$/, "");
    if (!form.test(session[name]))
      throw new Error(`"${name}" in ${file} must read as HOSTING.md shows it under "On phones".`);
  }
  return { ...config, extra: { ...config.extra, session } };
};
