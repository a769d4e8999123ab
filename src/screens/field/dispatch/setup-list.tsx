/*
 * Builds the rows of the company setup page as one flat array of keyed elements, so that the page
 * can place them one by one. Buttons and cards don't change records themselves: they call open
 * with the view to show next, and busy disables them.
 */
import type { ReactElement } from "react";
import type { SetupKind, SetupRecord } from "../../../field-protocol/dispatch/setup-records";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { usableRecords } from "./dispatch-form";
import { HOME, type DispatchListProps } from "./dispatch-view";

/**
 * The order sets both the sections on the page and which gap is pointed out first. Customers stand
 * before sites because a new site needs one.
 */
const KINDS: readonly SetupKind[] = ["customer", "site", "truck", "material"];

/** What trips are planned with, as the rows of a page: for each kind a button that adds a record, then its records. */
export function setupRows(
  records: readonly SetupRecord[],
  { busy, open }: DispatchListProps,
): readonly ReactElement[] {
  const { setupSubject } = fieldCopy(!isSessionPreview);
  // The first kind without a usable record gets the primary button. With a customer and a site but
  // no truck or material, that is "Add truck"; once no kind is lacking, this is undefined and no
  // add button is primary.
  const missing = KINDS.find((kind) => usableRecords(records, kind).length === 0);
  const ofKind = (setupKind: SetupKind) => [
    <ReceiptAction
      key={setupKind}
      primary={setupKind === missing}
      disabled={busy}
      onPress={() => open({ kind: "setup", setupKind })}
    >
      {`Add ${setupKind}`}
    </ReceiptAction>,
    ...records
      .filter(({ kind }) => kind === setupKind)
      .map((record) => (
        <SetupCard
          key={record.id}
          record={record}
          customer={records.find(({ id }) => id === record.parentId)?.label}
          busy={busy}
          onEdit={() => open({ kind: "setup", setupKind, record })}
        />
      )),
  ];
  // The rows share one array, so their keys must differ across sections too: the kinds, the record
  // ids and the fixed keys here.
  return [
    <Heading key="title">Company setup</Heading>,
    ...(setupSubject === "" ? [] : [<Words key="subject">{setupSubject}</Words>]),
    ...KINDS.flatMap(ofKind),
    <ReceiptAction key="back" quiet disabled={busy} onPress={() => open(HOME)}>
      Back to setup and dispatch
    </ReceiptAction>,
  ];
}

interface SetupCardProps {
  record: SetupRecord;
  /** The customer to whom a site belongs. */
  customer: string | undefined;
  busy: boolean;
  onEdit(): void;
}

function SetupCard({ record, customer, busy, onEdit }: SetupCardProps) {
  const { kind, label, status, unit, ownership, legacy } = record;
  // The first value present wins. As the setup form saves them, a material has just a unit and a
  // truck just an ownership, so a site falls through to its customer's label and a customer shows
  // no detail.
  const detail = unit ?? ownership ?? customer;
  return (
    <Card>
      <Line strong>{`${label} · ${status}`}</Line>
      {detail !== undefined && <Words>{detail}</Words>}
      {legacy ? (
        <Words>{fieldCopy(!isSessionPreview).legacySnapshot}</Words>
      ) : (
        <ReceiptAction opens sharedWords={`Edit ${kind} · `} disabled={busy} onPress={onEdit}>
          {`Edit ${kind} · ${label}`}
        </ReceiptAction>
      )}
    </Card>
  );
}
