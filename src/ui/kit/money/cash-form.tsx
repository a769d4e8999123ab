/*
 * Collects one record of a driver's cash: first what happened, then the amount or the expense it
 * paid, with date, reference and note. The chosen action decides which fields appear and what the
 * review requires. All edits go through a wrapper around the caller's entries that takes back the
 * verification, so the check has to be ticked after the last change. The caller supplies the
 * expenses on offer, shows the choices and does the review.
 */
import { CASH_ACTIONS } from "../../../money-book/book/limits";
import { formatPesos } from "../../../money-book/money";
import type { UnverifiedExpense } from "../../../money-book/views/driver-cash";
import { driverCashAction, type DriverCashFields } from "../../../requests/source-actions/payments";
import { AlertText } from "../../frames/alert-text";
import { ReceiptAction } from "../../frames/receipt-action";
import { Words } from "../../frames/words";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import { SelectionField } from "../choices/selection-field";
import { resetting, type Entries } from "../entries";
import { EntryCheck, EntrySelection, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { AmountLine } from "./amount-line";
import { cashLabels } from "./cash-labels";
import { AMOUNT, DATE, NOTE, REFERENCE } from "./entry-kinds";

export type CashDraft = Readonly<DriverCashFields>;

/**
 * Hands out a copy each time, so that no draft is the shared empty object itself.
 */
export const emptyCashDraft = (): CashDraft => ({ ...driverCashAction.empty });

export interface CashFormProps {
  entries: Entries<CashDraft>;
  /** The driver's purchases with the company's cash that aren't recorded as paid from it yet. */
  expenses: readonly UnverifiedExpense[];
  /**
   * Closes the fields, the choices and the review button together.
   */
  disabled?: boolean;
  /** Why the entries were refused; empty for no reason. */
  error?: string;
  choose(request: ChoiceRequest): void;
  /**
   * Called without values: the caller reads them from the entries it passed.
   */
  review(): void;
}

/**
 * Made once from the book's own list of actions, which also sets their order. A label is looked up
 * for each.
 */
const ACTIONS = CASH_ACTIONS.map((value) => ({ value, label: cashLabels[value] }));

/** Records what actually happened to the cash that a driver holds for the company. */
export function CashForm(props: CashFormProps) {
  const { expenses, disabled = false, error = "", choose, review } = props;
  // Typing a note after ticking clears `verified`, and the review closes until the user ticks
  // again.
  const entries = resetting(props.entries, { verified: false });
  const action = useSnapshotPart(entries, (draft) => draft.action);
  const isVerified = useSnapshotPart(entries, ({ verified }) => verified);
  // Looked up among the expenses offered now. One that has left the list becomes undefined
  // although the draft keeps its id, so it can't be reviewed as paid.
  const paid = useSnapshotPart(entries, ({ expenseId }) => expenses.find(({ id }) => id === expenseId));
  // An expense record needs its expense to be found, while the other actions don't look at
  // `expenseId`. The amount and the texts don't count here, so an empty amount leaves the button
  // enabled.
  const canReview = isVerified && action !== null && (action !== "expense" || paid !== undefined);
  // Spread into the fields below, so that they all write through the wrapper and share one
  // disabled state.
  const field = { entries, disabled };
  return (
    <FormCard>
      <EntrySelection
        {...field}
        entry="action"
        label="Cash record"
        placeholder="Choose cash record"
        icon="cash"
        title="What happened to the cash?"
        options={ACTIONS}
        // An amount or expense that was entered for one kind must not be recorded as another.
        reset={{ amount: "", expenseId: "" }}
        choose={choose}
      />
      {action === "expense" ? (
        <PaidExpense {...field} expenses={expenses} paid={paid} choose={choose} />
      ) : (
        <EntryText
          {...field}
          entry="amount"
          label={action === "count" ? "Cash counted (PHP)" : "Cash amount (PHP)"}
          {...AMOUNT}
        />
      )}
      {action === "count" && (
        <Words>Count cash today against current records; use today’s Manila date.</Words>
      )}
      <EntryText {...field} entry="date" label="Cash date (YYYY-MM-DD)" {...DATE} />
      <EntryText {...field} entry="reference" label="Cash evidence reference" {...REFERENCE} />
      <Words>
        Reuse the original reference for this actual event. A used reference cannot create a second record.
      </Words>
      <EntryText {...field} entry="note" label="Cash verification note" {...NOTE} />
      <EntryCheck {...field} entry="verified" label="I verified the actual cash and supporting evidence" />
      <AlertText>{error}</AlertText>
      <ReceiptAction primary disabled={disabled || !canReview} onPress={review}>
        Review cash record
      </ReceiptAction>
    </FormCard>
  );
}

/**
 * `entries` has to be the wrapper made by the form and not the caller's store, or choosing another
 * expense would leave the tick in place.
 */
interface PaidExpenseProps extends Pick<CashFormProps, "entries" | "expenses" | "choose"> {
  paid: UnverifiedExpense | undefined;
  disabled: boolean;
}

/** An expense is paid whole: its amount is not entered again. */
function PaidExpense({ entries, expenses, paid, disabled, choose }: PaidExpenseProps) {
  const chooseExpense = () =>
    choose({
      title: "Choose unverified cash payment",
      options: expenses.map((expense) => ({
        value: expense.id,
        label: `${nameOf(expense)} · ${formatPesos(expense.amountCentavos)}`,
      })),
      // Stores the id alone. The amount on the screen is read from the expense, so there is no
      // second copy in the draft that could differ from it.
      choose: (expenseId) => entries.change({ expenseId }),
    });
  return (
    <>
      <SelectionField
        label="Approved company-cash expense"
        value={paid && nameOf(paid)}
        placeholder="Choose approved expense"
        icon="receipt-text-outline"
        refusedAs="expense"
        disabled={disabled}
        onPress={chooseExpense}
      />
      {paid ? (
        <AmountLine label="Verified payment: ">{formatPesos(paid.amountCentavos)}</AmountLine>
      ) : (
        <Words>
          Only approved company-funds expenses for this driver appear. Personal and unpaid claims are
          separate.
        </Words>
      )}
    </>
  );
}

/**
 * Used for the options and for the chosen value, so an expense reads the same in both places.
 */
const nameOf = ({ tripId, description }: UnverifiedExpense) => `${tripId} · ${description}`;
