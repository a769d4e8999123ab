import type { CustomerFacts } from "../../money-book/model/snapshots";
import { recordOptions } from "../../ui/kit/choices/options";
import { receiptCustomers } from "../../workspaces/sample-money/fixtures";
import { SubjectField } from "../sample-workspace/subject-field";
import type { SampleWorkspace } from "../sample-workspace/use-sample-workspace";

export interface CustomerFieldProps {
  workspace: SampleWorkspace;
  words: { label: string; title: string };
  customer: CustomerFacts;
  /** Lists the customers with their ids. */
  showsIds?: boolean;
  select(customerId: string): void;
}

/** Chooses the customer whose money is shown or recorded. */
export function CustomerField({ words, customer, showsIds = false, ...field }: CustomerFieldProps) {
  return (
    <SubjectField
      {...field}
      {...words}
      icon="account-outline"
      value={customer.label}
      placeholder="Choose customer"
      options={showsIds ? OPTIONS_WITH_IDS : OPTIONS}
    />
  );
}

const OPTIONS = recordOptions(receiptCustomers);
const OPTIONS_WITH_IDS = receiptCustomers.map(({ id, label }) => ({ value: id, label: `${label} · ${id}` }));

/** The sample customer with this id, and the first one before any was chosen. */
export const customerOf = (customerId: string): CustomerFacts =>
  receiptCustomers.find(({ id }) => id === customerId) ?? receiptCustomers[0]!;
