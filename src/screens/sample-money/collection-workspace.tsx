/*
 * Runs the collection screens of the driver and the office on a sample workspace. A draft passes
 * through review, which builds an event from it; while that event is held as reviewed, a
 * confirmation takes the place of the form and the list. The office's screen also keeps a selected
 * id, which decides between the queue, the review form and the card of a decided report. Both draw
 * inside one shared frame, which handles the refusal and a retained original request.
 */
import { useMemo, useState, type ReactNode } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ReviewCollection, SubmitCollection } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { CollectionRecord } from "../../money-book/model/records";
import { collectionReports } from "../../money-book/views/collections";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { officeStyles } from "../../ui/frames/office-styles";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Line } from "../../ui/frames/words";
import { useRoles, useScheme } from "../../ui/theme/scheme";
import {
  collectionContext,
  sampleExpenseDriver,
  sampleExpenseOffice,
} from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen, type SampleWords } from "../sample-workspace/sample-screen";
import { useSampleWorkspace, type SampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { CollectionForm, emptyCollectionDraft } from "./collection-form";
import { CollectionReview, emptyReviewDraft } from "./collection-review";
import { CollectionConfirmation, CollectionDetails, CollectionHistory } from "./collection-summaries";

export interface CollectionWorkspaceProps {
  mode: "driver" | "office";
  /** The report that the office opens first. */
  initialSourceId?: string | undefined;
}

/** What drivers collected from customers: reported by them, and posted once the office has reviewed it. */
export function CollectionWorkspace({ mode, initialSourceId }: CollectionWorkspaceProps) {
  // Two components rather than one with conditions, because each calls the workspace hook with its
  // own draft, command kind and actor. A change of mode mounts the other one afresh.
  return mode === "driver" ? <DriverCollections /> : <CollectionReviews initialSourceId={initialSourceId} />;
}

function DriverCollections() {
  const workspace = useSampleWorkspace({
    emptyDraft: emptyCollectionDraft,
    kinds: ["submit-collection"],
    actor: sampleExpenseDriver,
    reviewFailed: REVIEW_FAILED,
  });
  const { freeBook, reviewed, form } = workspace;
  // Null as long as freeBook is null, which hides the form, the clear action and the list
  // together.
  const reports = useMemo(() => freeBook && collectionReports(freeBook, sampleExpenseDriver), [freeBook]);

  // Hands the workspace a function that turns the draft into an event. Null means that the draft
  // can't make one.
  const review = () =>
    workspace.review(({ tripId, method, amount, date, reference, note }, request) => {
      // The button already waits for a method, but the draft's type still allows null and the
      // command's doesn't.
      if (!method) return null;
      // The trip determines the customer, so the driver never enters one. The event and the
      // command's customerId come from this one context and agree.
      const context = collectionContext(tripId);
      // Renames the draft's fields to the command's. The amount and the date stay the text that
      // was typed.
      const payment = { amountPesos: amount, receivedDate: date, method, reference, note };
      const customerId = context.receiptCustomer.id;
      return {
        actor: sampleExpenseDriver,
        ...context,
        command: { kind: "submit-collection", ...request, tripId, customerId, ...payment },
      };
    });
  return (
    <CollectionScreen workspace={workspace} words={DRIVER_WORDS} error={form.error}>
      {freeBook && reviewed && (
        <Confirmation workspace={workspace} words={confirmationOf("report")}>
          <CollectionConfirmation book={freeBook} event={reviewed} />
        </Confirmation>
      )}
      {reports && !reviewed && <CollectionForm entries={form.entries} choose={form.choose} review={review} />}
      {reports && <ClearAction workspace={workspace}>{CLEAR}</ClearAction>}
      {reports && !reviewed && <CollectionHistory records={reports} />}
    </CollectionScreen>
  );
}

function CollectionReviews({ initialSourceId = "" }: { initialSourceId?: string | undefined }) {
  useScheme();
  // The link's id is just the starting value: a later change of the prop doesn't move the
  // selection. An empty string means that the queue is shown.
  const [selectedId, select] = useState(initialSourceId);
  const workspace = useSampleWorkspace({
    emptyDraft: emptyReviewDraft,
    kinds: ["review-collection"],
    actor: sampleExpenseOffice,
    reviewFailed: REVIEW_FAILED,
    // Clearing the entry also gives up the selected report, which is why clear can serve as the
    // way back to the queue.
    onCleared: () => select(""),
  });
  const { freeBook, reviewed, form, clear } = workspace;
  const reports = useMemo(() => freeBook && collectionReports(freeBook, sampleExpenseOffice), [freeBook]);
  // Looked up on each render instead of kept in state, so a report that was decided meanwhile
  // moves from the review form to the reviewed card.
  const report = reports?.find(({ id }) => id === selectedId);
  // Reports that are null haven't been read or can't be shown, which doesn't make the selected one
  // missing. With "collection-3" selected and two other reports read, this is true and the alert
  // stands above the queue.
  const isMissing = reports !== null && selectedId !== "" && !report;

  const review = () =>
    workspace.review(({ decision, note, verified = false }, request) => {
      // Only a pending report can be decided. This also narrows the types: past this line there is
      // a report and a decision.
      if (report?.status !== "pending" || !decision) return null;
      // The version ties the decision to the report as the office saw it, so one that was
      // overtaken by another decision can't be confirmed.
      const { id: collectionId, version: expectedVersion, tripId, driverId } = report;
      const decided = { collectionId, expectedVersion, decision, note, verified };
      return {
        actor: sampleExpenseOffice,
        ...collectionContext(tripId, driverId),
        command: { kind: "review-collection", ...request, ...decided },
      };
    });
  return (
    <CollectionScreen workspace={workspace} words={OFFICE_WORDS} error={form.error}>
      {isMissing && (
        <AlertText style={officeStyles.body}>
          The selected collection is unavailable. Return to current money records.
        </AlertText>
      )}
      {freeBook && reviewed && (
        <Confirmation workspace={workspace} words={confirmationOf("decision")}>
          <CollectionConfirmation book={freeBook} event={reviewed} />
        </Confirmation>
      )}
      {report?.status === "pending" && !reviewed && (
        <CollectionReview record={report} entries={form.entries} review={review} back={clear} />
      )}
      {report && report.status !== "pending" && !reviewed && <ReviewedCard report={report} back={clear} />}
      {reports && <ClearAction workspace={workspace}>{CLEAR}</ClearAction>}
      {reports && !report && !reviewed && (
        <CollectionHistory
          records={reports}
          select={(id) => {
            // Has to come before select, because clearing also resets the selection through
            // onCleared. The other way round, the chosen id would be wiped and the queue would
            // stay open.
            clear();
            select(id);
          }}
        />
      )}
    </CollectionScreen>
  );
}

/** A link can lead to a report that was decided since. */
function ReviewedCard({ report, back }: { report: CollectionRecord; back(): void }) {
  // A record's decision is optional, so its note falls back to an empty line.
  const { status, command, customer, decision } = report;
  return (
    <Card title={`Collection already reviewed · ${status}`}>
      <CollectionDetails command={command} customer={customer.label} />
      <Line>{decision?.note ?? ""}</Line>
      <ReceiptAction onPress={back}>Back to collection queue</ReceiptAction>
    </Card>
  );
}

interface CollectionScreenProps {
  /**
   * Narrows the workspace to the two collection commands, so that either screen's can be passed
   * and its original can be drawn by CollectionConfirmation.
   */
  workspace: SampleWorkspace & {
    book: MoneyBook | null;
    original: MoneyEvent<SubmitCollection | ReviewCollection> | null;
  };
  words: SampleWords;
  /**
   * The form's error, passed on as the refusal, such as a reference that is already recorded.
   */
  error: string;
  children: ReactNode;
}

function CollectionScreen({ workspace, words, error, children }: CollectionScreenProps) {
  const { liveText } = useRoles();
  // Reads book, not the freeBook that the forms and lists depend on, so a retained request can be
  // shown while those are hidden.
  const { book, original } = workspace;
  return (
    <SampleScreen
      workspace={workspace}
      words={words}
      messageStyle={{ color: liveText }}
      original={book && original && <CollectionConfirmation book={book} event={original} />}
      refusal={error}
    >
      {children}
    </SampleScreen>
  );
}

/**
 * This and the constants below are read during rendering, after the whole module has run, so they
 * can stand below the components that use them.
 */
const REVIEW_FAILED = "Check the collection details.";
const CLEAR = "Clear unsaved collection entry";

/**
 * For "report" the title is "Confirm collection report?" and the button says the same without the
 * question mark.
 */
const confirmationOf = (noun: "report" | "decision") => ({
  title: `Confirm collection ${noun}?`,
  confirm: `Confirm collection ${noun}`,
  back: "Back to collection entry",
});

/**
 * Shared by both screens, which add their own title and subtitle. A request that is still
 * unresolved is described without its details, since it may belong to the other workspace.
 */
const WORDS = {
  notice: {
    title: "Local collection sample",
    text: "Synthetic records only. No upload, live posting or money transfer. Reports need office verification. This is not an official tax receipt.",
  },
  reading: "Reading collection records…",
  saving: "Saving original collection request…",
  records: "collection",
  retained: {
    hidden: "A request in another workspace needs recovery. Collection details are hidden.",
    elsewhere:
      "Resolve this request in its original workspace. No report or balance is shown until it is resolved.",
    continue: "Continue original collection request",
  },
  leave: {
    title: "Leave collections?",
    text: "Unsaved entries will be lost. Saved reports and retained requests remain.",
    busyText: "Wait for the original collection result.",
  },
};

const DRIVER_WORDS = {
  ...WORDS,
  title: "Your collections",
  subtitle: "Report payments for your assigned trips",
};

const OFFICE_WORDS = {
  ...WORDS,
  title: "Collection review",
  subtitle: "Verify original reports, keep every decision",
};
