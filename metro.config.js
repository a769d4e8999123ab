const { readFileSync } = require("node:fs");
const { getDefaultConfig } = require("expo/metro-config");

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push("wasm");
// The database of the backend changes all the time, and holds nothing to bundle.
config.resolver.blockList = [config.resolver.blockList, /\/backend\/data(\/|$)/].flat();

// The session settings are written into the bundle, so a connected build has a cache of its own.
const session = process.env.PANTROVA_SESSION;
if (session) config.cacheVersion += readFileSync(session, "utf8");

module.exports = config;
