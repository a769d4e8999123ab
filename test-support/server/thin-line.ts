import type { Fetcher } from "../../src/app-api/http-request";
import { startInterval } from "../../src/basics/expiry-timer";
import type { Clock } from "../clock";
import type { Random } from "../random";

/** The size of the headers of each request and each answer. */
const HEADERS_BYTES = 700;
/** How long a connection on which nothing moves is kept. */
const PATIENCE_S = 900;
const STEP_S = 0.25;

interface Transfer {
  bytesLeft: number;
  stillS: number;
  end(failure?: Error): void;
}

export type ThinLine = ReturnType<typeof createThinLine>;

/** A slow mobile line: all messages that are under way share its speed, and some get lost. */
export function createThinLine(clock: Clock, random: Random) {
  const transfers = new Set<Transfer>();
  /** The requests that the server is working on. It works in real time, and not by the test's clock. */
  const atWork = new Set<Promise<unknown>>();
  const line = {
    bytesPerSecond: 50_000,
    isDead: false,
    /** How likely each request, and each answer, is to get lost. */
    lostChance: 0,
    /** Ends all connections, and what was on its way has to begin anew. */
    break() {
      for (const transfer of Array.from(transfers)) transfer.end(new Error("Connection reset"));
    },
    /** Stops all messages that are under way, without an error: so it is when a phone has moved on to the next cell. */
    strand: () => transfers.clear(),
    over:
      (server: Fetcher): Fetcher =>
      async (address, init) => {
        const body = init.body as string | Uint8Array | undefined;
        const bytes = HEADERS_BYTES + (body?.length ?? 0);
        if (random.chance(line.lostChance)) throw new Error("No connection");
        await carry(bytes, init.signal);
        const work = server(address, init);
        atWork.add(work);
        const reply = await work.finally(() => atWork.delete(work));
        if (random.chance(line.lostChance)) await loseAnswer();
        await carry(HEADERS_BYTES + (await reply.clone().arrayBuffer()).byteLength, init.signal);
        return reply;
      },
    /** Waits until the server has answered all requests that reached it. The test's clock must not move before that. */
    async answered() {
      while (atWork.size > 0) await Promise.allSettled(atWork);
    },
    stop: startInterval(pass, STEP_S * 1000, clock),
  };

  function pass() {
    const room = line.isDead ? 0 : (line.bytesPerSecond * STEP_S) / transfers.size;
    for (const transfer of Array.from(transfers)) {
      transfer.bytesLeft -= room;
      transfer.stillS = room === 0 ? transfer.stillS + STEP_S : 0;
      if (transfer.bytesLeft <= 0) transfer.end();
      else if (transfer.stillS > PATIENCE_S) transfer.end(new Error("Connection reset"));
    }
  }

  function carry(bytesLeft: number, signal: AbortSignal | null | undefined): Promise<void> {
    return new Promise((resolve, reject) => {
      const transfer: Transfer = {
        bytesLeft,
        stillS: 0,
        end(failure) {
          transfers.delete(transfer);
          if (failure) reject(failure);
          else resolve();
        },
      };
      transfers.add(transfer);
      signal?.addEventListener("abort", () => transfer.end(new Error("Aborted")));
    });
  }

  /** The phone hears of it at once, or never. */
  async function loseAnswer() {
    if (random.chance(0.5)) throw new Error("Connection reset");
    await new Promise(() => {});
  }
  return line;
}
