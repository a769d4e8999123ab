import { isProjectAddress, isPublishableKey } from "../app-api/hosted-service";
import { sendRequest, type Fetcher } from "../app-api/http-request";
import { isRecord, type UnknownRecord } from "../basics/records";

const PATH = "/functions/v1/driver-setup";

export interface SetupServiceOptions {
  url: string;
  publishableKey: string;
  fetcher: Fetcher;
  newRequestId(): string;
  /** Whether the device says for certain that nothing it sends can arrive. Without it, all is tried. */
  isOffline?: () => Promise<boolean>;
}

/** "no_signal": nothing was sent. "unavailable": nobody can say what became of it. */
export type NoAnswer = "refused" | "no_signal" | "unavailable";

/** Turns a reply and its body into an answer. A body that is no record comes as an empty one. */
type Judge<Answer> = (reply: Response, body: UnknownRecord) => Answer;

/** Asks the endpoint that sets accounts up and helps who cannot sign in. Nobody is signed in yet. */
export function createSetupService(
  purpose: string,
  timeoutMs: number,
  { url, publishableKey, fetcher, isOffline }: SetupServiceOptions,
) {
  if (!isSetupAddress(url) || !isPublishableKey(publishableKey))
    throw new Error(`Invalid ${purpose} configuration`);
  const headers = { apikey: publishableKey, "Content-Type": "application/json" };

  return async <Answer>(body: Record<string, string>, judge: Judge<Answer>): Promise<Answer | NoAnswer> => {
    if (isOffline && (await isOffline())) return "no_signal";
    try {
      const request = { method: "POST" as const, headers, body: JSON.stringify(body), timeoutMs };
      return await sendRequest(fetcher, url, request, async (reply) => {
        if (reply.status === 400 || reply.status === 403) return "refused";
        const answer: unknown = await reply.json().catch(() => null);
        return judge(reply, isRecord(answer) ? answer : {});
      });
    } catch {
      return "unavailable";
    }
  };
}

/** The address is compared as it is written: another spelling of the same one is refused. */
function isSetupAddress(url: string): boolean {
  return URL.canParse(url) && isProjectAddress({ href: url, hostname: new URL(url).hostname }, PATH);
}
