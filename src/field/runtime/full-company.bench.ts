import { gunzipSync } from "node:zlib";
import type { Benchmark } from "../../../test-support/benchmark";
import { openFullWorkspace, openNewWorkspace } from "../../../test-support/workspaces/full-workspace";
import { createLateLine } from "../../../test-support/workspaces/late-line";

type Opened = Awaited<ReturnType<typeof openNewWorkspace>>;

/** The server answers in half a second at the most. */
const ANSWER_MS = 700;

/** What the owner's first page reads. */
const open = ({ runtime: { review, finance, today } }: Opened) =>
  Promise.all([review.refresh().then(finance.decisions), today.directory(), today.money()]);

/** Approves one of the deliveries that wait. */
async function approve({ runtime: { review }, lease }: Opened) {
  const next = review
    .getSnapshot()
    .rows.find(({ claim, receipt }) => claim.kind === "delivery" && receipt.review === "needs_review")!;
  await review.confirm(next, lease, [], "The site manager called");
}

/** How many bytes pass the line, both ways, without their headers. */
async function bytesOf({ workspace: { company } }: Opened, work: () => Promise<unknown>): Promise<number> {
  const { fetcher } = company;
  let bytes = 0;
  company.fetcher = async (address, init) => {
    const headers = { ...(init.headers as Record<string, string>), "accept-encoding": "gzip" };
    const reply = await fetcher(address, { ...init, headers });
    const sent = new Uint8Array(await reply.arrayBuffer());
    bytes += sent.length + (init.body as string).length;
    return new Response(gunzipSync(sent), reply);
  };
  await work();
  company.fetcher = fetcher;
  return bytes;
}

async function requestsOf(opened: Opened, work: () => Promise<unknown>): Promise<number> {
  let isDone = false;
  const requestsInARow = createLateLine(opened.workspace, ANSWER_MS);
  const counted = requestsInARow(() => isDone);
  await work();
  isDone = true;
  return counted;
}

/** By what the owner did before they open the app. */
const openings = (measure: typeof bytesOf): Benchmark["runs"] => ({
  "a new company": async function* () {
    const opened = await openNewWorkspace("owner");
    yield () => measure(opened, () => open(opened));
  },
  "a full one, for the first time": async function* () {
    const opened = await openFullWorkspace("owner");
    yield () => measure(opened, () => open(opened));
  },
  "a full one, again": async function* () {
    const opened = await openFullWorkspace("owner");
    await open(opened);
    yield () => measure(opened, () => open(opened));
  },
  "a full one, after an approval": async function* () {
    const opened = await openFullWorkspace("owner");
    await open(opened);
    await approve(opened);
    yield () => measure(opened, () => open(opened));
  },
});

export const benchmarks: Benchmark[] = [
  {
    work: "What the owner's first page reads",
    mustHold: "all of it once, and then what is new: 50,000 take a second over a common mobile line",
    unit: "bytes",
    runs: openings(bytesOf),
  },
  {
    work: "The same over a line that answers late",
    mustHold: "as many as in a new company",
    unit: "requests in a row",
    runs: openings(requestsOf),
  },
];
