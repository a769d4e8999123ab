import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import { eventful } from "../../test-support/moments";
import { forSeeds, type Random } from "../../test-support/random";
import {
  BACKUP_CODE,
  CODE,
  createSignInWorld,
  membership,
  PASSWORD,
  type SignInWorld,
} from "../../test-support/sign-in/sign-in";
import type { SessionController } from "./session-controller";
import type { SessionKind } from "./session-snapshot";

const HOUR_S = 3600;
const STEPS = 15;
const MOST_PRESSES = 6;

/** The press that each state's screen names as the way on. */
const WAY_ON: Record<Exclude<SessionKind, "ready">, (app: SessionController) => unknown> = {
  checking: (app) => app.restore(),
  signed_out: (app) => app.signin("email", "ana@office.ph", PASSWORD),
  locked: (app) => (app.getSnapshot().unlock ? app.unlock() : app.restore()),
  challenge: (app) => app.verify(CODE),
  setup_required: (app) => app.enrol(),
  enrol: (app) => app.confirmEnrolment(CODE),
  backup_codes: (app) =>
    app.getSnapshot().backupCodes?.length ? app.finishBackupCodes() : app.issueBackupCodes(),
  recovery_required: (app) => app.settle(),
  unavailable: (app) => app.restore(),
};

/** A phone and its user, to whom everything can happen between any two messages and writes. */
function startDays(random: Random) {
  const world = createSignInWorld({ screenLock: random.chance(0.8) });
  const { service } = world;
  service.memberships = [membership(random.pick(["driver", "owner"]))];
  if (random.chance(0.3)) service.factors = [];
  let isCalm = false;
  let killed = deferred();
  let app = startApp();

  function startApp() {
    let isOver = false;
    const misfortunes: (() => unknown)[] = [
      () => Promise.reject(new Error("Lost")),
      () => Promise.reject(new Error("Lost")),
      () => Promise.reject(new Error("Lost")),
      () => {
        isOver = true;
        killed.resolve();
      },
      () => controller.lock(),
      () => world.pass(random.below(2 * HOUR_S)),
      () => service.endSessions(),
      () => void (service.phoneAheadS = random.below(6 * HOUR_S) - 4 * HOUR_S),
    ];
    const controller = world.start((port) =>
      eventful(port, async () => {
        if (!isOver && !isCalm && random.chance(0.05)) await random.pick(misfortunes)();
        if (isOver) await new Promise(() => {});
      }),
    );
    return controller;
  }

  async function restart() {
    killed = deferred();
    app = startApp();
    await live((controller) => controller.restore());
  }

  /** One press, until it has ended or the app was killed. */
  async function live(press: (controller: SessionController) => unknown): Promise<void> {
    const done = Promise.resolve(press(app)).then(
      () => "done",
      () => "done",
    );
    const end = await Promise.race([done, killed.promise.then(() => "killed")]);
    if (end === "killed") await restart();
    // The account panel asks for a new code by itself.
    else if (app.getSnapshot().codeRefused) await live((controller) => controller.askForNewCode());
  }

  return {
    world,
    live,
    restart,
    app: () => app,
    calm: () => {
      isCalm = true;
      // With the phone's clock ahead, each session ends at once: nobody could get in.
      service.phoneAheadS = Math.min(0, service.phoneAheadS);
    },
  };
}

/** What users do: mostly what the screen names, and at times whatever else there is. */
function nextPress(random: Random, app: SessionController): (app: SessionController) => unknown {
  const { kind } = app.getSnapshot();
  const others: ((next: SessionController) => unknown)[] = [
    (next) => next.getToken(),
    (next) => next.restore(),
    (next) => next.lock(),
    (next) => next.signout(),
    (next) => next.stepUp(),
    (next) => next.cancelStepUp(),
    (next) => next.verify("000000"),
    (next) => next.useBackupCode(BACKUP_CODE),
  ];
  return kind === "ready" || random.chance(0.3) ? random.pick(others) : WAY_ON[kind];
}

/** Whether the user works with a token that the service takes. Where it takes none, workspaces lock the session. */
async function isAtWork(app: SessionController, world: SignInWorld): Promise<boolean> {
  const token = await app.getToken().catch(() => null);
  if (!token) return false;
  try {
    world.service.signedIn(token);
    return true;
  } catch {
    if (app.distrust(token)) return isAtWork(app, world);
    app.lock();
    return false;
  }
}

test("whatever happened, who has the password gets in with the few presses that the screen names", async () => {
  await forSeeds(300, async (random) => {
    const days = startDays(random);
    await days.live((app) => app.restore());
    for (let step = 0; step < STEPS; step += 1) await days.live(nextPress(random, days.app()));
    days.calm();
    if (random.chance(0.5)) await days.restart();

    const states: SessionKind[] = [];
    while (!(await isAtWork(days.app(), days.world))) {
      const { kind } = days.app().getSnapshot();
      states.push(kind);
      expect(states.length, states.join(" > ")).toBeLessThanOrEqual(MOST_PRESSES);
      if (kind !== "ready") await days.live(WAY_ON[kind]);
    }
  });
});
