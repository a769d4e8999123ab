import { readdirSync, readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join, normalize } from "node:path";
import { gzipSync } from "node:zlib";
import { chromium } from "playwright-core";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript",
  ".json": "application/json",
  ".css": "text/css",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".ico": "image/x-icon",
  ".ttf": "font/ttf",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
};

export const AS_A_PHONE = { viewport: { width: 412, height: 915 } };

export const launchBrowser = () =>
  chromium.launch({
    executablePath: process.env["CHROMIUM"] ?? "/usr/bin/chromium",
    args: ["--disable-background-networking", "--disable-component-update", "--disable-sync"],
  });

/** How much code comes before the first screen, in bytes as they are sent. */
export function firstCodeBytes(build: string): number {
  const folder = join(build, "_expo/static/js/web");
  const entry = readdirSync(folder).find((file) => file.startsWith("entry-"))!;
  return gzipSync(readFileSync(join(folder, entry))).length;
}

/** How much the letters and icons weigh, which come before it too. */
export function letterBytes(build: string): number {
  const folder = join(build, "assets/dist/glyphs");
  return readdirSync(folder).reduce((sum, file) => sum + readFileSync(join(folder, file)).length, 0);
}

/** The build's files; every other address is a route of the app, and gets its page. */
export async function serveBuild(build: string) {
  const server = createServer((request, response) => {
    const path = normalize(decodeURIComponent(new URL(request.url ?? "/", "http://localhost").pathname));
    const file = extname(path) === "" ? "/index.html" : path;
    readFile(join(build, file)).then(
      (content) =>
        response
          .writeHead(200, {
            "content-type": TYPES[extname(file)] ?? "application/octet-stream",
            // All but the page carry a hash in their names, and never change.
            "cache-control": file === "/index.html" ? "no-cache" : "max-age=31536000, immutable",
          })
          .end(content),
      () => response.writeHead(404).end(),
    );
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const { port } = server.address() as AddressInfo;
  return { address: `http://127.0.0.1:${port}`, close: () => server.close() };
}
