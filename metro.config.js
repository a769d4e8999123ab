const { readFileSync } = require("node:fs");
const { basename } = require("node:path");
const { getDefaultConfig } = require("expo/metro-config");

module.exports = async () => {
  const config = getDefaultConfig(__dirname);
  config.resolver.assetExts.push("wasm", "woff2");
  // The database of the backend changes all the time, and holds nothing to bundle.
  config.resolver.blockList = [config.resolver.blockList, /\/backend\/data(\/|$)/].flat();

  // The session settings are written into the bundle, so a connected build has a cache of its own.
  const session = process.env.PANTROVA_SESSION;
  if (session) config.cacheVersion += readFileSync(session, "utf8");

  // While the app is developed, all icons and letters are at hand.
  const isRelease = process.env.NODE_ENV === "production";
  const { icons, letters } = isRelease ? await (await import("./scripts/used-glyphs.mjs")).usedGlyphs() : {};
  config.resolver.resolveRequest = (context, name, platform) => {
    let wanted = name;
    // In a browser the first screen comes before the code of all others.
    if (platform === "web" && name === "expo-router/_ctx")
      wanted = `${__dirname}/src/screens/browser/browser-routes`;
    // A phone has the whole text fonts: it fetches none.
    const cut = icons?.[basename(name)] ?? (platform === "web" && letters?.[basename(name)]);
    if (cut) wanted = `${__dirname}/${cut}`;
    return context.resolveRequest(context, wanted, platform);
  };
  return config;
};
