import { requireTeam } from "../src/app-api/team-error";
import type { KeptState } from "./kept-state";
import { digestOf } from "./secrets";

/** The members of a reply that are left out when it is repeated. */
const SHOWN_ONCE = ["code", "codes", "secret"];

export type RequestLog = ReturnType<typeof createRequestLog>;

/** Applies each request once. The same request again gets its first reply, without the secrets in it. */
export function createRequestLog({ records }: KeptState) {
  const replies = records<{ digest: string; reply: object }>("reply");
  return {
    /** `key` tells the request from all others: by its id, and by its sender where they have signed in. */
    async once(key: readonly string[], text: string, apply: () => object | Promise<object>): Promise<object> {
      const requestId = digestOf(JSON.stringify(key));
      const digest = digestOf(text);
      const earlier = replies.get(requestId);
      if (earlier) {
        requireTeam(earlier.digest === digest, "conflict");
        return earlier.reply;
      }
      const reply = await apply();
      replies.set(requestId, { digest, reply: withoutSecrets(reply) });
      return reply;
    },
  };
}

function withoutSecrets(reply: object): object {
  if (!("created" in reply)) return reply;
  const kept = Object.entries(reply).filter(([key]) => !SHOWN_ONCE.includes(key));
  return { ...Object.fromEntries(kept), created: false };
}
