/*
 * Lets one screen play two roles over the same sample book: a driver submits expense claims, and
 * the office picks a pending one from the queue and approves or refuses it. Both roles write into
 * one shared draft, in which the claim fields and the review fields lie side by side, so a change
 * of role discards neither half. The claims are read from the book for the actor of the current
 * role, and the claim under review is found in them by the id in the draft. Both submit and decide
 * hand a command builder to the workspace's save. A request that was kept is summed up from its
 * own command where the current role may see it.
 */
import { useMemo, useState } from "react";
import { manilaDate } from "../../basics/dates";
import { requireNewExpense } from "../../field-protocol/claim";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { CommandKind } from "../../money-book/model/commands";
import { isEventOf, type MoneyEvent } from "../../money-book/model/events";
import type { ExpenseRecord } from "../../money-book/model/records";
import { visibleExpenses } from "../../money-book/views/trip-expenses";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { SegmentedChoice } from "../../ui/frames/segmented-choice";
import { Line, Words } from "../../ui/frames/words";
import { useRoles } from "../../ui/theme/scheme";
import { useSnapshotPart } from "../../ui/use-snapshot";
import {
  expenseTrip,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";
import { Answer, SampleScreen } from "../sample-workspace/sample-screen";
import { workedOut } from "../sample-workspace/use-sample-book";
import { differs, useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { EvidenceDraft } from "./evidence-draft";
import { emptyExpenseDraft, ExpenseForm, type ExpenseDraft } from "./expense-form";
import { ClaimCount, ExpenseQueue } from "./expense-queue";
import { ExpenseReview, noReview, type ClaimReview } from "./expense-review";
import { ExpenseSummary, fundingLabels } from "./expense-summary";
import { ExpenseTotals } from "./expense-totals";
import { FuelCommandSummary } from "./fuel-summaries";
import { SampleEvidence } from "./sample-evidence";

type Role = "entry" | "office";

/** The entries of both roles: each finds its own again when the screen comes back to it. */
type Draft = ExpenseDraft & ClaimReview;

/** A driver claims expenses, and the office decides them, on one screen. */
export function ExpenseWorkspace() {
  const { due, liveText } = useRoles();
  const [role, setRole] = useState<Role>("entry");
  // Set by EvidenceDraft while it works on a photo, and passed on to useSampleWorkspace, which
  // could not otherwise know of work that it didn't start.
  const [isPhotoBusy, setPhotoBusy] = useState(false);
  // A change of role doesn't reset this. The totals are hidden in the driver role and are open
  // again when the office role returns.
  const [areTotalsShown, showTotals] = useState(false);
  /** A new object for each press that opens a review, so that the page scrolls to the claim. */
  const [opening, setOpening] = useState({});
  const isOffice = role === "office";
  // Neither submit nor decide builds an "allocate-fuel" command, yet the kind is listed here, and
  // OriginalSummary has a branch that shows such a request.
  const workspace = useSampleWorkspace({
    emptyDraft: (): Draft => ({ ...emptyExpenseDraft(), ...noReview }),
    kinds: ["submit", "review", "allocate-fuel"],
    reviewFailed: "Check the expense details.",
    isBusy: isPhotoBusy,
    // In a review, the note is the only entry that leaving would lose.
    hasEntries: (draft, empty) => differs({ ...draft, ...noReview, note: draft.note }, empty),
    // A review or a fuel split names only the review fields to empty, so a claim that is half
    // typed in the driver role isn't among them. A submit names nothing of its own.
    emptiedBy: ({ command }) => (command.kind === "submit" ? undefined : noReview),
  });
  const { phase, book, freeBook, isBusy, form, choose } = workspace;
  const { entries, disabled, error } = form;
  // The office sees any original request, the driver only a submit. The narrowed value also
  // replaces the one in the workspace object given to SampleScreen, so both agree. With a retained
  // review, for example, the driver role gets null here, and the text in ELSEWHERE for that kind
  // points to Office review.
  const original = isOffice || workspace.original?.command.kind === "submit" ? workspace.original : null;
  // The read runs inside workedOut, so a book that can't be read sets the failed flag, which
  // becomes the unreadable message, and doesn't break the render. Without a book there are no
  // claims, and neither the queue nor the driver's own list is drawn.
  const { figures: claims, failed } = useMemo(
    () =>
      workedOut(() => book && visibleExpenses(book, isOffice ? sampleExpenseOffice : sampleExpenseDriver)),
    [book, isOffice],
  );
  const reviewedId = useSnapshotPart(entries, (draft) => draft.reviewedId);
  // The record is looked up again in the current claims and never copied into the draft, so its
  // version and status are those of the latest read. As soon as the claim is no longer pending,
  // this is undefined and the review closes, even though the draft still holds the id.
  const underReview = claims?.find(({ id, status }) => id === reviewedId && status === "pending");

  // The draft stays as it is, so a half typed claim or an open review is still there on return.
  // The role control is disabled while the workspace is busy, which keeps the role from changing
  // in the middle of a save.
  function changeRole(next: Role) {
    setRole(next);
    // An empty change clears the refusal, which was meant for the other role.
    entries.change({});
  }
  // The workspace calls the builder with the draft and a request id. It returns the actor, trip
  // and command, or null when there is nothing complete to save.
  const submit = () =>
    workspace.save((draft, { requestId }) => {
      const { tripId, category, amountPesos, incurredDate, description, paymentClaim, attachments } = draft;
      const trip = expenseTrip(tripId);
      // The day is worked out at the moment of the press, not when the form was opened, so a form
      // left open past midnight is checked against the new day.
      requireNewExpense(draft, manilaDate(Date.now()));
      // The draft can hold both as unset, but the command needs them. This also narrows their
      // types for the claim below.
      if (!category || !paymentClaim) return null;
      // The fields are picked by name because the draft also carries the review fields, such as
      // reviewedId and decision, which don't belong in a submit command.
      const claim = { tripId, category, amountPesos, incurredDate, description, paymentClaim, attachments };
      return { actor: sampleExpenseDriver, trip, command: { kind: "submit", requestId, ...claim } };
    });
  const decide = () =>
    workspace.save(({ note, decision, viewedIds }, { requestId }) => {
      // The claim may have stopped being pending since it was opened. Then there is no record to
      // decide on, and no command is built.
      if (!underReview || !decision) return null;
      // The version is that of the record on the screen. A decision made while version 3 was shown
      // names 3 as expected, so it can be told apart from one made on a later state.
      const { id: expenseId, version: expectedVersion } = underReview;
      // With no viewed photos this is false, and spreading false adds nothing, so the command has
      // no viewedAttachmentIds key at all instead of an empty list.
      const viewed = viewedIds.length > 0 && { viewedAttachmentIds: viewedIds };
      return {
        actor: sampleExpenseOffice,
        command: { kind: "review", requestId, expenseId, expectedVersion, decision, note, ...viewed },
      };
    });
  return (
    <SampleScreen
      workspace={{ ...workspace, original }}
      words={WORDS}
      messageStyle={{ color: phase === "uncertain" || phase === "blocked" ? due : liveText }}
      head={
        <>
          <SegmentedChoice
            label="Role"
            options={ROLES}
            value={role}
            disabled={isBusy}
            onChange={changeRole}
          />
          <Words>
            {isOffice ? "Sample office · Company expense review" : "Sample driver · Your own expense claims"}
          </Words>
        </>
      }
      original={book && original && <OriginalSummary book={book} event={original} />}
      unreadable={failed ? "Expense records could not be safely read. Preserve this installation." : ""}
    >
      {isOffice && freeBook && (
        <ReceiptAction onPress={() => showTotals(!areTotalsShown)}>
          {areTotalsShown ? "Hide trip expense totals" : "Show trip expense totals"}
        </ReceiptAction>
      )}
      {isOffice && freeBook && areTotalsShown && (
        <ExpenseTotals book={freeBook} actor={sampleExpenseOffice} choose={choose} />
      )}
      {!isOffice && (
        <ExpenseForm {...form} submit={submit}>
          <EvidenceDraft
            entries={entries}
            disabled={disabled}
            isBusy={isPhotoBusy}
            busyChanged={setPhotoBusy}
          />
        </ExpenseForm>
      )}
      {isOffice && underReview && (
        <Answer to={opening}>
          <ExpenseReview record={underReview} {...{ entries, disabled, error }} confirm={decide} />
        </Answer>
      )}
      {claims && isOffice && (
        <ExpenseQueue
          records={claims}
          {...{ underReview, disabled, choose }}
          review={(id) => {
            setOpening({});
            // The review fields are reset first and the id is set after them; in the other order
            // the reset would wipe the id. The note, decision and viewed photos of one claim
            // therefore never carry over to the next.
            entries.change({ ...noReview, reviewedId: id });
          }}
        />
      )}
      {claims && !isOffice && <OwnClaims claims={claims} />}
    </SampleScreen>
  );
}

/** Newest first. */
function OwnClaims({ claims }: { claims: readonly ExpenseRecord[] }) {
  // The copy is needed because reverse() works in place. The claims are a memoised list, and
  // reversing that list itself would flip its order again with each render.
  const newestFirst = [...claims];
  newestFirst.reverse();
  return (
    <>
      <ClaimCount count={claims.length} />
      {claims.length === 0 && (
        <Words>No local expense claims yet. Submit sample details to try office review.</Words>
      )}
      {newestFirst.map((record) => (
        <Card key={record.id}>
          <ExpenseSummary record={record} />
        </Card>
      ))}
    </>
  );
}

/**
 * Shows a request from its command, by kind. A kind without a branch here draws nothing.
 */
function OriginalSummary({ book, event }: { book: MoneyBook; event: MoneyEvent }) {
  if (isEventOf(event, "allocate-fuel")) return <FuelCommandSummary command={event.command} />;
  if (isEventOf(event, "review")) {
    const { decision, expenseId, note } = event.command;
    // A review command carries only the id of its expense, so the details come from the book. If
    // the record isn't there, the line with the decision still appears.
    const record = book.records.find(({ id }) => id === expenseId);
    return (
      <>
        <Line>{`${decision} · ${expenseId} · ${note}`}</Line>
        {record && <ExpenseSummary record={record} />}
      </>
    );
  }
  if (!isEventOf(event, "submit")) return null;
  // A submit is shown from the command alone, without a lookup in the book. The amount is in pesos
  // as entered, so it doesn't go through formatPesos, which takes centavos.
  const { amountPesos, tripId, category, incurredDate, paymentClaim, description, attachments } =
    event.command;
  return (
    <>
      <Line strong>{`${amountPesos} PHP · ${tripId} · ${category}`}</Line>
      <Line>{`${incurredDate} · ${fundingLabels[paymentClaim]}`}</Line>
      <Line>{description}</Line>
      <SampleEvidence photos={attachments ?? []} />
    </>
  );
}

const ROLES: readonly { value: Role; label: string }[] = [
  { value: "entry", label: "Expense entry" },
  { value: "office", label: "Office review" },
];

const OWNER_REQUEST = "An owner request needs recovery in its original workspace.";
const COLLECTION_REQUEST = "A collection request needs recovery. Open its original collection workspace.";
/**
 * This speaks to someone in the driver role, the only role in which the screen holds an original
 * request back.
 */
const OFFICE_REQUEST =
  "An office request needs recovery. Switch to Office review to inspect the original request.";

/**
 * The type asks for a text for each kind but submit, so a new command kind doesn't compile until
 * it gets one here.
 */
const ELSEWHERE: Readonly<Record<Exclude<CommandKind, "submit">, string>> = {
  review: OFFICE_REQUEST,
  "allocate-fuel": OFFICE_REQUEST,
  "reverse-fuel":
    "An owner correction needs recovery. Open Fuel corrections to inspect the original request.",
  "set-coverage": "A cost checklist needs recovery. Open Cost checklist to inspect the original request.",
  "record-charges": "A charge review needs recovery. Open Trip charges to inspect the original request.",
  "correct-charges":
    "An owner charge correction needs recovery. Open Charge corrections to inspect the original request.",
  "record-customer-receipt":
    "An office receipt needs recovery. Open Customer receipts to inspect the original request.",
  "allocate-receipt":
    "An office application needs recovery. Open Payment allocation to inspect the original request.",
  "record-driver-cash":
    "An office cash record needs recovery. Open Driver cash review to inspect the original request.",
  "submit-collection": COLLECTION_REQUEST,
  "review-collection": COLLECTION_REQUEST,
  "record-reimbursement": "A reimbursement request needs recovery in its original office workspace.",
  "record-refund": OWNER_REQUEST,
  "record-opening": OWNER_REQUEST,
  "record-writeoff": OWNER_REQUEST,
  "reverse-writeoff": OWNER_REQUEST,
};

const WORDS = {
  title: "Trip expenses",
  subtitle: "Enter a claim, then review it in the local office sample",
  notice: {
    title: "Local sample workflow",
    text: "Saved expenses stay in encrypted storage on this phone. Driver and office roles below are simulations. No upload, payment, reimbursement or financial posting.",
  },
  reading: "Opening local expense records…",
  saving: "Saving original request…",
  retained: {
    readback:
      "Nothing is resent automatically. Continue this exact saved request once; do not create a replacement.",
    continue: "Continue original request",
    // A submit is shown on this screen in both roles, so there is no other place to point to. The
    // test also narrows the kind to the keys of ELSEWHERE.
    elsewhere: (kind: CommandKind) => (kind === "submit" ? "" : ELSEWHERE[kind]),
  },
  leave: {
    title: "Leave expense workspace?",
    text: "Unsaved form entries will be lost. Saved records and retained requests stay on this phone.",
    busyText: "Wait for the local save result before leaving.",
  },
};
