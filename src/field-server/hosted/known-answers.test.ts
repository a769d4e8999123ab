/*
 * Compares a phone that keeps what it has read, and asks only for what is new, with a phone that
 * starts empty. Random work changes the company between reads, and the member who asks changes
 * too. The used phone talks over a line that loses and cuts answers, the empty one over a good
 * line. Both reach the same front and services within the process, so their answers may differ
 * only where the line failed.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { forSeeds } from "../../../test-support/random";
import { digest } from "../../../test-support/records/field";
import { actor, COMPANY, office, owner } from "../../../test-support/records/money";
import {
  CUSTOMERS,
  deliverTrips,
  DRIVERS,
  openCompanyServices,
} from "../../../test-support/server/company-services";
import { ORIGIN, PUBLISHABLE_KEY } from "../../../test-support/server/hosted-field";
import { outcomeOf, randomAsk } from "../../../test-support/server/random-asks";
import type { Fetcher } from "../../app-api/http-request";
import { createHostedFieldClient, type HostedFieldClient } from "../../field-protocol/hosted/hosted-client";
import { memoryOf } from "../../money-book/book/memory-book";
import type { CompanySessionLease } from "../../session/company-session";
import { createFieldFront } from "./field-front";

/**
 * The count starts at 10, so there are 140 rounds.
 */
const STEPS = 150;

/** The lists that grow as long as a company is at work. */
const READS: readonly ((phone: HostedFieldClient) => Promise<unknown>)[] = [
  ({ intake }) => intake.inbox(COMPANY, owner.userId),
  ({ dispatch }) => dispatch.directory(),
  ({ financial }) => financial.decisions(),
  ({ financial }) => financial.outcomes(),
  ({ readers }) => readers.directory(),
  ({ billingReads }) => billingReads.directory(),
  ...CUSTOMERS.map(
    (sourceId) =>
      ({ billingReads }: HostedFieldClient) =>
        billingReads.context({ kind: "allocate-receipt", sourceId }),
  ),
];

test("a phone that is told the news alone knows what one knows that is told everything", async () => {
  // Failures are part of this test, so what is logged about them stays out of its output.
  for (const kind of ["warn", "error"] as const) {
    const log = vi.spyOn(console, kind).mockImplementation(() => {});
    onTestFinished(() => log.mockRestore());
  }
  await forSeeds(1, async (random) => {
    const company = await openCompanyServices("rows");
    await deliverTrips(company);
    let member = owner;
    // No sign-in is checked here. `member` is read at each request, so a change of member below
    // also changes whom the front serves.
    const front = createFieldFront({
      onboard: async () => ({ fieldRows: "added" }),
      async request(token, companyId) {
        const { planner: dispatch, service: financial } = company;
        return { ...company, dispatch, financial, session: { ...member, token, companyId } } as never;
      },
    });
    const server: Fetcher = async (address, init) => front.request(address.split("/functions/v1")[1]!, init);
    /**
     * Loses some answers, cuts others short, and sometimes asks as if the server were an older version, which
     * overlooks what the phone says it knows.
     */
    const overBadLine: Fetcher = async (address, init) => {
      // The server has done its work before an answer is lost, so it may have told news that the
      // phone never got. About 0.9 × 0.9 = 81 % of the answers arrive whole.
      const { known: _known, ...asked } = JSON.parse(init.body as string) as { known?: unknown };
      const isOther = random.chance(0.1);
      const reply = await server(address, isOther ? { ...init, body: JSON.stringify(asked) } : init);
      if (random.chance(0.1)) throw new Error("No signal");
      const text = await reply.text();
      return new Response(random.chance(0.1) ? text.slice(0, random.below(text.length)) : text, reply);
    };
    const phone = (fetcher: Fetcher) =>
      createHostedFieldClient({
        origin: ORIGIN,
        publishableKey: PUBLISHABLE_KEY,
        fetcher,
        // Read anew at each use: one phone passes from member to member, and what it keeps of one
        // must not show in the answers to the next.
        lease: () => ({ companyId: COMPANY, token: member.userId }) as CompanySessionLease,
        sleep: async () => {},
        digest,
      });
    // Lives through all rounds, while its counterpart is made anew for each read.
    const used = phone(overBadLine);

    for (let n = 10; n < STEPS; n += 1) {
      const now = await company.store.financial.transaction(
        COMPANY,
        async ({ state, money }) => ({ result: { random, n, state, book: memoryOf(await money.whole()) } }),
        () => {},
      );
      company.desk.seconds = n * 100;
      await outcomeOf(() => randomAsk(now)(company));
      member = random.pick([owner, office, actor("office", { aal: "aal1" }), ...DRIVERS]);
      company.seat(member);
      // The member may have no right to this read; the refusal must then be the same for both
      // phones.
      const read = random.pick(READS);
      // The first two are of one phone: either answer can come first.
      const answers = await Promise.all(
        [used, used, phone(server)].map((each) => outcomeOf(() => read(each))),
      );
      // The last answer is the empty phone's.
      const whole = answers.pop();
      for (const answer of answers) if (JSON.stringify(answer) !== LOST) expect(answer).toEqual(whole);
    }
  });
});

/**
 * The one difference allowed: a phone may say that it got no answer, but not give an outdated one.
 */
const LOST = JSON.stringify({ refusal: "unavailable" });
