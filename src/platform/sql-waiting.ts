import { systemTimers, type TimerPorts } from "../basics/expiry-timer";
import { createTurns, type InTurn } from "../basics/turns";
import type { SqlConnection, SqlFiles, SqlValue } from "./ports";

/** A lock may also be freed where nobody tells us: in another window of the browser. */
const RETRY_DELAY_MS = 50;

/**
 * Measures waiting times by a clock that nobody sets. A phone's own clock jumps when the day's first signal
 * corrects it.
 */
const steadyTimers: TimerPorts = { ...systemTimers, now: () => performance.now() };

const BUSY_TIMEOUT = /PRAGMA\s+busy_timeout\s*=\s*(\d+)/gi;
const BEGINS_TRANSACTION = /\bBEGIN\b/i;
const ENDS_TRANSACTION = /\b(COMMIT|ROLLBACK|END)\b/i;

/** An engine that never waits for a lock: while another connection holds it, the engine refuses as busy. */
export type SqlEngine = Omit<SqlFiles, "exclusively">;

/** What the connections to one file have to know of each other. */
interface SharedFile {
  connections: number;
  /** Counts the ends of transactions, so that none is missed between a refusal and the wait for it. */
  locksFreed: number;
  waiting: Set<() => void>;
  /** Transactions that were refused begin in the order they came. */
  inLine: InTurn;
  exclusively: InTurn;
}

/**
 * Lets an engine's connections wait for locks. An engine that waits by itself blocks the thread, or the pool,
 * that the lock's holder needs to finish. So `PRAGMA busy_timeout` isn't passed on to the engine: its time is
 * kept here, and waited for on a promise. A connection without that pragma doesn't wait. The engine gets one
 * call at a time. A batch that is refused as busy is repeated whole: it begins with BEGIN IMMEDIATE, or can
 * be repeated.
 */
export function waitForLocks(engine: SqlEngine, timers: TimerPorts = steadyTimers): SqlFiles {
  const inTurn = createTurns();
  const files = new Map<string, SharedFile>();

  function fileNamed(name: string) {
    let file = files.get(name);
    if (!file) {
      file = {
        connections: 0,
        locksFreed: 0,
        waiting: new Set(),
        inLine: createTurns(),
        exclusively: createTurns(),
      };
      files.set(name, file);
    }
    return file;
  }

  return {
    exists: (name) => inTurn(() => engine.exists(name)),
    remove: (name) =>
      inTurn(async () => {
        if (fileNamed(name).connections > 0) throw new Error(`Close every connection to ${name} first.`);
        await engine.remove(name);
      }),
    async open(name) {
      const file = fileNamed(name);
      const connection = await inTurn(async () => {
        const opened = await engine.open(name);
        file.connections += 1;
        return opened;
      });
      return patientConnection(connection, file, inTurn, timers);
    },
    exclusively: (name, work) => fileNamed(name).exclusively(work),
  };
}

function patientConnection(
  connection: SqlConnection,
  file: SharedFile,
  inTurn: InTurn,
  timers: TimerPorts,
): SqlConnection {
  let patienceMs = 0;
  let closed = false;

  async function call<Result>(sql: string, run: () => Promise<Result>): Promise<Result> {
    const deadline = timers.now() + patienceMs;
    let freedBefore = 0;

    async function attempt() {
      freedBefore = file.locksFreed;
      const result = await inTurn(async () => {
        if (closed) throw new Error("This connection was closed.");
        return run();
      });
      if (ENDS_TRANSACTION.test(sql)) lockFreed(file);
      return result;
    }
    async function waitAndRepeat(refusal: unknown): Promise<Result> {
      const leftMs = deadline - timers.now();
      if (!isBusy(refusal) || leftMs <= 0) throw refusal;
      if (file.locksFreed === freedBefore) await nextChance(file, Math.min(leftMs, RETRY_DELAY_MS), timers);
      return attempt().catch(waitAndRepeat);
    }

    return attempt().catch((refusal: unknown) => {
      // If all who want to begin tried again at once, the one with the lock would hardly get a turn.
      const mustQueue = BEGINS_TRANSACTION.test(sql) && isBusy(refusal) && patienceMs > 0;
      return mustQueue ? file.inLine(() => waitAndRepeat(refusal)) : waitAndRepeat(refusal);
    });
  }

  return {
    exec(batch) {
      const impatient = batch.replace(BUSY_TIMEOUT, (_pragma, milliseconds: string) => {
        patienceMs = Number(milliseconds);
        return "PRAGMA busy_timeout = 0";
      });
      return call(batch, () => connection.exec(impatient));
    },
    execute: (statement, parameters) => call(statement, () => connection.execute(statement, parameters)),
    queryFirst: <Row>(statement: string, parameters?: readonly SqlValue[]) =>
      call(statement, () => connection.queryFirst<Row>(statement, parameters)),
    queryAll: <Row>(statement: string, parameters?: readonly SqlValue[]) =>
      call(statement, () => connection.queryAll<Row>(statement, parameters)),
    cipherVersion: () => call("", () => connection.cipherVersion()),
    close: () =>
      inTurn(async () => {
        if (closed) return;
        await connection.close();
        closed = true;
        file.connections -= 1;
        lockFreed(file);
      }),
  };
}

function lockFreed(file: SharedFile) {
  file.locksFreed += 1;
  const waiting = Array.from(file.waiting);
  file.waiting.clear();
  for (const tryAgain of waiting) tryAgain();
}

function nextChance(file: SharedFile, delayMs: number, timers: TimerPorts) {
  return new Promise<void>((resolve) => {
    const timer = timers.setTimer(tryAgain, delayMs);
    function tryAgain() {
      timers.clearTimer(timer);
      file.waiting.delete(tryAgain);
      resolve();
    }
    file.waiting.add(tryAgain);
  });
}

/** The WebAssembly engine's errors have SQLite's code, the phone's only its message. */
function isBusy(error: unknown) {
  if (!(error instanceof Error)) return false;
  return ("code" in error && error.code === 5) || /database is locked|SQLITE_BUSY/i.test(error.message);
}
