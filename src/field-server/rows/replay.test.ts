import { expect, test } from "vitest";
import { forSeeds, type Random } from "../../../test-support/random";
import { companyEvents } from "../../../test-support/records/big-books";
import { COMPANY } from "../../../test-support/records/money";
import { SAMPLE_BOOK_LIMITS as limits } from "../../money-book/book/limits";
import { MemoryBookState } from "../../money-book/book/memory-book";
import { stepBook } from "../../money-book/book/money-step";
import { CostError } from "../../money-book/cost-error";
import type { MoneyCommand } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import { bookRows } from "./book-rows";
import { HEAD, LoadedBookState, loadPlanned } from "./loaded-book-state";
import { createMemoryRows } from "./replay";
import { stepPlan } from "./step-plan";

/** One job of a company from its first opening to the last payment: every kind of event, and what follows. */
const events = companyEvents(360, { customers: 2, drivers: 2 });

test("a step over rows lets in and refuses what a step over the whole book does, in the same words", () =>
  forSeeds(3, async (random) => {
    const whole = MemoryBookState.empty(COMPANY);
    const rows = createMemoryRows(COMPANY);
    const refusals = new Set<string>();
    for (const [place, event] of events.entries()) {
      for (const asked of [
        changed(random, event, place),
        changed(random, random.pick(events), place),
        event,
      ]) {
        const state = new LoadedBookState(rows.load([HEAD]));
        await loadPlanned(state, stepPlan(asked), rows.load);
        const outcome = outcomeOf(() => stepBook(whole, asked, limits));
        expect(outcomeOf(() => stepBook(state, asked, limits))).toEqual(outcome);
        if (typeof outcome === "string") refusals.add(outcome);
        if (asked !== event) continue;
        const changes = stepBook(state, event, limits)!;
        for (const row of await bookRows(state, changes, rows.load)) rows.write(row);
        whole.commit(changes);
      }
    }
    expect(refusals.size).toBeGreaterThan(30);
  }));

/** What the step says to its caller: what it would write, or why it does not. */
function outcomeOf(step: () => ReturnType<typeof stepBook>) {
  try {
    return step();
  } catch (refusal) {
    if (refusal instanceof CostError) return refusal.message;
    throw refusal;
  }
}

/** The event as it would be posted now, often with the id of something else in one of its members. */
function changed(random: Random, event: MoneyEvent, place: number): MoneyEvent {
  const command: Record<string, unknown> = { ...event.command, requestId: `other-${place}` };
  if ("expectedRevision" in command) command["expectedRevision"] = place;
  const ids = Object.keys(command).filter((name) => name.endsWith("Id") && name !== "requestId");
  if (ids.length > 0 && random.chance(0.5)) {
    command[random.pick(ids)] = random.pick(events).command.requestId;
  }
  if (event.command.kind === "correct-charges") {
    // Version 3 is the one after the job's own corrections. What was paid beyond the new rates is released.
    const rates = event.command.rates.map((rate) => ({ ...rate, ratePesos: String(random.below(90)) }));
    Object.assign(command, { expectedVersion: 3, rates });
  }
  if (random.chance(0.1)) command["requestId"] = random.pick(events).command.requestId;
  return { ...event, at: events[place]!.at, command: command as unknown as MoneyCommand };
}
