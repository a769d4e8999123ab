// Measures what must stay fast, and prints a table. It is no test: nothing here fails on a slow machine.
import { installPackages, run } from "./install.mjs";

installPackages();
run("npx", ["vitest", "bench", "--run", "--project", "plain"]);
