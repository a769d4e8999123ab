import { useMemo } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import { activeFuelAllocations, fuelAllocationBalance } from "../../money-book/costs/fuel-history";
import type { ExpenseRecord } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { AlertText } from "../../ui/frames/alert-text";
import { Words } from "../../ui/frames/words";
import type { ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { SelectionField } from "../../ui/kit/choices/selection-field";
import { workedOut } from "../sample-workspace/use-sample-book";

export interface FuelSources {
  /** The approved fuel expenses that can be chosen, in the order of the book. */
  sources: readonly ExpenseRecord[];
  /** The chosen expense. */
  source: ExpenseRecord | undefined;
  /** How the expense was split so far; null while its history is inconsistent. */
  split: ReturnType<typeof splitOf> | null;
  /** What the user reads while the history is inconsistent; empty at any other time. */
  unreadable: string;
}

/** The approved fuel expenses, or only those that were ever split. */
export function useFuelSources(
  book: MoneyBook | null,
  sourceId: string,
  { onlySplit = false } = {},
): FuelSources {
  return useMemo(() => {
    const sources = (book?.records ?? []).filter(
      ({ category, status, fuelAllocations }) =>
        category === "fuel" && status === "approved" && (!onlySplit || fuelAllocations !== undefined),
    );
    const source = sources.find(({ id }) => id === sourceId);
    const { figures: split, failed } = workedOut(() => source && splitOf(source));
    const unreadable = failed ? "Fuel records could not be safely read. Preserve this installation." : "";
    return { sources, source, split: split ?? null, unreadable };
  }, [book, sourceId, onlySplit]);
}

const splitOf = (source: ExpenseRecord) => ({
  ...fuelAllocationBalance(source),
  activeLines: activeFuelAllocations(source),
});

/** Says that a link led to an expense which isn't among them. */
export function MissingSource({ isMissing }: { isMissing: boolean }) {
  return (
    <AlertText>
      {isMissing ? "The selected fuel source is no longer eligible. Choose a current approved source." : ""}
    </AlertText>
  );
}

export interface FuelSourceFieldProps extends Pick<FuelSources, "sources" | "source"> {
  words: { label: string; placeholder: string; title: string; none: string };
  disabled: boolean;
  choose(request: ChoiceRequest): void;
  select(sourceId: string): void;
}

export function FuelSourceField(props: FuelSourceFieldProps) {
  const { sources, source, words, disabled, choose, select } = props;
  const nameOf = ({ tripId, amountCentavos }: ExpenseRecord) => `${tripId} · ${formatPesos(amountCentavos)}`;
  const options = () =>
    sources.map((each) => ({ value: each.id, label: `${nameOf(each)} · ${each.description}` }));
  return (
    <>
      <SelectionField
        label={words.label}
        icon="gas-station-outline"
        value={source && nameOf(source)}
        placeholder={words.placeholder}
        hasAmount
        disabled={disabled || sources.length === 0}
        onPress={() => choose({ title: words.title, options: options(), choose: select })}
      />
      {sources.length === 0 && <Words>{words.none}</Words>}
    </>
  );
}
