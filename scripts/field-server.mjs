// Runs the companies' field server, whose files are TypeScript, as they are. With `--build`, it makes one program of them
// instead, in a folder that needs nothing but Node.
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
  // Its log names places in these files.
  process.setSourceMapsEnabled(true);
  await runnerImport(`./${SERVER}`);
}
