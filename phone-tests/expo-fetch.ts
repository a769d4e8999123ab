import { SharedObject } from "./shared-object";
import type { Surroundings } from "./surroundings";

interface RequestFacts {
  method: string;
  headers: [string, string][];
  redirect: RequestRedirect;
}

/**
 * The native side of the phone's requests. One server answers them all, whatever address they name. It finishes
 * each request, even when the app has ended.
 */
export function createExpoFetch(surroundings: Pick<Surroundings, "server" | "asked">) {
  class NativeResponse extends SharedObject {
    reply = new Response();
    get _rawHeaders() {
      return Array.from(this.reply.headers);
    }
    get status() {
      return this.reply.status;
    }
    get statusText() {
      return this.reply.statusText;
    }
    get url() {
      return this.reply.url;
    }
    get redirected() {
      return this.reply.redirected;
    }
    arrayBuffer() {
      return this.reply.arrayBuffer();
    }
    text() {
      return this.reply.text();
    }
    /** Tells of each part of the body as it comes. */
    async startStreaming() {
      void this.tellBody();
      return null;
    }
    private async tellBody() {
      const reader = this.reply.body?.getReader();
      try {
        for (let next = await reader?.read(); next && !next.done; next = await reader?.read())
          this.emit("didReceiveResponseData", next.value);
        this.emit("didComplete");
      } catch (failure) {
        this.emit("didFailWithError", String(failure));
      }
    }
  }

  class NativeRequest extends SharedObject {
    private readonly stop = new AbortController();
    constructor(private readonly response: NativeResponse) {
      super();
    }
    async start(address: string, facts: RequestFacts, body: Uint8Array<ArrayBuffer> | null) {
      const { server, asked } = surroundings;
      if (!server) throw new Error("Unable to resolve host");
      const url = address.replace(/^https:\/\/[^/]+/, server);
      const reply = fetch(url, { ...facts, body, signal: this.stop.signal });
      asked.push(reply.catch(() => {}));
      this.response.reply = await reply;
    }
    cancel() {
      this.stop.abort();
    }
  }

  return { NativeRequest, NativeResponse };
}
