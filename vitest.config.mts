import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// Screens are tested as the browser shows them: the .web files first, react-native-web below.
const webFirst = [".web.tsx", ".web.ts", ".web.js", ".tsx", ".ts", ".mjs", ".js", ".json"];
const noIcon = {
  find: /^(@expo\/vector-icons|@?react-native-vector-icons)(\/.*)?$/,
  replacement: at("./test-support/screens/no-icon.ts"),
};
// The bundler gives a file's address, where Vite would run it.
const wasmAddress = { find: /^(.+\.wasm)$/, replacement: "$1?url" };
const slowToLoad = [
  "react-native-paper",
  "react-native-web",
  "react-native-safe-area-context",
  "react-dom",
  "expo-router",
  "expo-router/react-navigation",
  "@testing-library/react",
];
// The router is written for the app's own bundler: it requires React and images, and re-exports types.
const asTheAppIsBundled = {
  resolve: { extensions: webFirst },
  shimMissingExports: true,
  moduleTypes: { ".png": "dataurl" as const },
  output: {
    banner: `import { createRequire } from "node:module"; const require = createRequire(import.meta.url);`,
  },
};

// A slow machine makes a test slow, and never red: only one that hangs ends by time. With more seeds than
// usual (`SEEDS=…`) nobody knows how long they take.
const LONGEST_MS = process.env["SEEDS"] ? 0 : 900_000;

const plain = {
  extends: true as const,
  test: { name: "plain", include: ["{src,backend}/**/*.test.ts"], environment: "node" },
};
const screens = {
  extends: true as const,
  define: { __DEV__: "true" },
  resolve: {
    alias: [{ find: /^react-native$/, replacement: "react-native-web" }, noIcon, wasmAddress],
    mainFields: ["browser", "module", "main"],
    extensions: webFirst,
  },
  test: {
    name: "screens",
    include: ["src/**/*.test.tsx"],
    environment: "happy-dom",
    setupFiles: "./test-support/screens/patience.ts",
    env: { EXPO_OS: "web" },
    server: { deps: { inline: [/react-native/, /expo/] } },
    deps: {
      optimizer: {
        client: {
          enabled: true,
          include: slowToLoad,
          rolldownOptions: asTheAppIsBundled,
        },
      },
    },
  },
};
// Journeys through the exported browser build, in a real Chromium at phone size.
const browser = {
  extends: true as const,
  test: {
    name: "browser",
    include: ["browser-tests/**/*.test.ts"],
    environment: "node",
    // A thread that ends while a browser still talks to it takes the whole run along.
    pool: "forks" as const,
  },
};
// The tests' database engine against the phone's own. Its program is built by `npm test`.
const sqlcipher = {
  extends: true as const,
  test: { name: "sqlcipher", include: ["sqlcipher-tests/**/*.test.ts"], environment: "node" },
};

// The Android build's own JavaScript, on a phone that is made of stand-ins.
const phone = {
  extends: true as const,
  test: { name: "phone", include: ["phone-tests/**/*.test.ts"], environment: "node" },
};

// The field server as it is hosted, over a PostgreSQL of this run's own.
const postgres = {
  extends: true as const,
  test: {
    name: "postgres",
    include: ["{postgres-tests,src/field-server}/**/*.test.ts"],
    globalSetup: "./postgres-tests/cluster.ts",
    setupFiles: "./postgres-tests/setup.ts",
    environment: "node",
  },
};

export default defineConfig({
  test: {
    isolate: false,
    testTimeout: LONGEST_MS,
    hookTimeout: LONGEST_MS,
    // `PATIENCE_MS` of the tests, which can't be imported here.
    expect: { poll: { timeout: 90_000 } },
    // More workers only load the same modules again.
    pool: "threads",
    maxWorkers: "50%",
    projects: [plain, screens, browser, sqlcipher, phone, postgres],
  },
});
