import { afterEach, expect, test, vi } from "vitest";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.doUnmock("./build-configuration");
});

test("a released build that people work with claims no lock that a browser lacks", async () => {
  const connected = { enabled: true };
  const cases = [
    { isDevelopment: false, session: undefined, expected: true },
    { isDevelopment: false, session: connected, expected: false },
    { isDevelopment: false, session: { ...connected, browserLock: "no" }, expected: false },
    { isDevelopment: false, session: { ...connected, browserLock: true }, expected: true },
    { isDevelopment: true, session: connected, expected: true },
  ];
  for (const { isDevelopment, session, expected } of cases) {
    vi.resetModules();
    vi.stubGlobal("__DEV__", isDevelopment);
    vi.doMock("./build-configuration", () => ({ buildConfiguration: { session } }));
    expect((await import("./browser-lock")).hasBrowserLock).toBe(expected);
  }
});
