import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import subsetFont from "subset-font";

const ICONS = "node_modules/@expo/vector-icons/build/vendor/react-native-vector-icons";
const LETTERS = "node_modules/@expo-google-fonts";
const MADE = "dist/glyphs";

/** Letters of Latin alphabets with their accents, and the signs that people type. */
const TYPED = `${between(" ", "~")}${between("\u00A0", "\u017F")}\u0300\u0301\u0302\u0303\u0308‐‑–—‘’‚“”„†•…′″€₱№™←↑→↓−≈≤≥✓`;

/** The OpenType features that browsers and the app's styles use. The other forms of letters and digits are left out. */
const FEATURES = ["kern", "mark", "mkmk", "ccmp", "locl", "liga", "clig", "calt"];

/**
 * Makes the small fonts of a release. Returns their files by the name of the full font that each replaces.
 * Every phone and browser loads them before the first screen.
 */
export async function usedGlyphs() {
  mkdirSync(MADE, { recursive: true });
  const sources = readdirSync("src", { recursive: true, encoding: "utf8" })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\./.test(name))
    .map((name) => readFileSync(`src/${name}`, "utf8"))
    .join("\n");
  const [icons, letters] = await Promise.all([usedIcons(sources), usedLetters(sources)]);
  return { icons, letters };
}

/** The icon font has 7,400 icons. These are the ones that the sources name. */
async function usedIcons(sources) {
  const name = "MaterialCommunityIcons";
  const all = JSON.parse(readFileSync(`${ICONS}/glyphmaps/${name}.json`, "utf8"));
  const words = new Set(sources.match(/(?<=")[a-z0-9-]+(?=")/g));
  const used = Object.fromEntries(Object.entries(all).filter(([icon]) => words.has(icon)));
  const font = await subsetFont(
    readFileSync(`${ICONS}/Fonts/${name}.ttf`),
    String.fromCodePoint(...Object.values(used)),
    { targetFormat: "truetype" },
  );
  return {
    [`${name}.json`]: keep(`${name}.json`, JSON.stringify(used)),
    [`${name}.ttf`]: keep(`${name}.ttf`, font),
  };
}

/** The text fonts as browsers fetch them, without the alphabets that nobody here writes in. */
async function usedLetters(sources) {
  const wanted = TYPED + sources;
  const fonts = sources.matchAll(/(?<=from "@expo-google-fonts\/)([a-z-]+\/\w+)(?=")/g);
  const made = Array.from(fonts, async ([folder]) => {
    const name = readdirSync(`${LETTERS}/${folder}`).find((file) => file.endsWith(".ttf"));
    const font = await subsetFont(readFileSync(`${LETTERS}/${folder}/${name}`), wanted, {
      targetFormat: "woff2",
      keepFeatures: FEATURES,
    });
    return [name, keep(name.replace(".ttf", ".woff2"), font)];
  });
  return Object.fromEntries(await Promise.all(made));
}

/** Writes the file in one step, because several builds may run side by side. */
function keep(name, content) {
  const path = `${MADE}/${name}`;
  const ownCopy = `${path}.${process.pid}`;
  writeFileSync(ownCopy, content);
  renameSync(ownCopy, path);
  return path;
}

function between(first, last) {
  const [from, to] = [first, last].map((letter) => letter.codePointAt(0));
  return String.fromCodePoint(...Array.from({ length: to - from + 1 }, (_, place) => from + place));
}
