// Opens the app in a browser. `npm start -- --android` and other options go to Expo.
// With `--connected` it is the connected build, over a backend that runs beside it.
import { spawn } from "node:child_process";
import { installPackages, quietEnv, run } from "./install.mjs";

installPackages();
const given = process.argv.slice(2);
const options = given.filter((option) => option !== "--connected");
const env = { ...quietEnv };
if (options.length < given.length) {
  env.PANTROVA_SESSION = "backend/session.json";
  const backend = spawn(process.execPath, ["scripts/backend.mjs"], { stdio: "inherit", env });
  process.on("exit", () => backend.kill());
}
run("npx", ["expo", "start", ...(options.length > 0 ? options : ["--web"])], env);
