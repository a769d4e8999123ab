import type { CustomerFacts } from "../../money-book/model/snapshots";
import { SelectionField } from "../../ui/kit/selection-field";
import { receiptCustomers } from "../../workspaces/sample-money/fixtures";
import type { SampleWorkspace } from "../sample-workspace/use-sample-workspace";

export interface CustomerFieldProps {
  workspace: SampleWorkspace;
  words: { label: string; title: string };
  customer: CustomerFacts;
  select(customerId: string): void;
}

/** Whose money it is. Entries that were made for one customer never reach another. */
export function CustomerField({ workspace, words, customer, select }: CustomerFieldProps) {
  const { isOpen, hasEntries, choose } = workspace;
  return (
    <SelectionField
      label={words.label}
      icon="account-outline"
      value={customer.label}
      placeholder="Choose customer"
      disabled={!isOpen || hasEntries}
      onPress={() => choose({ title: words.title, options: OPTIONS, choose: select })}
    />
  );
}

const OPTIONS = receiptCustomers.map(({ id, label }) => ({ value: id, label: `${label} · ${id}` }));

/** The sample customer with this id, and the first one before any was chosen. */
export const customerOf = (customerId: string): CustomerFacts =>
  receiptCustomers.find(({ id }) => id === customerId) ?? receiptCustomers[0]!;
