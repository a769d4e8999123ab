// Runs the backend on this machine straight from its TypeScript files.
import { runnerImport } from "vite";

await runnerImport("./backend/main.ts");
