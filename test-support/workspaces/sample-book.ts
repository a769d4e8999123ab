import type { MoneyEvent } from "../../src/money-book/model/events";
import { createLabDatabase } from "../../src/storage/create-lab-database";
import { createExpensePhotos } from "../../src/workspaces/sample-money/create-expense-photos";
import {
  createExpenseController,
  type ExpensePort,
} from "../../src/workspaces/sample-money/expense-controller";
import { expenseCompany } from "../../src/workspaces/sample-money/fixtures";
import { sqlExpensePort } from "../../src/workspaces/sample-money/sql-expense-port";
import { createMemoryPhone } from "../phone/phone";
import { createMemoryStorage } from "../phone/storage";

/** The moment at which a save is lost: before it is retained, before it is committed, or before anybody heard of it. */
export type Loss = "retain" | "commit" | "answer";

export type SampleBook = Awaited<ReturnType<typeof createSampleBook>>;

/** The sample company's book on a phone in memory, with these events in it. */
export async function createSampleBook(...events: MoneyEvent[]) {
  const lab = createLabDatabase(createMemoryStorage());
  const photos = { areThere: true };
  const phone = createMemoryPhone();
  const { acquireExpensePhoto, verifyExpensePhoto } = createExpensePhotos(phone);
  const stored = sqlExpensePort(
    expenseCompany,
    async () => (await lab.database()).db,
    lab.withEncryptedTransaction,
    async (asked) => {
      if (asked.length > 0 && !photos.areThere) throw new Error("Photo unavailable or too large.");
    },
  );
  let loss: Loss | undefined;
  function loseAt(moment: Loss) {
    if (loss !== moment) return;
    loss = undefined;
    throw new Error(`Lost at ${moment}`);
  }
  const port: ExpensePort = {
    read: stored.read,
    async prepare(event, revision) {
      loseAt("retain");
      await stored.prepare(event, revision);
    },
    async commit(event) {
      loseAt("commit");
      await stored.commit(event);
      loseAt("answer");
    },
  };

  /** Saves events as another screen or tab would, each on the revision that it finds. */
  async function post(...added: MoneyEvent[]) {
    for (const { command, ...event } of added) {
      const { revision } = (await stored.read()).book;
      const current = "expectedRevision" in command ? { ...command, expectedRevision: revision } : command;
      await stored.prepare({ ...event, command: current }, revision);
      await stored.commit({ ...event, command: current });
    }
  }
  await post(...events);

  return {
    open: () => createExpenseController(port),
    read: stored.read,
    post,
    photos,
    /** The phone of this book. A test chooses the pictures that its camera gives. */
    phone,
    expensePhotos: {
      acquire: acquireExpensePhoto,
      viewing: { verify: verifyExpensePhoto, drawable: phone.pictures.drawable },
    },
    lab,
    loseNext: (moment: Loss) => void (loss = moment),
  };
}
