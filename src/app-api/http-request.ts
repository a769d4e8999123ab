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
  /** Lets the caller end the request before all of the reply is there. */
  stop?: AbortController;
}

/** Even the slowest mobile connections carry several times as much within a time-out. */
const LEAST_BYTES = 1000;

/**
 * Sends one request and reads its reply, without redirects, cache and cookies. A long reply may take minutes
 * over a slow connection: the time-out begins anew with each piece of it. It also ends a request whose
 * fetcher or body never answers, since not every platform stops reading when a request is aborted.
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
    // The platform's own `json()` says nothing until the reply is complete: this one reports each piece.
    return read(Object.defineProperty(reply, "json", { value: () => readJson(reply, hear) }));
  }

  try {
    hear();
    return await Promise.race([exchange(), silence]);
  } finally {
    clock.clearTimer(timer);
    // Also after an answer: the rest of its body isn't needed.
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

/** The `Authorization` header for a token. A text that can't be a token counts as signed out, and is never sent. */
export function bearer(token: string | null | undefined): string {
  if (!token || !/^[\w.-]{1,8185}$/.test(token)) throw new AccessError("signed_out");
  return `Bearer ${token}`;
}

/** Whether a refusal (status 403) asks for the authenticator first. */
export async function asksForAuthenticator(reply: Response): Promise<boolean> {
  const body: unknown = await reply.json().catch(() => null);
  return isRecord(body) && body["error"] === "mfa_required";
}
