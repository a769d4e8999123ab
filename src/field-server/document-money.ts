import type { AdmissionLink } from "../field-protocol/admission";
import type { MoneyBook } from "../money-book/book/money-book";
import type { EntityValues } from "../money-book/model/records";
import type { FieldMoneyPort } from "./ports";

/** The money of a company whose book was read whole. */
export function documentMoney(book: MoneyBook, links: readonly AdmissionLink[]): FieldMoneyPort {
  return {
    companyId: book.companyId,
    revision: book.revision,
    async event(requestId) {
      const index = book.events.findIndex(({ command }) => command.requestId === requestId);
      const event = book.events[index];
      return event ? { index, maxAtBefore: null, event } : null;
    },
    async entity<Kind extends "charge" | "collection">(kind: Kind, id: string) {
      const records = kind === "charge" ? book.charges : book.collections;
      return (
        (records as readonly EntityValues[Kind][] | undefined)?.find((record) => record.id === id) ?? null
      );
    },
    link: async (by, id) =>
      links.find((link) => (by === "source" ? link.sourceId : link.bookId) === id) ?? null,
    links: async () => links,
    whole: async () => book,
  };
}
