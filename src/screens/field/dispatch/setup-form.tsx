/*
 * Collects the fields of one setup record, new or existing, and hands them to onPreview as a
 * save-setup command; nothing is saved here. The entries start from the record or from defaults
 * and live in the form's state. The kind decides which fields are shown and which of them reach
 * the command, and useEntered is told whether the entries differ from where they began.
 */
import { useState } from "react";
import { json } from "../../../field-protocol/checks";
import type { SetupDefinition, SetupKind, SetupRecord } from "../../../field-protocol/dispatch/setup-records";
import type { MaterialUnit } from "../../../money-book/model/materials";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Words } from "../../../ui/frames/words";
import { useEntered } from "../../../ui/held-entries";
import { optionsOf, recordOptions } from "../../../ui/kit/choices/options";
import { usableRecords, type DispatchFormProps } from "./dispatch-form";
import { FormChoice } from "./form-choice";

export interface SetupFormProps extends DispatchFormProps {
  kind: SetupKind;
  /** The record to change; absent for a new one. */
  record?: SetupRecord | undefined;
  /**
   * Serves two purposes: the customers a new site can choose from, and the label of the customer
   * an existing site already has.
   */
  records: readonly SetupRecord[];
}

const OWNERSHIPS = optionsOf<NonNullable<SetupDefinition["ownership"]>>({ owned: "owned", hired: "hired" });
const UNITS = optionsOf<MaterialUnit>({ load: "load", m3: "m3", tonne: "tonne", piece: "piece" });
const STATUSES = optionsOf<SetupDefinition["status"]>({ active: "active", archived: "archived" });

/** Makes or changes a customer, site, truck or material. A site's customer and a material's unit can't be changed. */
export function SetupForm(props: SetupFormProps) {
  const { kind, record, records, busy, id, onPreview, onBack } = props;
  // The id is made only once: a second preview is of the same new record.
  const [recordId] = useState(() => record?.id ?? id());
  // Held in state so that the base for the comparison below stays put when the props change.
  // Defaults are also filled in for fields that the kind doesn't have: a new customer starts with
  // "owned" and "m3" too, and review() replaces those with null.
  const [initial] = useState(() => ({
    name: record?.label ?? "",
    parentId: record?.parentId ?? null,
    ownership: record?.ownership ?? "owned",
    unit: record?.unit ?? "m3",
    status: record?.status ?? "active",
  }));
  const [name, setName] = useState(initial.name);
  const [parentId, setParentId] = useState(initial.parentId);
  const [ownership, setOwnership] = useState(initial.ownership);
  const [unit, setUnit] = useState(initial.unit);
  const [status, setStatus] = useState(initial.status);
  // Both objects list the same keys in the same order, so a name that is changed and then typed
  // back counts as no entry. The name is compared untrimmed here, although review() trims it.
  useEntered(props, json({ name, parentId, ownership, unit, status }) !== json(initial));
  const customers = usableRecords(records, "customer");
  // Concerns new sites alone: their parentId must be among the usable customers, so the initial
  // null keeps the review button disabled. An existing site skips the check, because its customer
  // is fixed and need not be usable any more.
  const hasCustomer =
    kind !== "site" || record !== undefined || customers.some(({ id: of }) => of === parentId);

  function review() {
    // Fields that don't belong to the kind are sent as null, whatever the state holds. A truck
    // named " T1 " becomes label "T1" with its ownership, and with parentId and unit null.
    const definition: SetupDefinition = {
      kind,
      label: name.trim(),
      status,
      parentId: kind === "site" ? parentId : null,
      ownership: kind === "truck" ? ownership : null,
      unit: kind === "material" ? unit : null,
    };
    // A new record is sent with expected version 0, a changed one with the version it has in the
    // props, such as 3 for a record at version 3.
    onPreview({ kind: "save-setup", recordId, expectedVersion: record?.version ?? 0, definition });
  }

  return (
    <>
      <Heading>{record ? `Edit ${kind}` : `New ${kind}`}</Heading>
      <TextField
        label={`${kind} name`}
        multiline
        maxLength={160}
        editable={!busy}
        value={name}
        onChangeText={setName}
      />
      {kind === "site" && !record && (
        <FormChoice
          title="Site customer"
          none="Create an active customer first."
          options={recordOptions(customers)}
          value={parentId}
          onChange={setParentId}
          disabled={busy}
        />
      )}
      {kind === "site" && record && (
        <Fixed title="Site customer">{records.find(({ id: of }) => of === parentId)?.label ?? ""}</Fixed>
      )}
      {kind === "truck" && (
        <FormChoice
          title="Truck ownership"
          options={OWNERSHIPS}
          value={ownership}
          onChange={(next) => setOwnership(next)}
          disabled={busy}
        />
      )}
      {kind === "material" && !record && (
        <FormChoice
          title="Material unit"
          options={UNITS}
          value={unit}
          onChange={(next) => setUnit(next)}
          disabled={busy}
        />
      )}
      {kind === "material" && record && (
        <Fixed title="Material unit">{`${unit} · Unit stays fixed for this material.`}</Fixed>
      )}
      {record && (
        <>
          <FormChoice
            title="Availability for new work"
            name="Setup status"
            options={STATUSES}
            value={status}
            onChange={(next) => setStatus(next)}
            disabled={busy}
          />
          <Words>
            Archive a customer’s active sites first. Existing trip snapshots and financial history stay
            preserved.
          </Words>
        </>
      )}
      <ReceiptAction primary disabled={busy || name.trim() === "" || !hasCustomer} onPress={review}>
        Review setup save
      </ReceiptAction>
      <ReceiptAction quiet disabled={busy} onPress={onBack}>
        Discard unsaved form
      </ReceiptAction>
    </>
  );
}

/**
 * Stands where a choice would be for a value that is settled once the record exists. It takes
 * plain text, so the caller falls back to an empty text if the site's customer isn't found.
 */
function Fixed({ title, children }: { title: string; children: string }) {
  return (
    <>
      <Heading>{title}</Heading>
      <Words>{children}</Words>
    </>
  );
}
