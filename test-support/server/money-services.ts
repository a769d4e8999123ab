import { json } from "../../src/field-protocol/checks";
import type { FieldClaim } from "../../src/field-protocol/claim";
import type { FieldDownload } from "../../src/field-protocol/download";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../src/field-protocol/limits";
import type { FieldState } from "../../src/field-protocol/state";
import { createFieldFinancialService } from "../../src/field-server/money/financial-service";
import type { FieldServiceDeps } from "../../src/field-server/ports";
import type { MoneyCommand } from "../../src/money-book/model/commands";
import type { MoneyEvent } from "../../src/money-book/model/events";
import { createCompanyGuard } from "../../src/workspaces/sample-company/company-guard";
import { memoryIntake, sealed } from "../records/field";
import { at, COMPANY, driver, office } from "../records/money";
import { createBookedCompany } from "./booked-company";
import {
  createFieldStore,
  createServiceDeps,
  fieldHost,
  leaseOf,
  type FieldDatabase,
  type MoneyMode,
} from "./field-server";

/** The money services of a company. An office user is signed in, until a test seats somebody else. */
export async function createMoneyServices({
  events,
  limits = SAMPLE_FIELD_LIMITS,
  money = fieldHost.money,
  state: fieldWork,
  database,
  changes,
}: {
  /** What is in the book. Without it, the company has one assigned trip, and nobody has reported anything. */
  events?: readonly MoneyEvent[];
  limits?: FieldLimits;
  money?: MoneyMode;
  /** Its field work, in place of the one trip. */
  state?: FieldState;
  /** A database in which the company has worked before. */
  database?: FieldDatabase;
  changes?: Partial<FieldServiceDeps>;
} = {}) {
  const company = events
    ? await createBookedCompany(events, { limits, money })
    : {
        ...(await createFieldStore({
          limits,
          money,
          ...(fieldWork && { state: fieldWork }),
          ...(database && { database }),
        })),
        bookIds: new Map<string, string>(),
      };
  const { store, server, authorize } = company;
  const { deps: all, desk } = createServiceDeps(company);
  const guard = createCompanyGuard(all.session, { authorize }, all.now);
  const deps: FieldServiceDeps = { ...all, store: store.financial, guard, limits, ...changes };
  const service = createFieldFinancialService(deps);
  const intake = memoryIntake(server);
  /** Signs somebody in. The session lasts longer than any test. */
  const seat = (member = office) => {
    desk.lease = leaseOf(member, { expiresAt: Date.parse(at(1e9)) });
  };
  desk.seconds = (Date.parse(events?.at(-1)?.at ?? at(0)) - Date.parse(at(0))) / 1000;
  seat();
  const revision = () =>
    store.financial.transaction(
      COMPANY,
      (snapshot) => ({ result: snapshot.money.revision }),
      () => {},
    );

  /** The text of a request, for the book as it is now. */
  async function request({ kind, ...members }: MoneyCommand | Omit<MoneyCommand, "expectedRevision">) {
    const isRevisioned = "expectedRevision" in members;
    const command = { kind, ...members, ...(isRevisioned && { expectedRevision: await revision() }) };
    return json({ protocol: 1, companyId: COMPANY, command });
  }

  return {
    ...company,
    deps,
    desk,
    service,
    revision,
    request,
    seat,
    /** Has the driver report from their trip. */
    async report(...makers: readonly ((download: FieldDownload) => FieldClaim)[]) {
      const [download] = await intake.download(COMPANY, driver.userId);
      for (const claimOf of makers) {
        await intake.intake(COMPANY, driver.userId, sealed(claimOf(download!)), "post");
      }
    },
    /** Posts the command as the member who is signed in. */
    async post(command: MoneyCommand) {
      const { userId, token } = desk.lease!;
      return service.send(await request(command), userId, token, "post");
    },
    /** Assigns the first trip to its driver once more. Earlier reports then belong to an assignment that is over. */
    reassign: () =>
      server.transaction(COMPANY, office.userId, ({ state, save }) => {
        const [first, ...others] = state.assignments;
        const assignments = [{ ...first!, version: first!.version + 1 }, ...others];
        return save({ ...state, revision: state.revision + 1, assignments });
      }),
    /** Looks at a photo of a report. */
    async look(sourceId: string, photoId: string) {
      const { loaded } = await service.openProof(COMPANY, desk.lease!.token, sourceId, photoId);
      await loaded();
    },
  };
}
