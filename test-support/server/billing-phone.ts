import { createObservable } from "../../src/basics/observable";
import {
  createPreviewBillingReads,
  createPreviewBillingService,
  createPreviewFinancialReaders,
  createPreviewFinancialService,
} from "../../src/field/services/preview-money-services";
import { emptyFinancialJournal } from "../../src/requests/financial-journal";
import type { RetainedJournalStore } from "../../src/requests/retained-journal";
import type { SessionSource } from "../../src/requests/session-boundary";
import { openFieldPhone } from "../phone/field-phone";
import { COMPANY, owner } from "../records/money";
import { createBilledCompany } from "./billed-company";

/** The company of the billing desk, with the owner's phone, through which its services are asked. */
export async function openBillingPhone() {
  const company = await createBilledCompany();
  const { desk, seat } = company;
  const changes = createObservable(null);
  const session: SessionSource = { getSnapshot: () => desk.lease, subscribe: changes.subscribe };
  const { store } = openFieldPhone();
  await store.initialize();
  const { pending, admit } = store;
  const deps = { ...company.deps, store: { ...company.deps.store, pending, admit } };
  const member = { companyId: COMPANY, userId: owner.userId };
  const journals = { operation: store.journal(member), billing: store.billingJournal(member) };
  return {
    company,
    deps,
    member,
    session,
    /** Signs the member in anew. The phone learns that the earlier session has ended. */
    signIn(as = owner) {
      seat(as);
      changes.set(null);
    },
    journals,
    finance: createPreviewFinancialService(deps),
    readers: createPreviewFinancialReaders(deps),
    billing: createPreviewBillingService(deps),
    reads: createPreviewBillingReads(deps),
    /** Keeps a request in the phone's journal as its first one, whose outcome is unknown. */
    async keep(protocol: keyof typeof journals, bytes: string) {
      const journal: RetainedJournalStore = journals[protocol];
      await journal.compareAndSet(0, {
        ...emptyFinancialJournal(member),
        revision: 1,
        pending: { bytes, status: "uncertain", attempts: 1 },
      });
    },
  };
}
