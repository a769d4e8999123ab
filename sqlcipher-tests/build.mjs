import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { spawnSync } from "node:child_process";
import { run } from "../scripts/install.mjs";

const DRIVER = "sqlcipher-tests/sqlcipher.c";
const SOURCE = "node_modules/expo-sqlite/vendor/sqlcipher";

/** What the phone's package sets for its own build. */
const SETTINGS = [
  "SQLITE_HAS_CODEC=1",
  "SQLITE_EXTRA_INIT=sqlcipher_extra_init",
  "SQLITE_EXTRA_SHUTDOWN=sqlcipher_extra_shutdown",
  "SQLCIPHER_CRYPTO_OPENSSL",
  "SQLITE_TEMP_STORE=2",
].map((setting) => `-D${setting}`);

/** Compiles the phone's SQLCipher for this machine, once, and returns the program. Undefined without a compiler. */
export function buildSqlCipher() {
  if (!canCompile() && process.env.CI) installCompiler();
  if (!canCompile()) return undefined;

  const hash = createHash("sha256")
    .update(readFileSync(`${SOURCE}/sqlite3.c`))
    .update(readFileSync(DRIVER));
  const folder = "node_modules/.cache/sqlcipher";
  const program = `${folder}/${hash.digest("hex").slice(0, 16)}`;
  if (!existsSync(program)) {
    mkdirSync(folder, { recursive: true });
    run("gcc", ["-w", "-I", SOURCE, ...SETTINGS, "-o", program, DRIVER, "-lcrypto", "-lm", "-lpthread"]);
  }
  return program;
}

function canCompile() {
  const { status } = spawnSync("gcc", ["-E", "-x", "c", "-"], { input: "#include <openssl/evp.h>" });
  return status === 0;
}

function installCompiler() {
  if (process.getuid?.() !== 0 || !existsSync("/usr/bin/apt-get")) {
    throw new Error("Install gcc and OpenSSL's headers (libssl-dev): every check runs here.");
  }
  run("apt-get", ["-qq", "update"]);
  run("apt-get", ["-qq", "install", "--yes", "gcc", "libc6-dev", "libssl-dev"]);
}
