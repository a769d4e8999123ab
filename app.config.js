const { readFileSync } = require("node:fs");

const ADDRESSES = ["authUrl", "apiOrigin", "driverSetupUrl"];

// A connected build is the same program with a `session` record in its configuration:
// PANTROVA_SESSION names the JSON file that holds it. Without it this is a preview build.
module.exports = ({ config }) => {
  const file = process.env.PANTROVA_SESSION;
  if (!file) return config;
  const session = JSON.parse(readFileSync(file, "utf8"));
  for (const name of ADDRESSES) session[name] = session[name].replace(/\/+$/, "");
  return { ...config, extra: { ...config.extra, session } };
};
