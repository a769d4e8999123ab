// Runs the companies' field server, whose files are TypeScript, as they are.
import { runnerImport } from "vite";

// Its log names places in these files.
process.setSourceMapsEnabled(true);
await runnerImport("./backend/field-server.ts");
