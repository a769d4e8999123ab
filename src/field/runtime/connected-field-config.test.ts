import { expect, test } from "vitest";
import session from "../../../backend/session.json";
import type { SessionSettings } from "../../session/settings";
import { connectedFieldConfig } from "./connected-field-config";

const { authUrl } = session;

test.each(["https://api.example.com", "https://api.example.com:8443", `${authUrl}/functions/v1/api`])(
  "the company's server is reached with the companies listed at %s",
  (apiOrigin) => {
    const { publishableKey } = session;
    expect(connectedFieldConfig({ ...session, apiOrigin })).toEqual({
      origin: authUrl,
      publishableKey,
      apiOrigin,
    });
  },
);

test.each<Partial<Record<keyof SessionSettings, unknown>>>([
  { enabled: false },
  { enabled: "true" },
  { authUrl: `${authUrl}/` },
  { authUrl: `${authUrl}:443` },
  { authUrl: authUrl.replace("https", "http") },
  { authUrl: "https://example.com" },
  { authUrl: undefined },
  { publishableKey: "secret_1" },
  { publishableKey: 7 },
  { apiOrigin: "https://api.example.com/v1" },
  { apiOrigin: "https://other.supabase.co/functions/v1/api" },
  { apiOrigin: "http://api.example.com" },
  { apiOrigin: undefined },
])("a build with %j is refused", (setting) => {
  const settings = { ...session, ...setting } as SessionSettings;
  expect(() => connectedFieldConfig(settings)).toThrow("forbidden");
});

test("a build without settings is refused", () => {
  expect(() => connectedFieldConfig()).toThrow("forbidden");
});
