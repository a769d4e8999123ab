import { expect, onTestFinished, test, vi } from "vitest";
import { withMoments } from "../../../test-support/moments";
import { COMPANY, office, setCoverage } from "../../../test-support/records/money";
import { ENTRIES, type EntryName } from "../../../test-support/server/billed-company";
import { openBillingPhone } from "../../../test-support/server/billing-phone";
import { createLine, settle, type Mishap } from "../../../test-support/server/money-requests";
import { until } from "../../../test-support/until";
import type { BillingIntent } from "../../field-protocol/billing-context";
import type { BillingPatch } from "../../field-protocol/billing-draft";
import { json } from "../../field-protocol/checks";
import { FieldError } from "../../field-protocol/field-error";
import { FinancialError } from "../../money-book/financial-error";
import type { OpenWork } from "../../requests/open-work";
import { createFieldBillingAction } from "./billing-action";

const DAY_MS = 86_400_000;

/** An owner's action on their phone. `moment` runs between any two of its steps. */
async function openAction(name: EntryName = "receipt", moment = () => {}) {
  const opened = await openBillingPhone();
  const { reads, billing, finance, journals, member, session } = opened;
  const line = createLine(billing);
  const phone = {
    keeps: async () => {},
    looks: async () => {},
    /** Runs after the records were read, before anything else is asked for. */
    hasRead: async () => {},
    /** An open request of a kind that no money journal holds. */
    otherWork: null as OpenWork | null,
  };
  const journal: typeof journals.billing = {
    async read() {
      await phone.looks();
      return journals.billing.read();
    },
    async compareAndSet(...write) {
      await phone.keeps();
      return journals.billing.compareAndSet(...write);
    },
  };
  let requests = 0;
  const action = createFieldBillingAction(member, ENTRIES[name].intent, {
    reads: withMoments(
      {
        ...reads,
        async context(intent: BillingIntent) {
          const context = await reads.context(intent);
          await phone.hasRead();
          return context;
        },
      },
      moment,
    ),
    journal: withMoments(journal, moment),
    sender: withMoments(line, moment),
    session,
    openWork: async () => phone.otherWork ?? finance.openWork(),
    newRequestId: () => `request-${(requests += 1)}`,
  });
  const shown = () => {
    const { phase, message } = action.getSnapshot();
    return [phase, message];
  };
  return {
    ...opened,
    line,
    phone,
    action,
    shown,
    /** Fills in the form, and asks for the confirmation. */
    async enter(changes: BillingPatch = {}) {
      await action.open();
      action.change({ ...ENTRIES[name].entered, ...changes });
      action.change(name === "application" || name === "charge" ? { reviewed: true } : { verified: true });
      return action.review();
    },
    confirm: () => action.confirm(action.getSnapshot().confirmation!),
  };
}

test("an action is entered, shown with what it changes, and sent once", async () => {
  const { action, enter, confirm, company, journals, shown } = await openAction();
  expect(shown()).toEqual(["idle", "Read current billing records before entering an action."]);
  expect(await enter()).toBe(true);
  const { confirmation } = action.getSnapshot();
  expect(confirmation?.preview).toMatchObject({ before: { received: 0 }, after: { received: 90_000 } });
  expect(await action.confirm({ ...confirmation! })).toBe(false);

  const [first, second] = await Promise.all([confirm(), confirm()]);
  expect([first, second]).toEqual([true, false]);
  expect(action.getSnapshot()).toEqual({
    phase: "completed",
    message: "Original billing action confirmed. Read current statements for balances.",
    pendingProtocol: null,
    context: null,
    draft: null,
    begun: null,
    confirmation: null,
    receipt: expect.objectContaining({ requestId: "request-1", revision: 1 }),
    saved: expect.objectContaining({ preview: confirmation!.preview }),
  });
  expect((await journals.billing.read())?.completed?.bytes).toBe(confirmation?.preview.bytes);
  expect(await company.revision()).toBe(1);
});

test("edits, and what can't be taken, lead back to the form with all that was entered", async () => {
  const { action, enter, shown } = await openAction();
  await enter();
  const { draft } = action.getSnapshot();
  action.backToEdit();
  expect(shown()).toEqual(["editing", "Review again after changes."]);
  expect(action.change({ note: "x".repeat(241) })).toBe(false);
  expect(action.getSnapshot()).toMatchObject({ draft, confirmation: null });

  await action.review();
  expect(action.change({ amount: "" })).toBe(true);
  expect(shown()).toEqual(["editing", "Review the changed details before saving."]);
  expect(await action.review()).toBe(false);
  expect(shown()).toEqual(["editing", "Use plain nonnegative pesos with at most two decimals"]);
  expect(action.getSnapshot()).toMatchObject({
    draft: { amount: "", reference: "OR 1" },
    confirmation: null,
  });
});

test("a refused date is told with the day that it is at the server, and the phone's clock refuses none itself", async () => {
  const clock = vi.spyOn(Date, "now");
  const log = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => [clock, log].forEach((spy) => spy.mockRestore()));
  const { enter, shown } = await openAction();
  const tomorrow = { date: "2027-03-02" };
  const isRight = Date.parse("2027-03-01T12:00:00+08:00");
  clock.mockReturnValue(isRight);
  expect(await enter(tomorrow)).toBe(false);
  const refusal = "Received date cannot be in the future. By the clock, today is 2027-03-01.";
  expect(shown()).toEqual(["editing", refusal]);

  clock.mockReturnValue(isRight + 2 * DAY_MS);
  expect(await enter(tomorrow)).toBe(false);
  expect(shown()).toEqual(["editing", refusal]);
  clock.mockReturnValue(isRight - 2 * DAY_MS);
  expect(await enter()).toBe(true);
});

test("whoever bills behind a server whose clock is far behind learns it, and keeps all that was entered", async () => {
  const log = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const { company, action, enter, confirm, shown } = await openAction();
  await company.enter("charge");
  company.desk.seconds -= 300;
  expect(await enter()).toBe(false);
  expect(shown()).toEqual([
    "editing",
    expect.stringMatching(/^The clock of your company’s server is behind/),
  ]);
  company.desk.seconds += 300;
  expect(await action.review()).toBe(true);
  expect(await confirm()).toBe(true);
});

test("nothing is sent once the records are others than the user has seen", async () => {
  const { company, action, enter, confirm, shown, line } = await openAction();
  for (const happens of [
    () => company.enter("charge"),
    () => company.changeCustomer({ label: "Santos & Sons" }),
  ]) {
    await enter();
    await happens();
    expect(await confirm()).toBe(false);
    expect(shown()).toEqual(["editing", "Records changed. Review the current amounts before saving."]);
  }
  expect(action.getSnapshot()).toMatchObject({
    context: { revision: 1, customer: { label: "Santos & Sons" } },
  });
  expect(line.sent).toEqual([]);
  await action.review();
  expect(await confirm()).toBe(true);
});

test("a colleague's save between two readings costs no entry", async () => {
  const { action, company, phone, confirm, shown, line } = await openAction();
  const saveOnce = (name: EntryName) => {
    phone.hasRead = async () => {
      phone.hasRead = async () => {};
      await company.enter(name);
    };
  };
  await action.open();
  action.change(ENTRIES.receipt.entered);
  action.change({ verified: true });
  saveOnce("charge");
  expect(await action.review()).toBe(true);
  expect(action.getSnapshot()).toMatchObject({ context: { revision: 1 }, draft: { reference: "OR 1" } });

  saveOnce("custody");
  expect(await confirm()).toBe(false);
  expect(shown()).toEqual(["editing", "Records changed. Review the current amounts before saving."]);
  expect([action.getSnapshot().draft, line.sent]).toMatchObject([{ reference: "OR 1" }, []]);
  expect((await action.review()) && (await confirm())).toBe(true);
});

test("whoever was second is led to what is left of their request, and to nothing after a lost answer", async () => {
  for (const isSecond of [true, false]) {
    const { action, company, phone, enter, confirm, line } = await openAction();
    await enter();
    if (!isSecond) line.fail("lost answer");
    phone.keeps = async () => {
      phone.keeps = async () => {};
      if (isSecond) await company.enter("charge");
    };
    expect(await confirm()).toBe(false);
    expect(action.openRefused()).toBe(isSecond);
    expect(action.getSnapshot().phase).toBe(isSecond ? "recovery" : "pending");
    if (!isSecond) continue;
    await action.recovery.look();
    expect(await action.recovery.discard()).toBe(true);
    action.leaveRecovery();
    expect((await enter()) && (await confirm())).toBe(true);
    expect(await company.revision()).toBe(2);
  }
});

test.each<[string, Mishap[], "completed" | "discarded"]>([
  ["a request that never arrived", ["lost"], "completed"],
  ["an answer that was lost", ["lost answer"], "completed"],
  ["a request that a colleague forestalled", [{ answer: new FinancialError("conflict") }], "discarded"],
])("%s is settled in the recovery, and never made anew", async (_name, mishaps, outcome) => {
  const { action, enter, confirm, shown, line, journals, company } = await openAction();
  await enter();
  line.fail(...mishaps);
  expect(await confirm()).toBe(false);
  const pending = "Original save outcome needs checking. Recover it without creating another copy.";
  expect(shown()).toEqual(["pending", pending]);
  expect(await action.open()).toBe(false);
  expect(action.getSnapshot()).toMatchObject({ phase: "pending", pendingProtocol: "billing" });

  expect(await action.recovery.read()).toBe(false);
  expect(action.openRecovery()).toBe(true);
  await settle(action.recovery);
  expect((await journals.billing.read())?.[outcome]).toBeTruthy();
  action.leaveRecovery();
  expect(shown()).toEqual(["idle", "Read current billing records to continue."]);
  expect(await action.open()).toBe(true);
  expect(await company.revision()).toBe(outcome === "completed" ? 1 : 0);
});

test.each(["operation", "review", "dispatch"] as const)(
  "an open request of another kind (%s) comes first: before anything is typed, and without any loss after it",
  async (work) => {
    const { action, enter, confirm, phone, keep, shown, line } = await openAction();
    await enter();
    const { draft, context } = action.getSnapshot();
    phone.keeps = async () => {
      phone.keeps = async () => {};
      if (work === "operation") {
        await keep("operation", json({ protocol: 1, companyId: COMPANY, command: setCoverage() }));
        return;
      }
      phone.otherWork = work;
      throw new FieldError("conflict");
    };
    expect(await confirm()).toBe(false);
    expect(action.getSnapshot()).toMatchObject({ phase: "editing", pendingProtocol: work, draft, context });
    expect(shown()[1]).toMatch(/^Nothing was saved: another save of yours is not confirmed yet\./);

    expect(await action.open()).toBe(false);
    expect(shown()).toEqual([
      "pending",
      "Recover the retained original before starting another financial action.",
    ]);
    expect(action.getSnapshot().pendingProtocol).toBe(work);
    expect(action.openRecovery()).toBe(false);
    expect(line.sent).toEqual([]);
  },
);

test("what could not be kept is not sent, and costs no entry", async () => {
  const { action, enter, confirm, phone, shown, line } = await openAction();
  await enter();
  const { draft } = action.getSnapshot();
  phone.keeps = () => Promise.reject(new Error("The disk is full"));
  expect(await confirm()).toBe(false);
  expect(shown()).toEqual(["editing", expect.stringMatching(/^Nothing was saved: this phone could not/)]);
  expect(line.sent).toEqual([]);
  expect(action.getSnapshot().draft).toEqual(draft);
  phone.keeps = async () => {};
  expect((await action.review()) && (await confirm())).toBe(true);
});

test("records that can't be read on the way to the save cost no entry", async () => {
  const { action, phone, enter, confirm, shown, company } = await openAction();
  await enter();
  const { draft } = action.getSnapshot();
  const loseAnswer = () => {
    phone.hasRead = async () => {
      phone.hasRead = async () => {};
      throw new FinancialError("unavailable");
    };
  };
  for (const step of [confirm, action.review]) {
    loseAnswer();
    expect(await step()).toBe(false);
    expect(shown()).toEqual([
      "editing",
      expect.stringMatching(/^Nothing was saved: the company did not answer/),
    ]);
    expect(action.getSnapshot().draft).toEqual(draft);
  }
  expect(await action.review()).toBe(true);
  expect(action.getSnapshot().refusal).toBeUndefined();
  expect(await confirm()).toBe(true);
  expect(await company.revision()).toBe(1);
});

test("a request that another window has settled meanwhile is not said to be lost", async () => {
  const { enter, confirm, journals, line, phone, shown, company } = await openAction();
  await enter();
  line.fail("lost answer");
  phone.looks = async () => {
    const kept = await journals.billing.read();
    if (!kept?.pending) return;
    const { bytes, attempts } = kept.pending;
    const settled = { revision: kept.revision + 1, pending: null, discarded: { bytes, attempts } };
    await journals.billing.compareAndSet(kept.revision, { ...kept, ...settled });
  };
  expect(await confirm()).toBe(false);
  expect(shown()).toEqual(["error", expect.stringContaining("was checked in another window")]);
  expect(await company.revision()).toBe(1);
});

test("office staff read what only the owner may do as an error", async () => {
  const { action, signIn, member, shown } = await openAction("opening");
  signIn({ ...office, userId: member.userId });
  expect(await action.open()).toBe(false);
  expect(shown()[0]).toBe("error");
});

test("whatever ends the session hides the action at once, and it is sent once in the end", async () => {
  let moment = 1;
  for (let isOver = false; !isOver; moment += 1) {
    let left = Infinity;
    const { action, enter, confirm, signIn, shown, company } = await openAction("receipt", () => {
      left -= 1;
      if (left === 0) signIn();
    });
    left = moment;
    const isDone = (await enter()) && (await confirm());
    isOver = left > 0;
    expect(isDone).toBe(isOver);
    if (isOver) break;
    expect(shown()).toEqual(["locked", "Billing view locked. Retained originals are preserved."]);
    expect(action.getSnapshot()).toMatchObject({ context: null, draft: null, confirmation: null });

    if (!(await action.open())) {
      action.openRecovery();
      await settle(action.recovery);
    } else if ((await company.revision()) === 0) {
      expect((await enter()) && (await confirm())).toBe(true);
    }
    expect(await company.revision()).toBe(1);
  }
  expect(moment).toBeGreaterThan(15);
});

test("a workspace that is left while a request is on its way finds it again", async () => {
  const { action, enter, confirm, shown, line } = await openAction();
  await enter();
  line.fail("lost answer");
  const saving = confirm();
  await until(action, () => action.getSnapshot().phase === "saving");
  action.suspend();
  expect(shown()[0]).toBe("locked");
  expect(await action.open()).toBe(false);
  expect(await saving).toBe(false);
  action.resume();
  expect(shown()).toEqual(["idle", "Read current billing records to continue."]);
  expect(await action.open()).toBe(false);
  expect(shown()[0]).toBe("pending");
  action.dispose();
  action.resume();
  expect(await action.open()).toBe(false);
  expect(shown()[0]).toBe("locked");
});
