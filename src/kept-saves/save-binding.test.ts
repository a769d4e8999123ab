import { expect, test } from "vitest";
import { createMemoryJournal } from "../../test-support/sign-in/save-journal";
import { token, USER } from "../../test-support/sign-in/tokens";
import { createObservable } from "../basics/observable";
import { createSessionCatalogueBinding } from "../catalogue/catalogue-binding";
import type { CatalogueJournal } from "../catalogue/catalogue-journal";
import type { CatalogueSaveRequest } from "../catalogue/catalogue-records";
import type { AccessSnapshot } from "../session/access";
import type { SignInSource } from "./live-sign-in";

const OTHER = "10000000-0000-4000-8000-00000000000b";
const company = { companyId: "20000000-0000-4000-8000-00000000000b", companyName: "North", role: "office" };
const result = { recordId: "30000000-0000-4000-8000-000000000001", version: 1 };
const request: CatalogueSaveRequest = {
  requestId: "40000000-0000-4000-8000-000000000001",
  recordId: null,
  expectedVersion: 0,
  definition: { kind: "customer", label: "North Builder", status: "active" },
};
const tokenOf = (sub: string) => token({ sub, aal: "aal2" });

/** A catalogue during whose work somebody else signs in: before or after any one thing that it waits for. */
function openCatalogue() {
  const session = createObservable({ kind: "ready" } as ReturnType<SignInSource["getSnapshot"]>);
  const access = createObservable({ kind: "ready", company } as AccessSnapshot);
  const journal = createMemoryJournal<CatalogueJournal>();
  const server = { stored: null as object | null, saves: 0, tokens: new Set<unknown>(), hasSignal: true };
  let user = USER;
  let momentsLeft = Infinity;

  function signIn(next: string) {
    user = next;
    session.set(session.get());
  }
  async function moment<Result>(work: () => Promise<Result>) {
    if ((momentsLeft -= 1) === 0) signIn(OTHER);
    const answer = await work();
    if ((momentsLeft -= 1) === 0) signIn(OTHER);
    return answer;
  }

  const { controller } = createSessionCatalogueBinding({
    origin: "https://api.pantrova.test",
    userId: USER,
    companyId: company.companyId,
    session: {
      getSnapshot: session.get,
      subscribe: session.subscribe,
      // Without signal, the token has ended and can't be renewed.
      getToken: () => moment(async () => (server.hasSignal ? tokenOf(user) : null)),
      access: { getSnapshot: access.get, subscribe: access.subscribe },
    },
    store: () => ({
      read: () => moment(() => journal.read()),
      compareAndSet: (revision, next) => moment(() => journal.compareAndSet(revision, next)),
    }),
    fetcher: (address, init) =>
      moment(async () => {
        server.tokens.add(new Headers(init.headers).get("authorization"));
        if (address.endsWith("/companies")) return Response.json({ companies: [company] });
        if (address.endsWith("/result")) return Response.json(server.stored);
        server.saves += 1;
        server.stored = { userId: USER, companyId: company.companyId, input: request, result };
        return Response.json(result);
      }),
  });
  return {
    controller,
    server,
    signIn,
    /** Runs the work, during which the sign-in changes at this place. False when the work was over before. */
    async changeAt(place: number, work: () => Promise<void>) {
      momentsLeft = place;
      await work();
      const came = momentsLeft <= 0;
      momentsLeft = Infinity;
      return came;
    },
  };
}

test("whenever the sign-in changes, the work stops, and a save that was made is found again", async () => {
  for (let place = 1, came = true; came; place += 1) {
    const { controller, server, signIn, changeAt } = openCatalogue();
    await controller.restore();
    came = await changeAt(place, () => controller.save(request));
    expect(controller.getSnapshot()).toMatchObject({ kind: came ? "locked" : "confirmed", busy: false });
    await controller.restore();
    expect(controller.getSnapshot().kind).toBe(came ? "blocked" : "confirmed");

    signIn(USER);
    await controller.restore();
    await changeAt(place, () => controller.reconcile());
    signIn(USER);
    await controller.restore();
    await controller.reconcile();
    if (server.stored)
      expect(controller.getSnapshot()).toMatchObject({ kind: "confirmed", entry: { result } });
    else expect(controller.getSnapshot().kind).not.toBe("confirmed");
    expect(server.saves).toBeLessThanOrEqual(1);
    expect(Array.from(server.tokens)).toEqual([`Bearer ${tokenOf(USER)}`]);
  }
});

test("a draft is kept also without signal to renew the sign-in, and sent by nobody", async () => {
  const { controller, server } = openCatalogue();
  await controller.restore();
  server.hasSignal = false;
  await controller.keepDraft(request);
  await controller.save(request);
  expect(controller.getSnapshot().kind).toBe("blocked");
  server.hasSignal = true;
  await controller.restore();
  expect(controller.getSnapshot()).toMatchObject({ kind: "ready", entry: { phase: "draft" } });
  expect(server.saves).toBe(0);
});
