// What each room may import stands in the map of the house, in ARCHITECTURE.md, and is read there.
import { readdirSync, readFileSync } from "node:fs";

/** What people see and what serves them is made of libraries. All other rooms are plain TypeScript. */
const ON_LIBRARIES = ["platform", "ui", "screens", "routes", "backend"];
/** Below the screens only these files use the phone's services. All others are handed them. */
const WIRING = [
  "src/error-reporting/error-reporting.ts",
  "src/storage/device-storage.ts",
  "src/session/{app-session,app-vaults,settings}.ts",
  "src/field/{field-evidence,connected-store/connected-field-store}.ts",
  "src/workspaces/{app-field-runtime,sample-field/store/field-store,lab/app-lab}.ts",
  "src/workspaces/{evaluation/open-evaluation,company-workspace/open-company-workspace}.ts",
  "src/workspaces/sample-money/{expense-photos,expense-request-id}.ts",
];
const FIRST_SCREEN = ["src/screens/{field,company,money}/**"];
const SAMPLES = {
  regex: "/(sample-cost|sample-money|sample-workspace|company-workspace|evaluation|local-operations)/",
  message: "The first screen would bring this along: sample workspaces come with their own routes.",
};

const rooms = readMap();
const unknown = readdirSync("src").find((folder) => !rooms.some(({ name }) => name === folder));
if (unknown) throw new Error(`ARCHITECTURE.md has no row for src/${unknown}/.`);
const fieldFolders = readFieldFolders();
const unplaced = readdirSync("src/screens/field").find(
  (folder) => !fieldFolders.some(({ name }) => name === folder),
);
if (unplaced) throw new Error(`src/screens/README.md doesn't say where ${unplaced}/ stands.`);

export default {
  plugins: ["typescript", "react", "import", "unicorn", "oxc", "promise"],
  categories: { correctness: "error", suspicious: "error" },
  ignorePatterns: ["dist", "node_modules", ".expo"],
  rules: {
    "react/react-in-jsx-scope": "off",
    "react/exhaustive-deps": "error",
    "react/rules-of-hooks": "error",
    "import/no-cycle": "error",
    "typescript/unbound-method": "off",
    "typescript/no-unnecessary-boolean-literal-compare": "off",
    "typescript/no-unsafe-type-assertion": "off",
    "unicorn/consistent-function-scoping": "off",
    "unicorn/no-array-sort": "off",
  },
  overrides: rooms.flatMap((room) => [
    refuse([`${room.folder}/**`], [...arrows(room), ...plainness(room)]),
    ...WIRING.filter((files) => files.startsWith(`${room.folder}/`)).map((files) =>
      refuse([files], arrows(room)),
    ),
    ...(room.name === "screens" ? firstScreen([...arrows(room), SAMPLES]) : []),
  ]),
};

/** Each row of the map that names its imports one by one. "Everything" and the like refuse nothing. */
function readMap() {
  const map = readFileSync("ARCHITECTURE.md", "utf8");
  const rows = map.matchAll(/^\| *\[?`((?:src\/)?([\w-]+))\/`.* \| +(nothing|`.*`) *\|$/gm);
  return Array.from(rows, ([, folder, name, imports]) => {
    const mayImport = [name, "basics", ...Array.from(imports.matchAll(/`([\w-]+)`/g), ([, room]) => room)];
    return { folder, name, mayImport };
  });
}

/** The folders of field work, each with those that it may not import: they stand beside it or above it. */
function readFieldFolders() {
  const readme = readFileSync("src/screens/README.md", "utf8");
  const [, order] = readme.match(/imports only from below: (.*)\.$/m);
  const folders = [];
  for (const floor of order.split("→")) {
    const names = Array.from(floor.matchAll(/`([\w-]+)`/g), ([, name]) => name);
    const reached = [...folders.map(({ name }) => name), ...names];
    folders.push(...names.map((name) => ({ name, refused: reached.filter((other) => other !== name) })));
  }
  return folders;
}

function firstScreen(patterns) {
  const inField = fieldFolders.map(({ name, refused }) => {
    const upwards = {
      regex: `^\\.\\./(${refused.join("|")})/`,
      message: `src/screens/README.md has the order of these folders: ${name} imports only from below.`,
    };
    return refuse([`src/screens/field/${name}/**`], [...patterns, upwards]);
  });
  return [refuse(FIRST_SCREEN, patterns), ...inField];
}

function arrows({ name, mayImport }) {
  const others = rooms.filter((room) => !mayImport.includes(room.name)).map((room) => room.name);
  if (others.length === 0) return [];
  return [
    {
      regex: `^(\\.\\./)+(src/)?(${others.join("|")})/`,
      message: `The map in ARCHITECTURE.md lets ${name} import ${mayImport.slice(1).join(", ")} alone.`,
    },
  ];
}

function plainness({ name }) {
  if (ON_LIBRARIES.includes(name)) return [];
  return [
    {
      regex: name === "field-server" ? "^(?:[^.h]|h[^o])" : "^[^.]",
      message: "This room is plain TypeScript, without a library.",
    },
    {
      regex: "^(\\.\\./)+platform/",
      allowTypeImports: true,
      message: "The phone's services are handed to this room, by the files that WIRING names.",
    },
  ];
}

/** Tests may import anything. */
function refuse(files, patterns) {
  return {
    files,
    excludeFiles: ["**/*.test.ts", "**/*.test.tsx", "**/*.bench.ts"],
    rules: { "no-restricted-imports": ["error", { patterns }] },
  };
}
