import type { JournalStore } from "../../src/basics/journal-row";
import type { SaveJournal } from "../../src/kept-saves/save-journal";

export interface MemoryJournal<Journal> extends JournalStore<Journal> {
  /** What is stored, as JSON text: a workflow made later reads it as the next run of the app would. */
  text: string | null;
}

export function createMemoryJournal<Journal extends SaveJournal<unknown>>(): MemoryJournal<Journal> {
  const stored = (text: string | null) => (text === null ? null : (JSON.parse(text) as Journal));
  return {
    text: null,
    async read() {
      return stored(this.text);
    },
    async compareAndSet(expectedRevision, next) {
      if ((stored(this.text)?.revision ?? 0) !== expectedRevision) return false;
      this.text = JSON.stringify(next);
      return true;
    },
  };
}
