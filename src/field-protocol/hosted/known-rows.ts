import { isRecord } from "../../basics/records";
import type { Digest } from "../checks";
import { ensure } from "../field-error";
import type { AskHosted, HostedQuestion } from "./hosted-calls";

type Lists = Readonly<Record<string, readonly unknown[]>>;
/** For each list, by its name: the part of a row that its fingerprint is made from, or null for the whole row. */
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
  // The upload's hash stands for the report and its download, which never change.
  inbox: {
    answer: ({ wire, claim: _claim, download: _download, ...changing }: Report) => [wire.sha256, changing],
  },
  "dispatch-directory": { trips: null, schedules: null },
  "financial-outcomes": { rows: null },
  "financial-decisions": { answer: null },
  "financial-directory": { trips: null },
  "billing-directory": { trips: null },
  // This answer is no list and counts as one row: a customer's account, which is read again before anything is sent.
  "billing-context": { answer: null },
};

/**
 * How many neighbouring rows share a fingerprint. When one changes, all of them are sent again; mostly the last
 * rows change.
 */
const IN_ONE = 25;
const LENGTH = 16;

type Fingerprints = Readonly<Record<string, readonly (string | undefined)[]>>;

interface Told {
  lists: Lists;
  /**
   * The fingerprint of each group of rows. Undefined for a new or changed group, which is hashed before the
   * next question: hashing all of them each time would take a phone too long.
   */
  fingerprints: Fingerprints;
}

/**
 * Asks the same questions, but tells the server which rows the phone already has, so that it leaves them out:
 * over a mobile line all reports of three months take ten seconds, each time that the office opens them. The
 * rows are kept until `forget` is called, because the next reader may not see them.
 */
export function askingForNews(ask: AskHosted, digest: Digest | undefined) {
  let remembered = new Map<string, Told>();

  const askForNews: AskHosted = async <Reply>(operation: string, question: HostedQuestion<Reply> = {}) => {
    const marks = GROWING[operation];
    if (!marks || !digest) return ask(operation, question);
    // An answer that arrives after `forget` goes into the old map, so it isn't remembered.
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
        // A group is left out whole or not at all: if its first row was, its fingerprint still holds.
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

/** The answer, with null for each row that the phone has by the fingerprints that it sent. */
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
