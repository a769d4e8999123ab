/**
 * How long a test waits for one thing before it says what did not come. Busy machines take some of it: then the test
 * is slow, and still right. While you work on one, `PATIENCE_MS=5000` shows sooner what is missing.
 */
export const PATIENCE_MS = Number(process.env["PATIENCE_MS"] ?? 90_000);
