/*
 * Lets the owner record what customers and drivers brought along, and lets the office read the
 * same history without a form. The type and subject chosen here, together with the draft held by
 * the shared workspace, are turned into a command for review; the reviewed event is shown for
 * confirmation, and once approved it joins the list. Form, confirmation and history all depend on
 * openings that could be worked out, so a retained request or an unreadable book hides them
 * together.
 */
import { useMemo, useState } from "react";
import { openingEvents } from "../../money-book/views/openings";
import { Card } from "../../ui/frames/card";
import { officeStyles } from "../../ui/frames/office-styles";
import { Heading, Words } from "../../ui/frames/words";
import { optionsOf, recordOptions } from "../../ui/kit/choices/options";
import { emptyOpeningDraft, OpeningForm } from "../../ui/kit/money/opening-form";
import { useScheme } from "../../ui/theme/scheme";
import { cashDrivers, receiptCustomers, sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";
import { PagedList } from "../sample-workspace/pages";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { OpeningSummary } from "./opening-summary";

/** The owner approves what customers and drivers brought along when the book began. The office reads it. */
export function OpeningWorkspace({ owner }: { owner: boolean }) {
  useScheme();
  // The type and the subject are kept apart from the workspace's draft. Clearing an unsaved
  // opening therefore empties the amounts and evidence but leaves both choices standing.
  const [target, selectTarget] = useState<keyof typeof TARGETS>("customer");
  const [subjectId, selectSubject] = useState("");
  // The office passes no kinds, so a retained opening is not its own to continue: it gets the
  // notice that points elsewhere, while the owner sees the details and can go on.
  const workspace = useSampleWorkspace({
    emptyDraft: emptyOpeningDraft,
    kinds: owner ? ["record-opening"] : [],
    actor: sampleExpenseOwner,
    reviewFailed: "Check the opening balances.",
  });
  const { freeBook, original, reviewed, form } = workspace;
  // Openings exist just while there is a free book. The screen takes the company's cutover from
  // the first of them; any would do, since the book refuses an opening with another date.
  const { figures: openings, failed } = useMemo(
    () => workedOut(() => freeBook && openingEvents(freeBook)),
    [freeBook],
  );
  // Both lists are searched whatever the type is, and a customer found takes precedence. This
  // holds together because a change of type empties the subject.
  const customer = receiptCustomers.find(({ id }) => id === subjectId);
  const driver = cashDrivers.find(({ id }) => id === subjectId);
  const subject = customer ?? driver;

  // Called by the form. The workspace passes in the draft and the fields of the request, and gets
  // back an event's parts, or null when no subject is chosen. The amounts and the date are picked
  // out by name; whatever else the draft holds is evidence and goes into the command unchanged.
  const review = () =>
    workspace.review(({ date, debt, deposit, credit, custody, ...evidence }, request) => {
      const opening = { kind: "record-opening", ...request, cutoverDate: date, ...evidence } as const;
      // The amounts stay as typed, so "20.5" enters the command as that text. Custody is left out
      // here, as the three balances are for a driver below.
      if (customer) {
        const balances = { debtPesos: debt, depositPesos: deposit, creditPesos: credit };
        return {
          actor: sampleExpenseOwner,
          receiptCustomer: customer,
          command: { ...opening, target: "customer", customerId: customer.id, ...balances },
        };
      }
      if (!driver) return null;
      // The driver is given twice, as the full record beside the command and as the id within it.
      // The summary takes its heading from the record.
      return {
        actor: sampleExpenseOwner,
        cashDriver: driver,
        command: { ...opening, target: "driver", driverId: driver.id, custodyPesos: custody },
      };
    });
  return (
    <SampleScreen
      workspace={workspace}
      words={owner ? WORDS : { ...WORDS, title: "Opening history" }}
      messageStyle={officeStyles.body}
      original={original && <OpeningSummary event={original} />}
      unreadable={failed ? "Opening history could not be safely read. Preserve this installation." : ""}
      refusal={form.error}
    >
      {openings && (
        <Words>{`Company cutover: ${openings[0]?.command.cutoverDate ?? "Not established"}`}</Words>
      )}
      {openings && !owner && (
        <Words>Office read-only history. Only the Owner approves opening balances.</Words>
      )}
      {openings && owner && !reviewed && (
        <>
          <SubjectField
            workspace={workspace}
            label="Opening type"
            icon="book-open-outline"
            value={TARGETS[target]}
            placeholder="Choose type"
            title="Choose opening type"
            options={optionsOf(TARGETS)}
            select={(chosen) => {
              selectTarget(chosen as keyof typeof TARGETS);
              // Without this a customer chosen earlier would still be found after switching to
              // driver custody, and the form for a driver would review an opening for that
              // customer.
              selectSubject("");
            }}
          />
          <SubjectField
            workspace={workspace}
            label="Opening subject"
            icon="account-outline"
            value={subject?.label}
            placeholder="Choose customer or driver"
            title="Choose opening subject"
            options={recordOptions(target === "customer" ? receiptCustomers : cashDrivers)}
            select={selectSubject}
          />
          {subject && <OpeningForm entries={form.entries} target={target} review={review} />}
        </>
      )}
      {openings && reviewed && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <OpeningSummary event={reviewed} />
        </Confirmation>
      )}
      {openings && <ClearAction workspace={workspace}>Clear unsaved opening</ClearAction>}
      {openings && !reviewed && (
        <>
          <Heading>Approved openings</Heading>
          <Words>{`${openings.length} approved snapshots`}</Words>
          <PagedList rows={openings} words={WORDS.pages} pageRows={10}>
            {(opening) => (
              <Card key={opening.command.requestId}>
                <OpeningSummary event={opening} />
              </Card>
            )}
          </PagedList>
        </>
      )}
    </SampleScreen>
  );
}

/**
 * The keys are the targets a command can have, and the values are what the picker shows. The type
 * of the chosen target is derived from the keys.
 */
const TARGETS = { customer: "Customer balances", driver: "Driver custody" };

/**
 * Used by both roles. The office gets a copy in which just the title differs, so a change to the
 * notice or the retained texts shows on both screens.
 */
const WORDS = {
  title: "Opening balances",
  subtitle: "Bring verified historical balances forward once",
  notice: {
    title: "Local opening sample",
    text: "Synthetic records only. Owner approval records historical balances; no new money, revenue, expense or live posting. Use before this customer or driver has financial activity.",
  },
  confirmation: {
    title: "Approve opening snapshot?",
    confirm: "Approve opening snapshot",
    back: "Back to opening entry",
  },
  pages: { page: "Opening page", previous: "Newer openings", next: "Older openings" },
  retained: {
    hidden: "A request needs its original workspace. Details are hidden here.",
    elsewhere: "Resolve it in the original workspace. No opening is posted here.",
    continue: "Continue original opening",
  },
  leave: {
    title: "Leave opening balances?",
    text: "Unsaved entries will be lost. Saved and retained records remain.",
    busyText: "Wait for the original opening result.",
  },
};
