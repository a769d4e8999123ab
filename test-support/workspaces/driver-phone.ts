import { createFieldController } from "../../src/field/controller/field-controller";
import { createFieldEvidence } from "../../src/field/create-field-evidence";
import type { FieldDraft } from "../../src/field/draft";
import type { ActorFacts } from "../../src/money-book/model/snapshots";
import type { CompanySessionLease } from "../../src/session/company-session";
import { assign, draft } from "../../src/trips/rules";
import { eventful, type Happening } from "../moments";
import { openFieldPhone } from "../phone/field-phone";
import { createMemoryPhone } from "../phone/phone";
import { createMemoryStorage, type MemoryStorage } from "../phone/storage";
import { digest, driverLease, fieldState, memoryIntake } from "../records/field";
import { at, driver, office } from "../records/money";
import { draftInput } from "../records/trips";
import { createPhoneDatabase, createFieldStore } from "../server/field-server";
import type { OfficeChange } from "./office-changes";

export const EIGHT_HOURS_MS = 28_800_000;
export const driver2: ActorFacts = { ...driver, userId: "driver-2" };

/** Databases as they are after a first start, which takes longer than a copy. */
const started: { company?: MemoryStorage; phone?: MemoryStorage } = {};

/** A company's server, on its real store, with two trips for each of two drivers. */
export async function startCompany() {
  const trips = [driver, driver2].flatMap(({ userId, companyId }) =>
    ["a", "b"].map((name) => {
      const planned = draft(office, draftInput({ id: `trip-${name}-${userId}` }));
      return assign(planned, office, 1, { userId, companyId, active: true, role: "driver" });
    }),
  );
  const storage = (await started.company?.afterKill()) ?? createMemoryStorage();
  const database = createPhoneDatabase(storage);
  const { server, members } = await createFieldStore({ state: fieldState(trips), database });
  started.company ??= await storage.afterKill();
  members.set(driver2.userId, driver2);
  return {
    intake: memoryIntake(server),
    /** The office plans anew, while its drivers are on the road. */
    plan: (change: OfficeChange) =>
      server.transaction(driver.companyId, driver.userId, ({ state, save }) =>
        save({ ...state, revision: state.revision + 1, ...change(state) }),
      ),
    /** The reports that have arrived. */
    claims: () => server.transaction(driver.companyId, driver.userId, async ({ state }) => state.claims),
  };
}

type Company = Awaited<ReturnType<typeof startCompany>>;

/** A phone with the company's server behind it. Each `start` is a run of the app on what the last one left. */
export async function createDriverPhone({ intake }: Pick<Company, "intake">) {
  const phone = createMemoryPhone();
  phone.clock.advance(Date.parse(at(60)) - phone.clock.now());
  await phone.files.createFile("file:///camera/taken.jpg", Uint8Array.of(0xff, 0xd8, 0xff, 0xe0));
  phone.camera.pictures = ["file:///camera/taken.jpg"];
  const { acquireFieldPhoto, verifyFieldEvidence } = createFieldEvidence(phone);
  let app = openFieldPhone(await started.phone?.afterKill());
  let leases = 0;
  let endRun = () => {};

  const happening: Happening = (moment) => world.happening(moment);

  const world = {
    ...phone,
    happening: (() => {}) as Happening,
    /** Who is signed in at the company's server; null without signal. */
    lease: null as CompanySessionLease | null,
    signIn({ userId }: Pick<ActorFacts, "userId"> = driver) {
      leases += 1;
      const expiresAt = phone.clock.now() + 3_600_000;
      world.lease = { ...driverLease, userId, token: userId, leaseId: `lease-${leases}`, expiresAt };
    },
    takePhoto: eventful(
      { camera: (report: FieldDraft, reportId: string) => acquireFieldPhoto(report, reportId, "camera") },
      happening,
    ).camera,
    verify: verifyFieldEvidence,

    async start() {
      const { store } = app;
      let isOver = false;
      endRun = () => void (isOver = true);
      /** Nothing that a killed run still does reaches its storage or the network. */
      const whileItRuns: Happening = (moment) => (isOver ? new Promise(() => {}) : happening(moment));
      await store.initialize();
      started.phone ??= await app.storage.afterKill();
      const network = eventful(
        {
          download: (companyId: string, token: string) => intake.download(companyId, token),
          fates: intake.fates,
          send: intake.intake,
        },
        whileItRuns,
      );
      const controller = createFieldController(
        {
          store: eventful(store, whileItRuns),
          digest,
          id: phone.crypto.randomUuid,
          now: phone.clock.now,
          lease: () => world.lease,
          download: (lease, token) => network.download(lease.companyId, token),
          fates: ({ companyId, token }, tripIds) => network.fates(companyId, token, tripIds),
          verify: verifyFieldEvidence,
          transport: { send: (wire, token, mode) => network.send(wire.companyId, token, wire, mode) },
        },
        EIGHT_HOURS_MS,
      );
      return { controller, store };
    },
    /** Ends the app where it is; the next run finds what was stored. */
    async kill() {
      endRun();
      const left = await app.storage.afterKill();
      // Thousands of open databases are more than one engine holds.
      await (await app.open()).close();
      app = openFieldPhone(left);
    },
  };
  return world;
}

/** Does something once, when this moment first comes. */
export function onceAt(moment: string, happen: () => void | Promise<void>): Happening {
  let hasHappened = false;
  return (now) => {
    if (hasHappened || now !== moment) return undefined;
    hasHappened = true;
    return happen();
  };
}

export function failingAt(moment: string, failure: unknown = new Error(`Fails ${moment}`)): Happening {
  return onceAt(moment, () => {
    throw failure;
  });
}
