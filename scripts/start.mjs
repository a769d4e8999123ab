// Serves the app to a browser, and opens one. With `--connected` it is the connected build, over a
// backend that runs beside it. Other options, such as `npm start -- --android`, go to Expo.
import { spawn } from "node:child_process";
import { createServer } from "node:net";
import { setTimeout } from "node:timers/promises";
import { installPackages, quietEnv } from "./install.mjs";

/** Browsers keep what people enter by address, and the port is a part of it: so it should stay the same. */
const FIRST_PORT = 8081;

installPackages();
// Expo fails where it finds no browser to open. So it is told to open none, and this script does it.
const env = { ...quietEnv, BROWSER: "none" };
const options = process.argv.slice(2).filter((option) => option !== "--connected");
const programs = new Set();

if (process.argv.includes("--connected")) {
  env.PANTROVA_SESSION = "backend/session.json";
  start(["scripts/backend.mjs"]);
}
if (options.length > 0) startExpo(options);
else await serveBrowser();

async function serveBrowser() {
  const port = await freePort(FIRST_PORT);
  const address = `http://localhost:${port}`;
  // Without Expo's menu for phones, which needs a terminal, and its debugger, which it would download.
  Object.assign(env, { EXPO_UNSTABLE_HEADLESS: "1", EXPO_NO_WEB_SETUP: "0" });
  startExpo(["--web", "--port", port], ["ignore", "pipe", "inherit"]).stdout.pipe(process.stdout);
  while (!(await fetch(address).catch(() => undefined))) await setTimeout(100);
  console.log(`\nPantrova is at ${address}. Ctrl+C stops it.`);
  if (port !== FIRST_PORT)
    console.log(
      `Another program has port ${FIRST_PORT}. What you entered there, this address doesn't know: stop that program first to go on with it.`,
    );
  console.log();
  openBrowser(address);
}

function startExpo(parameters, stdio) {
  return start(["node_modules/expo/bin/cli", "start", ...parameters], stdio);
}

/** Starts a program of this project. When one of them ends, all do. */
function start(parameters, stdio = "inherit") {
  const program = spawn(process.execPath, parameters, { env, stdio });
  programs.add(program);
  program.on("exit", (code) => {
    process.exitCode ||= code ?? 0;
    programs.delete(program);
    stopAll("SIGTERM");
    if (programs.size === 0) process.exit();
  });
  return program;
}

for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => stopAll(signal));

function stopAll(signal) {
  for (const program of programs) program.kill(signal);
}

/** The first free port from the given one on: another copy of the app may be running. */
async function freePort(port) {
  const server = createServer();
  const isFree = await new Promise((resolve) => {
    server.once("error", () => resolve(false)).listen(port, () => resolve(true));
  });
  server.close();
  return isFree ? port : freePort(port + 1);
}

function openBrowser(address) {
  const opener = process.env.BROWSER ?? (process.platform === "darwin" ? "open" : "xdg-open");
  spawn(opener, [address], { stdio: "ignore", detached: true })
    .on("error", () => {})
    .unref();
}
