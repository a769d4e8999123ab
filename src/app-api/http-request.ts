import { systemTimers, type TimerPorts } from "../basics/expiry-timer";
import { isRecord } from "../basics/records";
import { AccessError } from "./access-error";

/** What a request needs of `fetch`. */
export type Fetcher = (address: string, init: RequestInit) => Promise<Response>;

export interface HttpRequest {
  method?: "GET" | "HEAD" | "POST" | "PUT" | "DELETE";
  headers: Record<string, string>;
  body?: string | Uint8Array<ArrayBuffer>;
  /** How long the server may be silent: before its reply, and between any two pieces of `LEAST_BYTES` of it. */
  timeoutMs: number;
  clock?: TimerPorts | undefined;
  /** Ends the request when its sender knows enough. */
  stop?: AbortController;
}

/** The slowest mobile lines carry several times as much within a time-out. */
const LEAST_BYTES = 1000;

/**
 * Sends one request and reads its reply. Redirects fail it, no cache sees it, and no cookie goes
 * with it. Over a slow line a long reply takes minutes: it is waited for as long as more of it comes.
 * It fails in time even when the fetcher or the body never answers: not every platform ends the
 * reading of a body whose request was aborted.
 */
export async function sendRequest<Result>(
  fetcher: Fetcher,
  address: URL | string,
  { timeoutMs, clock = systemTimers, stop = new AbortController(), ...init }: HttpRequest,
  read: (reply: Response) => Promise<Result>,
): Promise<Result> {
  let timer: unknown;
  let hear = () => {};
  const silence = new Promise<never>((_, reject) => {
    hear = () => {
      clock.clearTimer(timer);
      timer = clock.setTimer(() => reject(new Error("The server did not answer in time.")), timeoutMs);
    };
  });

  async function exchange() {
    const reply = await fetcher(String(address), {
      ...init,
      redirect: "error",
      cache: "no-store",
      credentials: "omit",
      signal: stop.signal,
    });
    hear();
    // The platforms' own reading tells nothing before it is done.
    return read(Object.defineProperty(reply, "json", { value: () => readJson(reply, hear) }));
  }

  try {
    hear();
    return await Promise.race([exchange(), silence]);
  } finally {
    clock.clearTimer(timer);
    // Also after an answer: what was not read of its body is not wanted any more.
    stop.abort();
  }
}

async function readJson({ body }: Response, hear: () => void): Promise<unknown> {
  const decoder = new TextDecoder();
  const reader = body?.getReader();
  let text = "";
  let newBytes = 0;
  for (let next = await reader?.read(); next && !next.done; next = await reader?.read()) {
    newBytes += next.value.length;
    if (newBytes >= LEAST_BYTES) {
      newBytes = 0;
      hear();
    }
    text += decoder.decode(next.value, { stream: true });
  }
  return JSON.parse(text + decoder.decode());
}

/** The `Authorization` header of a token. A token of another form is no token, and is never sent. */
export function bearer(token: string | null | undefined): string {
  if (!token || !/^[\w.-]{1,8185}$/.test(token)) throw new AccessError("signed_out");
  return `Bearer ${token}`;
}

/** Whether a refusal (status 403) asks for the authenticator first. */
export async function asksForAuthenticator(reply: Response): Promise<boolean> {
  const body: unknown = await reply.json().catch(() => null);
  return isRecord(body) && body["error"] === "mfa_required";
}
