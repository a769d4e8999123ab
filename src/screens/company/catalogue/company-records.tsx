/*
 * Shows either one page of the company's records or the form of a single record, depending on
 * whether the editor holds a draft. The reader supplies the state of the save workflow and the
 * page, and the editor supplies the draft and saves it. Both views need an open workflow; without
 * one the user is offered a check of access. Closing the form reads the list again, so that it
 * shows what was saved.
 */
import { useEffect, useState } from "react";
import { ActivityIndicator } from "react-native-paper";
import type { CatalogueKind, CatalogueRecord } from "../../../catalogue/catalogue-records";
import { json } from "../../../field-protocol/checks";
import { isOpen, isReady } from "../../../kept-saves/save-workflow";
import { AlertText } from "../../../ui/frames/alert-text";
import { useNewStep } from "../../../ui/frames/held-presses";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useScrollToTop } from "../../../ui/frames/scrolling-page";
import { Words } from "../../../ui/frames/words";
import { byName } from "../../../ui/kit/choices/in-order";
import { OptionButtons } from "../../../ui/kit/choices/option-buttons";
import { optionsOf } from "../../../ui/kit/choices/options";
import { useEntriesGuard } from "../../../ui/use-leave-guard";
import { useSnapshot } from "../../../ui/use-snapshot";
import type { CatalogueEditor, CatalogueEditorSnapshot } from "./catalogue-editor";
import { CatalogueForm } from "./catalogue-form";
import type { CatalogueReader } from "./catalogue-reader";
import { RecordCard } from "./record-card";

/**
 * Both have to belong to the same workflow: the form is saved through the editor, but whether it
 * may be saved or left is read from the reader's flow.
 */
export interface CompanyRecordsProps {
  reader: CatalogueReader;
  editor: CatalogueEditor;
}

const KINDS = optionsOf<CatalogueKind>({
  customer: "Customers",
  site: "Delivery sites",
  truck: "Trucks",
  material: "Materials",
});

/** What the company's trips are planned from: a list of each kind, or the form of one record. */
export function CompanyRecords({ reader, editor }: CompanyRecordsProps) {
  const { flow, status, message } = useSnapshot(reader);
  const form = useSnapshot(editor);
  // A step of the workflow and the reading of a page both count as busy, so neither can be started
  // from here while the other is under way.
  const isBusy = flow.busy || status === "loading";
  useNewStep(form?.key);
  useNewStep(flow.kind);

  // What has become of a save is told above the form.
  const scrollToTop = useScrollToTop();
  // The message and the form's key only trigger the scroll: a new message or another form brings
  // the top into view.
  useEffect(scrollToTop, [scrollToTop, flow.message, form?.key]);

  return (
    <>
      <LiveText>{flow.message}</LiveText>
      <AlertText>{message}</AlertText>
      {!isOpen(flow) && (
        <ReceiptAction primary disabled={isBusy} onPress={() => void reader.open()}>
          Check access and open catalogue
        </ReceiptAction>
      )}
      {flow.kind === "pending" && (
        <>
          <Words>
            A previous save needs checking. Your original request is kept privately; checking will not send
            the save again.
          </Words>
          <ReceiptAction primary disabled={isBusy} onPress={() => void reader.reconcile()}>
            Check previous save
          </ReceiptAction>
        </>
      )}
      {isOpen(flow) &&
        (form ? (
          <RecordForm key={form.key} reader={reader} editor={editor} form={form} isBusy={isBusy} />
        ) : (
          <RecordList reader={reader} editor={editor} isBusy={isBusy} />
        ))}
    </>
  );
}

interface PartProps extends CompanyRecordsProps {
  isBusy: boolean;
}

/**
 * Mounted under the form's key, so a different form starts with fresh state instead of taking over
 * that of the one before.
 */
function RecordForm({ reader, editor, form, isBusy }: PartProps & { form: CatalogueEditorSnapshot }) {
  const { flow } = useSnapshot(reader);
  const { key, id, draft, customerLabel } = form;
  const { kind, parentId } = draft;
  // Once the save is confirmed, the way back becomes the main button and no longer speaks of
  // discarding a draft.
  const isSaved = flow.kind === "confirmed";
  // Keeps the draft as it was when this form was mounted. Later changes to the draft do not touch
  // it, which makes it the measure for unsaved entries.
  const [initial] = useState(draft);
  // Compares contents and not objects. Typing "B" after "Truck 7" turns the guard on, and deleting
  // it again turns it off. While the workflow is not ready, the guard stays off.
  useEntriesGuard(isReady(flow) && json(draft) !== json(initial));

  // The editor may still hold a form after being asked to close, and then the list is not read.
  // Otherwise the list of the draft's kind is loaded: a site that was added from a customer's card
  // leads back to the sites, not to the customers.
  async function close() {
    await editor.close();
    if (!editor.getSnapshot()) await reader.load(kind);
  }
  return (
    <>
      {isSaved && <Words>Saved to company records.</Words>}
      <CatalogueForm
        key={key}
        sample={false}
        draft={draft}
        change={editor.change}
        editing={id !== null}
        customers={
          parentId === null
            ? []
            : [{ id: parentId, label: customerLabel ?? "Linked customer (unchanged)", status: "active" }]
        }
        disabled={isBusy || !isReady(flow)}
        save={() => void editor.save()}
      />
      <Words>
        Entries not yet submitted are cleared when you leave or lock the app. A submitted save stays available
        for checking.
      </Words>
      <ReceiptAction
        primary={isSaved}
        quiet
        disabled={isBusy || flow.kind === "pending"}
        onPress={() => void close()}
      >
        {isSaved ? "Back to company records" : "Discard draft and return to records"}
      </ReceiptAction>
    </>
  );
}

/**
 * A site needs a customer, so the list of sites has no button for a new one. It leads to the
 * customers instead, whose cards offer to add a site. Sorting by name covers the shown page alone,
 * so names are in order within a page but not across pages.
 */
function RecordList({ reader, editor, isBusy }: PartProps) {
  const { flow, kind, records, nextAfterId, status } = useSnapshot(reader);
  // An unsettled save blocks new and edited records only. Changing the list, turning the page and
  // reloading depend on the busy state alone, as they change no record.
  const mayNotEdit = isBusy || flow.kind === "pending";
  return (
    <>
      <Words>{'Your trips use another list: "Company setup", where they are planned.'}</Words>
      <OptionButtons
        options={KINDS}
        value={kind}
        disabled={isBusy}
        onChange={(chosen) => void reader.load(chosen)}
      />
      {kind === "site" ? (
        <ReceiptAction primary disabled={mayNotEdit} onPress={() => void reader.load("customer")}>
          Choose a customer to add a delivery site
        </ReceiptAction>
      ) : (
        <ReceiptAction primary disabled={mayNotEdit} onPress={() => void editor.create(kind)}>
          {`New ${kind}`}
        </ReceiptAction>
      )}
      {status === "loading" && <ActivityIndicator accessibilityLabel="Loading company records" />}
      {status !== "loading" && records.length === 0 && <Words>{`No ${kind}s on this page.`}</Words>}
      {byName(records).map((record) => (
        <RecordCard key={record.id} record={record}>
          <RecordActions record={record} editor={editor} disabled={mayNotEdit} />
        </RecordCard>
      ))}
      {nextAfterId !== null && (
        <ReceiptAction quiet disabled={isBusy} onPress={() => void reader.nextPage()}>
          Next 50 records
        </ReceiptAction>
      )}
      <ReceiptAction quiet disabled={isBusy} onPress={() => void reader.reload()}>
        Reload from first page
      </ReceiptAction>
    </>
  );
}

interface RecordActionsProps extends Pick<PartProps, "editor"> {
  record: CatalogueRecord;
  disabled: boolean;
}

/**
 * An active customer can also be given a site, with the customer's record passed on as the parent.
 * An archived customer can still be edited but gets no new sites from here.
 */
function RecordActions({ record, editor, disabled }: RecordActionsProps) {
  const { kind, label, status } = record;
  return (
    <>
      <ReceiptAction opens disabled={disabled} onPress={() => void editor.edit(record)}>
        {`Edit ${label}`}
      </ReceiptAction>
      {kind === "customer" && status === "active" && (
        <ReceiptAction opens disabled={disabled} onPress={() => void editor.create("site", record)}>
          {`Add delivery site for ${label}`}
        </ReceiptAction>
      )}
    </>
  );
}
