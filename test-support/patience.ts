/**
 * How long a test waits for one thing before it says what did not come. Busy machines take some of it: then the test
 * is slow, and still right.
 */
export const PATIENCE_MS = 90_000;
