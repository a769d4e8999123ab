import { requireTeam } from "../src/app-api/team-error";
import { isRecord } from "../src/basics/records";
import { digestOf } from "./secrets";

/** What a reply shows only once. */
const SHOWN_ONCE = ["code", "codes", "secret"];

/** Applies each request once. The same request again gets its first reply, without the secrets in it. */
export function createRequestLog() {
  const replies = new Map<string, { digest: string; reply: unknown }>();
  return {
    async once(requestKey: string, text: string, apply: () => unknown): Promise<unknown> {
      const digest = digestOf(text);
      const earlier = replies.get(requestKey);
      if (earlier) {
        requireTeam(earlier.digest === digest, "conflict");
        return earlier.reply;
      }
      const reply = await apply();
      replies.set(requestKey, { digest, reply: withoutSecrets(reply) });
      return reply;
    },
  };
}

function withoutSecrets(reply: unknown): unknown {
  if (!isRecord(reply) || !("created" in reply)) return reply;
  const kept = Object.entries(reply).filter(([key]) => !SHOWN_ONCE.includes(key));
  return { ...Object.fromEntries(kept), created: false };
}
