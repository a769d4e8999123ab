import { isRecord } from "../../basics/records";
import type { Digest } from "../checks";
import { ensure } from "../field-error";
import type { AskHosted, HostedQuestion } from "./hosted-calls";

type Lists = Readonly<Record<string, readonly unknown[]>>;
/** By the names of lists: what the fingerprint of a row is made from, or null for the whole row. */
type Marks = Readonly<Record<string, ((row: never) => unknown) | null>>;

interface Report {
  wire: { sha256: string };
  claim: unknown;
  download: unknown;
}

/**
 * The lists that grow for as long as a company is at work and are read at each opening. "answer" stands for an answer
 * that is itself the list. In all of them, a row must never change its place.
 */
const GROWING: Readonly<Record<string, Marks>> = {
  // A report's own text tells of its download, too.
  inbox: {
    answer: ({ wire, claim: _claim, download: _download, ...changing }: Report) => [wire.sha256, changing],
  },
  "dispatch-directory": { trips: null, schedules: null },
  "financial-outcomes": { rows: null },
  "financial-decisions": { answer: null },
  "financial-directory": { trips: null },
  "billing-directory": { trips: null },
  // One row of its own: the account of a customer, which is read again before anything is sent.
  "billing-context": { answer: null },
};

/** How many neighbouring rows share a fingerprint, and are sent again together. Mostly the last ones change. */
const IN_ONE = 25;
const LENGTH = 16;

type Fingerprints = Readonly<Record<string, readonly (string | undefined)[]>>;

interface Told {
  lists: Lists;
  /** Undefined for rows that are new or changed: a phone hashes only those, since hashing all takes its time. */
  fingerprints: Fingerprints;
}

/**
 * Asks for the same answers, and has the server leave out what this phone was told before: over a mobile line
 * all reports of three months take ten seconds, each time that the office opens them. That is remembered until
 * it is forgotten, for as long as whoever was told it may read it.
 */
export function askingForNews(ask: AskHosted, digest: Digest | undefined) {
  let remembered = new Map<string, Told>();

  const askForNews: AskHosted = async <Reply>(operation: string, question: HostedQuestion<Reply> = {}) => {
    const marks = GROWING[operation];
    if (!marks || !digest) return ask(operation, question);
    // An answer that comes once all is forgotten is not remembered either.
    const told = remembered;
    const before = told.get(operation);
    // If no fingerprints can be made, the whole list is asked for.
    const known =
      before &&
      (await fingerprintsOf(before.lists, marks, digest, before.fingerprints).catch(() => undefined));
    if (before && known) before.fingerprints = known;
    return ask(operation, {
      ...question,
      ...(known && { members: { ...question.members, known } }),
      read(reply) {
        told.delete(operation);
        const news = listsIn(reply, marks);
        const lists = inEach(news, (rows, name) => filledIn(rows, before?.lists[name]));
        // If the first row of a group was left out, all of it was: its fingerprint still holds.
        const fingerprints = inEach(news, (rows, name) =>
          (known?.[name] ?? []).map((text, place) => (rows[place * IN_ONE] === null ? text : undefined)),
        );
        told.set(operation, { lists, fingerprints });
        const answer = withLists(reply, lists);
        return question.read ? question.read(answer) : (answer as Reply);
      },
    });
  };
  return {
    ask: askForNews,
    forget() {
      remembered = new Map();
    },
  };
}

/** The answer with null for each row that the phone has, if it said so. */
export async function withoutKnown(
  operation: string,
  answer: unknown,
  known: unknown,
  digest: Digest,
): Promise<unknown> {
  const marks = GROWING[operation];
  if (!marks || !isRecord(known)) return answer;
  const lists = listsIn(answer, marks);
  const current = await fingerprintsOf(lists, marks, digest);
  const news = inEach(lists, (rows, name) => {
    const [has, is] = [known[name], current[name]!];
    const isKnown = (place: number) => Array.isArray(has) && has[place] === is[place];
    return rows.map((row, place) => (isKnown(Math.floor(place / IN_ONE)) ? null : row));
  });
  return withLists(answer, news);
}

function filledIn(rows: readonly unknown[], before: readonly unknown[] = []): readonly unknown[] {
  return rows.map((row, place) => {
    const whole = row ?? before[place];
    ensure(whole, "unavailable");
    return whole;
  });
}

async function fingerprintsOf(
  lists: Lists,
  marks: Marks,
  digest: Digest,
  earlier: Fingerprints = {},
): Promise<Fingerprints> {
  const found: Record<string, readonly string[]> = {};
  for (const [name, rows] of Object.entries(lists)) {
    const markOf = marks[name];
    const fingerprint = async (place: number) => {
      const known = earlier[name]?.[place];
      if (known !== undefined) return known;
      const neighbours = rows.slice(place * IN_ONE, (place + 1) * IN_ONE);
      const text = JSON.stringify(markOf ? neighbours.map((row) => markOf(row as never)) : neighbours);
      return (await digest(text)).slice(0, LENGTH);
    };
    const places = Array.from({ length: Math.ceil(rows.length / IN_ONE) }, (_, place) => place);
    found[name] = await Promise.all(places.map(fingerprint));
  }
  return found;
}

function inEach<Result>(
  lists: Lists,
  work: (rows: readonly unknown[], name: string) => Result,
): Record<string, Result> {
  return Object.fromEntries(Object.entries(lists).map(([name, rows]) => [name, work(rows, name)]));
}

function listsIn(answer: unknown, marks: Marks): Lists {
  if ("answer" in marks) return { answer: Array.isArray(answer) ? answer : [answer] };
  ensure(isRecord(answer), "unavailable");
  return Object.fromEntries(
    Object.keys(marks).map((name) => {
      const rows = answer[name];
      ensure(Array.isArray(rows), "unavailable");
      return [name, rows];
    }),
  );
}

function withLists(reply: unknown, { answer, ...lists }: Lists): unknown {
  if (answer) return Array.isArray(reply) ? answer : answer[0];
  return { ...(reply as object), ...lists };
}
