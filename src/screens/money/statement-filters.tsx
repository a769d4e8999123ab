import { useState } from "react";
import { validateStatementRange } from "../../money-book/views/statements";
import { AlertText } from "../../ui/frames/alert-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { HalfWidth, SideBySide } from "../../ui/frames/side-by-side";
import { Line, Words } from "../../ui/frames/words";
import { createEntries, type Entries } from "../../ui/kit/entries";
import { EntryText } from "../../ui/kit/entry-fields";
import { FormCard } from "../../ui/kit/form-card";
import { useSnapshotPart } from "../../ui/use-snapshot";

/** Days as typed; an empty one is open. */
export interface StatementDates {
  readonly from: string;
  readonly to: string;
}

export interface StatementFiltersProps {
  entries: Entries<StatementDates>;
  /** What is typed was not applied yet. */
  dirty: boolean;
  /** Why the dates were refused; empty for no reason. */
  error: string;
  apply(): void;
  clear(): void;
}

/** Narrows the activity of a statement to some days. */
export function StatementFilters({ entries, dirty, error, apply, clear }: StatementFiltersProps) {
  return (
    <FormCard title="Filter activity">
      <Words>
        Inclusive posting dates in Manila. Leave blank for all saved history. Current balances always include
        all saved records.
      </Words>
      <SideBySide>
        {DAYS.map(({ entry, name }) => (
          <HalfWidth key={entry}>
            <EntryText
              entries={entries}
              entry={entry}
              label={`${name}\n(YYYY-MM-DD)`}
              accessibilityLabel={`${name} (YYYY-MM-DD)`}
              autoCapitalize="none"
            />
          </HalfWidth>
        ))}
      </SideBySide>
      <AlertText>{error}</AlertText>
      {dirty && <Line>Apply the dates to show matching activity.</Line>}
      <ReceiptAction primary={dirty} onPress={apply}>
        Apply date filter
      </ReceiptAction>
      <ReceiptAction quiet onPress={clear}>
        Show all dates
      </ReceiptAction>
    </FormCard>
  );
}

const DAYS = [
  { entry: "from", name: "From date" },
  { entry: "to", name: "To date" },
] as const;

const ALL_DATES: StatementDates = { from: "", to: "" };

/** The days that a statement shows, and the card that changes them. `read` is called with the days of each change. */
export function useStatementFilter(read: (dates: StatementDates) => void) {
  const [typed] = useState(() => createEntries(ALL_DATES));
  const [applied, setApplied] = useState(ALL_DATES);
  const [error, setError] = useState("");
  const dirty = useSnapshotPart(typed, ({ from, to }) => from !== applied.from || to !== applied.to);

  function apply(dates: StatementDates) {
    try {
      validateStatementRange(dates);
    } catch (refusal) {
      setError(refusal instanceof Error ? refusal.message : "Check the dates.");
      return;
    }
    typed.change(dates);
    setApplied(dates);
    setError("");
    read(dates);
  }
  const entries: Entries<StatementDates> = {
    ...typed,
    change(patch) {
      typed.change(patch);
      setError("");
    },
  };
  return {
    applied,
    /** Whether the typed dates are the applied ones. If not, the activity is hidden, as it is of other days. */
    isApplied: !dirty && error === "",
    card: { entries, dirty, error, apply: () => apply(typed.getSnapshot()), clear: () => apply(ALL_DATES) },
  };
}
