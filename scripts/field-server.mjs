// Runs the companies' field server, whose files are TypeScript, as they are.
import { runnerImport } from "vite";

await runnerImport("./backend/field-server.ts");
