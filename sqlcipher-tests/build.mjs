import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { installPrograms, stop } from "../scripts/install.mjs";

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

/**
 * The command, with the path of the phone's SQLCipher in the variable SQLCIPHER: it is compiled for this machine,
 * once. Undefined when there is no compiler; in CI that is a failure.
 */
export function withSqlCipher(command) {
  if (!canCompile() && process.env.CI) installPrograms("gcc", "libc6-dev", "libssl-dev");
  if (!canCompile()) {
    const advice = "Install gcc and OpenSSL's headers (libssl-dev) to try the phone's SQLCipher.";
    if (process.env.CI) stop(advice);
    console.log(advice);
    return undefined;
  }
  const hash = createHash("sha256")
    .update(readFileSync(`${SOURCE}/sqlite3.c`))
    .update(readFileSync(DRIVER));
  const folder = "node_modules/.cache/sqlcipher";
  const program = `${folder}/${hash.digest("hex").slice(0, 16)}`;
  mkdirSync(folder, { recursive: true });
  const compile = `gcc -w -I ${SOURCE} ${SETTINGS.join(" ")} -o ${program} ${DRIVER} -lcrypto -lm -lpthread`;
  return `${existsSync(program) ? "" : `${compile} && `}SQLCIPHER=${program} ${command}`;
}

function canCompile() {
  const { status } = spawnSync("gcc", ["-E", "-x", "c", "-"], { input: "#include <openssl/evp.h>" });
  return status === 0;
}
