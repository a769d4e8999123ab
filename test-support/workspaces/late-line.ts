import type { ConnectedWorkspace } from "./connected-workspace";

/**
 * Counts how often the app has to wait for the server before something is done. No request is answered until the
 * app can do nothing more without an answer; then all of them are.
 */
export function createLateLine(
  workspace: Pick<ConnectedWorkspace, "service" | "onWay">,
  /** The longest that the server takes for an answer. */
  answerMs = 20,
) {
  const { service } = workspace;
  const aMoment = () => new Promise((resolve) => setTimeout(resolve, answerMs));
  /** What was asked and has no answer yet. */
  let asked: (() => void)[] = [];
  const wait = () => new Promise<void>((answer) => void asked.push(answer));

  /** Waits until the app sends no further requests. */
  async function rest() {
    for (let known = -1; known !== asked.length;) {
      known = asked.length;
      await aMoment();
    }
  }

  /** Holds back every answer from now on. Returns how often the app had to wait until `isDone`. */
  return async function requestsInARow(isDone: () => boolean): Promise<number> {
    service.onWay = (_call, way) => (way === "there" ? wait() : undefined);
    workspace.onWay = (_operation, way) => (way === "there" ? wait() : undefined);
    await rest();
    let count = 0;
    while (!isDone()) {
      const answers = asked;
      asked = [];
      if (answers.length > 0) count += 1;
      for (const answer of answers) answer();
      await rest();
    }
    service.onWay = () => {};
    workspace.onWay = () => {};
    for (const answer of asked) answer();
    return count;
  };
}
