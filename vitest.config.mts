import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// Screens are tested as the browser shows them: the .web files first, react-native-web below.
const webFirst = [".web.tsx", ".web.ts", ".web.js", ".tsx", ".ts", ".mjs", ".js", ".json"];
const noIcon = {
  find: /^(@expo\/vector-icons|@?react-native-vector-icons)(\/.*)?$/,
  replacement: at("./test-support/no-icon.ts"),
};
// The bundler gives a file's address, where Vite would run it.
const wasmAddress = { find: /^(.+\.wasm)$/, replacement: "$1?url" };
const slowToLoad = ["react-native-paper", "react-native-web", "react-dom", "@testing-library/react"];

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
    env: { EXPO_OS: "web" },
    server: { deps: { inline: [/react-native/, /expo/] } },
    deps: {
      optimizer: {
        client: {
          enabled: true,
          include: slowToLoad,
          rolldownOptions: { resolve: { extensions: webFirst } },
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
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
};

export default defineConfig({ test: { isolate: false, projects: [plain, screens, browser] } });
