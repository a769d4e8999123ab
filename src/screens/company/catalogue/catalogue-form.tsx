/*
 * Draws the fields of one catalogue record and passes each change up as a whole draft. The draft
 * belongs to the caller; only the error message and the practice choice are kept here. The kind
 * decides which fields appear: a unit for a material, an ownership for a truck, a customer for a
 * site. Saving first checks that the form is complete, and calls the caller only then.
 */
import { useState } from "react";
import {
  LONGEST_LABEL,
  type CatalogueDefinition,
  type CatalogueRecord,
} from "../../../catalogue/catalogue-records";
import { AlertText } from "../../../ui/frames/alert-text";
import { CheckRow } from "../../../ui/frames/check-row";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Words } from "../../../ui/frames/words";
import { OptionButtons } from "../../../ui/kit/choices/option-buttons";
import { optionsOf } from "../../../ui/kit/choices/options";

export interface CatalogueFormProps {
  draft: CatalogueDefinition;
  /**
   * Gets the complete draft with one field replaced, so the caller can store it without merging.
   */
  change(draft: CatalogueDefinition): void;
  /** The record is there already. */
  editing: boolean;
  /** Whom a site can belong to. */
  customers: readonly Pick<CatalogueRecord, "id" | "label" | "status">[];
  /**
   * Locks all inputs and the save button together.
   */
  disabled: boolean;
  /** In practice, the answer to the save can be lost on purpose. */
  save(losesReply: boolean): void;
  /** Whether the form is only for practice. */
  sample: boolean;
}

/**
 * Null is not among the choices: it stands for a record whose kind has no unit.
 */
const UNITS = optionsOf<NonNullable<CatalogueDefinition["unit"]>>({
  load: "load",
  m3: "Cubic metres (m³)",
  tonne: "tonne",
  piece: "piece",
});
const OWNERSHIPS = optionsOf<NonNullable<CatalogueDefinition["ownership"]>>({
  owned: "Company-owned truck",
  hired: "Hired truck",
});

/** The form of one record of a company's catalogue. */
export function CatalogueForm(props: CatalogueFormProps) {
  const { draft, change, editing, customers, disabled, save, sample } = props;
  const { kind, label, status, unit, parentId, ownership } = draft;
  // Set and cleared by submitting alone, so a message stays while the user types and goes with the
  // next complete submit.
  const [message, setMessage] = useState("");
  // Kept apart from the draft, so it never becomes part of the record. Outside practice its row
  // isn't drawn, and `save` gets false.
  const [losesReply, setLosesReply] = useState(false);

  function submit() {
    // A name of two spaces is trimmed to nothing and refused. A truck named "T1" passes without a
    // customer, but a site named "Gate" with a null `parentId` does not. The trimming serves this
    // check only; the draft keeps the name as typed.
    const isComplete = label.trim() !== "" && (kind !== "site" || parentId !== null);
    setMessage(isComplete ? "" : "Enter a name and select a customer for a site.");
    if (isComplete) save(losesReply);
  }
  // Each customer is a group of buttons with a single option, because a group is disabled as a
  // whole: an archived customer can so be shown yet not chosen, while the others stay open. They
  // share `parentId` as their value, so one at most is selected. Archiving is offered only for a
  // record that exists, and the unit and customer are locked from then on.
  return (
    <>
      <Heading>{`${editing ? "Edit" : "New"} ${kind}`}</Heading>
      <TextField
        label="Name (required)"
        maxLength={LONGEST_LABEL}
        error={message !== ""}
        disabled={disabled}
        value={label}
        onChangeText={(text) => change({ ...draft, label: text })}
      />
      <AlertText>{message}</AlertText>
      {kind === "material" && (
        <>
          <Words>{`Unit (required)${editing ? " · Fixed for this material" : ""}`}</Words>
          <OptionButtons
            options={UNITS}
            value={unit}
            disabled={disabled || editing}
            onChange={(chosen) => change({ ...draft, unit: chosen })}
          />
        </>
      )}
      {kind === "truck" && (
        <OptionButtons
          options={OWNERSHIPS}
          value={ownership}
          disabled={disabled}
          onChange={(chosen) => change({ ...draft, ownership: chosen })}
        />
      )}
      {kind === "site" && (
        <>
          <Words>{`Customer (required)${editing ? " · Fixed for this site" : ""}`}</Words>
          {customers.length === 0 && <Words>Create an active customer before adding a site.</Words>}
          {customers.map((customer) => (
            <OptionButtons
              key={customer.id}
              options={[{ value: customer.id, label: customer.label }]}
              value={parentId}
              disabled={disabled || editing || customer.status !== "active"}
              onChange={(chosen) => change({ ...draft, parentId: chosen })}
            />
          ))}
        </>
      )}
      {editing && (
        <CheckRow
          label="Archived · keep its history"
          checked={status === "archived"}
          disabled={disabled}
          onChange={(isArchived) => change({ ...draft, status: isArchived ? "archived" : "active" })}
        />
      )}
      {sample && (
        <CheckRow
          label="Practice interrupted save (sample only)"
          checked={losesReply}
          disabled={disabled}
          onChange={setLosesReply}
        />
      )}
      <ReceiptAction primary disabled={disabled} onPress={submit}>
        {`Save ${sample ? "sample " : ""}${kind}`}
      </ReceiptAction>
    </>
  );
}
