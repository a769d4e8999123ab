// Runs the backend of this machine, whose files are TypeScript, as they are.
import { runnerImport } from "vite";

await runnerImport("./backend/main.ts");
