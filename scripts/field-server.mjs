// Runs the companies' field server straight from its TypeScript files. With `--build`, it bundles them into
// one program instead, in a folder that needs nothing but Node.
import { cpSync } from "node:fs";
import { build, runnerImport } from "vite";

const SERVER = "backend/field-server.ts";
const TABLES = "src/field-server/postgres/sql";
const FOLDER = "dist/field-server";

if (process.argv.includes("--build")) {
  await build({
    configFile: false,
    logLevel: "warn",
    ssr: { noExternal: true },
    build: { ssr: SERVER, outDir: `${FOLDER}/backend`, sourcemap: true, minify: false },
  });
  cpSync(TABLES, `${FOLDER}/${TABLES}`, { recursive: true });
} else {
  // So that its log names lines of the TypeScript files.
  process.setSourceMapsEnabled(true);
  await runnerImport(`./${SERVER}`);
}
