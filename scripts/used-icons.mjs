import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import subsetFont from "subset-font";

const ICONS = "node_modules/@expo/vector-icons/build/vendor/react-native-vector-icons";
const MADE = "dist/icons";

/**
 * Makes an icon font of those icons that the app's sources name, and gives the files that take the place of the
 * whole one: it has 7,400 icons, and every phone and browser would load it before the first screen.
 */
export async function usedIcons() {
  const all = JSON.parse(readFileSync(`${ICONS}/glyphmaps/MaterialCommunityIcons.json`, "utf8"));
  const sources = readdirSync("src", { recursive: true, encoding: "utf8" })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\./.test(name))
    .map((name) => readFileSync(`src/${name}`, "utf8"))
    .join("\n");
  const words = new Set(sources.match(/(?<=")[a-z0-9-]+(?=")/g));
  const used = Object.fromEntries(Object.entries(all).filter(([name]) => words.has(name)));

  const whole = readFileSync(`${ICONS}/Fonts/MaterialCommunityIcons.ttf`);
  const font = await subsetFont(whole, String.fromCodePoint(...Object.values(used)), {
    targetFormat: "truetype",
  });
  mkdirSync(MADE, { recursive: true });
  replaceFile(`${MADE}/MaterialCommunityIcons.json`, JSON.stringify(used));
  replaceFile(`${MADE}/MaterialCommunityIcons.ttf`, font);
  return MADE;
}

/** Whole at every moment: several builds are made side by side. */
function replaceFile(path, content) {
  const ownCopy = `${path}.${process.pid}`;
  writeFileSync(ownCopy, content);
  renameSync(ownCopy, path);
}
