/*
 * Shows a catalogue of sample records and lets the user add and edit them through one save
 * workflow. The outer component owns the editor and offers to restore the workflow until it is
 * open. The inner one then reads the records, shows the form for the editor's draft, and lists the
 * saved records of the draft's kind. Both watch the same controller, so a save that brings a new
 * snapshot also causes the records to be read again.
 */
import { useEffect, useState } from "react";
import { Divider } from "react-native-paper";
import type { CatalogueKind, CatalogueRecord } from "../../../catalogue/catalogue-records";
import { isOpen, isReady } from "../../../kept-saves/save-workflow";
import { appEvents } from "../../../platform/app-events";
import type { AppEvents } from "../../../platform/ports";
import { AlertText } from "../../../ui/frames/alert-text";
import { useNewStep } from "../../../ui/frames/held-presses";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Screen } from "../../../ui/frames/screen";
import { useScrollToTop } from "../../../ui/frames/scrolling-page";
import { Heading, Words } from "../../../ui/frames/words";
import { byName } from "../../../ui/kit/choices/in-order";
import { OptionButtons } from "../../../ui/kit/choices/option-buttons";
import { optionsOf } from "../../../ui/kit/choices/options";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { catalogueRuntime } from "../../../workspaces/lab/app-lab";
import { sampleScope, type CatalogueRuntime } from "../../../workspaces/lab/sample-catalogue";
import { useSavesWhileShown } from "../use-saves-while-shown";
import { createCatalogueEditor, type CatalogueEditor } from "./catalogue-editor";
import { CatalogueForm } from "./catalogue-form";
import { RecordCard } from "./record-card";

export interface CatalogueScreenProps {
  runtime?: CatalogueRuntime;
  app?: Pick<AppEvents, "onStateChange">;
}

/**
 * Choosing one of these starts a new draft, and the list below the form follows the draft's kind.
 * There is no separate choice of which records are listed.
 */
const NEW_RECORDS = optionsOf<CatalogueKind>({
  customer: "New customer",
  site: "New site",
  truck: "New truck",
  material: "New material",
});

/** The company's catalogue, to try it out on samples. */
export function CatalogueScreen({ runtime = catalogueRuntime(), app = appEvents }: CatalogueScreenProps) {
  const { controller, newId } = runtime;
  const { companyId } = sampleScope;
  // Made above the check for an open workflow, so the editor belongs to the screen and not to the
  // inner part, which goes away whenever the workflow stops being open.
  const editor = useOwned(() => createCatalogueEditor({ controller, companyId, newId, isSample: true }));
  const flow = useSnapshot(controller);

  useSavesWhileShown(controller, app);

  return (
    <Screen title="Company catalogue" subtitle="Sample records · Saved on this phone only">
      <Words>
        Customers, delivery sites, trucks and materials. Use sample names only. Nothing is sent online.
      </Words>
      <LiveText>{flow.message}</LiveText>
      {isOpen(flow) ? (
        <SampleCatalogue runtime={runtime} editor={editor} />
      ) : (
        <ReceiptAction primary disabled={flow.busy} onPress={() => void controller.restore()}>
          Open sample catalogue
        </ReceiptAction>
      )}
    </Screen>
  );
}

function SampleCatalogue({ runtime, editor }: { runtime: CatalogueRuntime; editor: CatalogueEditor }) {
  const { controller, list, loseNextResponse } = runtime;
  const flow = useSnapshot(controller);
  const form = useSnapshot(editor);
  useNewStep(form?.key);
  useNewStep(flow.kind);
  // Holds records of every kind at once. The render filters them twice: by the draft's kind for
  // the list, and by customer for the form, which needs customers even while sites are listed.
  const [records, setRecords] = useState<readonly CatalogueRecord[]>([]);
  const [failure, setFailure] = useState("");

  useEffect(() => {
    // A step that is under way may be writing the records. When it ends, another snapshot comes, and they are read.
    if (flow.busy) return undefined;
    // Cleared by the cleanup when a new snapshot arrives or the part goes away. A slow read that
    // ends after a newer one has begun is then dropped instead of replacing the newer records.
    let isLast = true;
    async function read() {
      // A failed read becomes null, which differs from an empty list: an empty list replaces the
      // records, while null leaves the earlier ones on show and only sets the alert.
      const found = await list().catch(() => null);
      if (!isLast) return;
      if (found) setRecords(byName(found));
      setFailure(found ? "" : "Unable to read sample records. Keep this installation.");
    }
    void read();
    return () => void (isLast = false);
  }, [list, flow]);

  // What has become of a save is told above the form, and the form stands above the records.
  const scrollToTop = useScrollToTop();
  // The message and the form's key are not used by the effect itself. They are listed so that a
  // change in either one runs it again.
  useEffect(scrollToTop, [scrollToTop, flow.message, form?.key]);

  // This return has to stay below all the hooks, because React needs the same hooks to run at
  // every render, with or without a form.
  if (!form) return null;
  const { key, id, draft } = form;
  const { kind } = draft;
  const listed = records.filter((record) => record.kind === kind);
  // While the result of a save is unknown, no other draft may be opened. The user has to check the
  // saved result first.
  const mayNotOpen = flow.busy || flow.kind === "pending";
  return (
    <>
      <AlertText>{failure}</AlertText>
      {flow.kind === "pending" && (
        <ReceiptAction primary disabled={flow.busy} onPress={() => void controller.reconcile()}>
          Check saved result
        </ReceiptAction>
      )}
      {flow.entry?.result && (
        <Words>{`Confirmed sample record · Version ${flow.entry.result.version}`}</Words>
      )}
      <OptionButtons
        options={NEW_RECORDS}
        value={kind}
        disabled={mayNotOpen}
        onChange={(chosen) => void editor.create(chosen)}
      />
      <CatalogueForm
        key={key}
        sample
        draft={draft}
        change={editor.change}
        editing={id !== null}
        customers={records.filter((record) => record.kind === "customer")}
        disabled={!isReady(flow)}
        save={(losesReply) => {
          // Has to come before the save, so that the response that gets lost is the one to this
          // save.
          if (losesReply) loseNextResponse();
          void editor.save();
        }}
      />
      <Divider />
      <Heading>{`Saved sample ${kind}s`}</Heading>
      {listed.length === 0 && <Words>{`No sample ${kind}s yet.`}</Words>}
      {listed.map((record) => (
        <RecordCard key={record.id} record={record} hasVersion>
          <ReceiptAction opens disabled={mayNotOpen} onPress={() => void editor.edit(record)}>
            {`Edit ${record.label}`}
          </ReceiptAction>
        </RecordCard>
      ))}
      <Words>
        Limit: 50 sample records. Archived entries stay visible. Real company access and cloud recovery are
        not connected in this lab.
      </Words>
    </>
  );
}
