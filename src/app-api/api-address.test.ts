import { expect, test } from "vitest";
import { apiBase, apiUrl } from "./api-address";

test.each([
  ["https://API.pantrova.test/", "https://api.pantrova.test"],
  ["https://api.pantrova.test:8443", "https://api.pantrova.test:8443"],
  ["https://api.pantrova.test:443", "https://api.pantrova.test"],
  ["https://abc123.supabase.co", "https://abc123.supabase.co"],
  ["https://abc123.supabase.co/functions/v1/api", "https://abc123.supabase.co/functions/v1/api"],
  ["https://abc123.supabase.co/functions/v1/api/", undefined],
  ["https://abc123.supabase.co:8443/functions/v1/api", undefined],
  ["https://a.b.supabase.co/functions/v1/api", undefined],
  ["https://supabase.co.pantrova.test/functions/v1/api", undefined],
  ["http://api.pantrova.test", undefined],
  ["https://user@api.pantrova.test", undefined],
  ["https://:secret@api.pantrova.test", undefined],
  ["https://api.pantrova.test/other", undefined],
  ["https://api.pantrova.test/?a", undefined],
  ["https://api.pantrova.test/#a", undefined],
])("the base of %s is %s", (origin, base) => {
  expect(apiBase(origin)).toBe(base);
});

test("where no port is allowed, only the usual one counts as none", () => {
  expect(apiBase("https://api.pantrova.test:8443", { port: false })).toBeUndefined();
  expect(apiBase("https://api.pantrova.test:443", { port: false })).toBe("https://api.pantrova.test");
});

test("an address stays under /v1/", () => {
  const base = "https://abc123.supabase.co/functions/v1/api";
  expect(apiUrl(base, "/v1/companies").href).toBe(`${base}/v1/companies`);
  for (const path of [
    "/v1/../v2",
    "/v1/%2e%2E/v2",
    "/v1/..\\v2",
    "/v2/companies",
    "v1/companies",
    ".evil.test/v1/",
  ])
    expect(() => apiUrl(base, path)).toThrow("Invalid API path");
});
