import { fuelLineKey } from "../../../money-book/costs/fuel-history";
import type { CostSourceDetail, CostSourceFuel } from "../../../money-book/messages/cost-source";
import { formatPesos } from "../../../money-book/money";
import type { ActionDraftOf } from "../../../requests/source-actions/action-draft";
import { ReceiptAction } from "../../frames/receipt-action";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import { optionsOf } from "../choices/options";
import { SelectionField } from "../choices/selection-field";
import type { Entries } from "../entries";
import { EntrySelection, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { costCategoryLabels, coverageLabels } from "../money-words";
import { NOTE } from "./entry-kinds";

type Reversal = Entries<ActionDraftOf<"reverse-fuel">>;
type Coverage = Entries<ActionDraftOf<"set-coverage">>;

export interface CostActionFieldsProps<Draft = Reversal | Coverage> {
  /** The record that is acted on. */
  detail: CostSourceDetail;
  entries: Draft;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/** Takes back one line of a fuel split, or says whether a trip's costs of one category are all there. */
export function CostActionFields({ entries, ...form }: CostActionFieldsProps) {
  return isReversal(entries) ? (
    <FuelReversal {...form} entries={entries} />
  ) : (
    <CostCoverage {...form} entries={entries} />
  );
}

const isReversal = (entries: Reversal | Coverage): entries is Reversal =>
  entries.getSnapshot().kind === "reverse-fuel";

type FuelLine = CostSourceFuel["lines"][number];

const keyOf = ({ requestId, tripId }: FuelLine) => fuelLineKey(requestId, tripId);
const nameOf = ({ tripId, amountCentavos }: FuelLine) => `${tripId} · ${formatPesos(amountCentavos)}`;

function FuelReversal({ detail, entries, choose, review }: CostActionFieldsProps<Reversal>) {
  const lines = detail.expense?.fuel?.lines ?? [];
  const chosen = useSnapshotPart(entries, ({ allocationRequestId, tripId }) =>
    lines.find((line) => line.requestId === allocationRequestId && line.tripId === tripId),
  );

  function take(key: string) {
    const line = lines.find((each) => keyOf(each) === key);
    if (line) entries.change({ allocationRequestId: line.requestId, tripId: line.tripId });
  }
  const chooseLine = () =>
    choose({
      title: "Choose original allocation",
      options: lines.map((line) => ({ value: keyOf(line), label: nameOf(line) })),
      choose: take,
    });
  return (
    <FormCard>
      <SelectionField
        label="Allocation to reverse"
        value={chosen && nameOf(chosen)}
        placeholder="Choose original allocation"
        icon="undo"
        refusedAs="line"
        hasAmount
        onPress={chooseLine}
      />
      <EntryText entries={entries} entry="reason" label="Correction reason" {...NOTE} />
      <ReceiptAction primary onPress={review}>
        Review fuel correction
      </ReceiptAction>
    </FormCard>
  );
}

const CATEGORIES = optionsOf(costCategoryLabels);
const STATES = optionsOf(coverageLabels);

function CostCoverage({ entries, choose, review }: CostActionFieldsProps<Coverage>) {
  return (
    <FormCard>
      <EntrySelection
        entries={entries}
        entry="category"
        label="Cost category"
        placeholder="Choose category"
        icon="clipboard-check-outline"
        title="Choose cost category"
        options={CATEGORIES}
        // The status was chosen for the category before: another one begins without.
        reset={{ state: "unknown" }}
        choose={choose}
      />
      <EntrySelection
        entries={entries}
        entry="state"
        label="Checklist status"
        placeholder="Choose status"
        icon="check-circle-outline"
        title="Choose checklist status"
        options={STATES}
        choose={choose}
      />
      <EntryText entries={entries} entry="reason" label="Checklist review reason" {...NOTE} />
      <ReceiptAction primary onPress={review}>
        Review cost status
      </ReceiptAction>
    </FormCard>
  );
}
