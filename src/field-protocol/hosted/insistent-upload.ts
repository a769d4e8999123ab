import type { TimerPorts } from "../../basics/expiry-timer";
import { FieldError } from "../field-error";

export interface InsistentUpload {
  bytes: number;
  /** Sends all of them anew. It fails with `FieldError` when the storage has said no. */
  send(stop: AbortController): Promise<void>;
  /** Asks the storage, in a question of this length. It fails without an answer. */
  look(questionBytes: number): Promise<{ isThere: boolean; tookMs: number }>;
  lookEveryMs: number;
  clock: TimerPorts;
}

/** A short question says nothing of a fast line, and a long one takes too much of a thin one. */
const FIRST_QUESTION_BYTES = 4000;
const SHORT_MS = 3000;
const PHOTO_TO_QUESTION = 32;
/**
 * An upload that moves has at least as much of the line as a question beside it, and all of it between two: it is
 * there when the line could have carried half of its bytes at the speed of the questions.
 */
const OVERDUE_SHARE = 0.6;
/** One more would hold back the phone's other requests. */
const MOST_AT_ONCE = 2;

/**
 * Stores a photo over a line on which connections die unheard: a phone that moves on to the next cell waits for
 * bytes that nobody will ever take. Nothing tells how far an upload has come, so the photo is looked for. One that
 * the line had room for, and that isn't there, is sent once more, while the first goes on: it may move all the
 * same, and would lose all that it had sent.
 */
export async function uploadInsistently({
  bytes,
  send,
  look,
  lookEveryMs,
  clock,
}: InsistentUpload): Promise<void> {
  const underWay: AbortController[] = [];
  let timer: unknown;
  let isOver = false;

  /** What the line could have carried of the latest upload. */
  let room = 0;
  let roomNeeded = bytes * OVERDUE_SHARE;

  async function lookForIt(sendAgain: () => void): Promise<void> {
    let questionBytes = FIRST_QUESTION_BYTES;
    let last = { at: clock.now(), speed: 0 };
    for (;;) {
      await new Promise<void>((resolve) => {
        timer = clock.setTimer(resolve, lookEveryMs);
      });
      const found = await look(questionBytes).catch(() => null);
      if (isOver || found?.isThere) return;
      const at = clock.now();
      const speed = found ? questionBytes / Math.max(1, found.tookMs) : 0;
      // The slower of both ends of this while counts for all of it.
      room += Math.min(last.speed, speed) * Math.max(0, at - last.at);
      last = { at, speed };
      if (!found) continue;
      if (found.tookMs < SHORT_MS && questionBytes * PHOTO_TO_QUESTION < bytes) questionBytes *= 2;
      if (room >= roomNeeded) sendAgain();
    }
  }

  try {
    await new Promise<void>((resolve, reject) => {
      function begin() {
        const stop = new AbortController();
        underWay.push(stop);
        if (underWay.length > MOST_AT_ONCE) underWay.shift()?.abort();
        const beganAt = clock.now();
        send(stop).then(resolve, (failure: unknown) => {
          if (!underWay.includes(stop)) return;
          underWay.splice(underWay.indexOf(stop), 1);
          // What the storage said of one counts for all.
          if (underWay.length === 0 || failure instanceof FieldError) reject(failure);
          else if (clock.now() - beganAt < SHORT_MS) {
            // It has cost little, and the other is as late as before.
            roomNeeded /= 2;
            room = roomNeeded;
          }
        });
      }
      function sendAgain() {
        room = 0;
        // A storage that takes none must not cost the driver's data for ever.
        roomNeeded *= 2;
        begin();
      }
      begin();
      lookForIt(sendAgain).then(resolve, reject);
    });
  } finally {
    isOver = true;
    clock.clearTimer(timer);
    for (const stop of underWay) stop.abort();
  }
}
