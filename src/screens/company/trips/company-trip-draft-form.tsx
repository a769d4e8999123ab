/*
 * Draws the form for planning a new trip from two inputs, the editor's snapshot and the state of
 * the save workflow. It keeps no entries of its own: presses and typed text go to the editor, and
 * the editor's next snapshot brings the result back. Customer, site and truck are drawn by one
 * shared helper, material lines by a memoized row, and a single choice sheet at the end serves
 * whichever picker the editor has open. One disabled flag, worked out once, holds the fields and
 * buttons together while a save is unsettled or choices are loading.
 */
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import { Divider } from "react-native-paper";
import type { CatalogueKind } from "../../../catalogue/catalogue-records";
import { isReady } from "../../../kept-saves/save-workflow";
import { LONGEST_QUANTITY } from "../../../trips/checks";
import { MOST_LINES } from "../../../trips/rules";
import type { TripWorkflowSnapshot } from "../../../trips/workflow";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { LiveText } from "../../../ui/frames/live-text";
import { officeColors } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { SelectionField } from "../../../ui/kit/choices/selection-field";
import { FormSection } from "../../../ui/kit/form-section";
import { useScheme } from "../../../ui/theme/scheme";
import { space } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { CatalogueChoiceSheet } from "./catalogue-choice-sheet";
import type { TripDraftEditor, TripDraftLine } from "./trip-draft-editor";

export interface CompanyTripDraftFormProps {
  editor: TripDraftEditor;
  /** The state of the workflow that saves trips. */
  flow: TripWorkflowSnapshot;
}

/**
 * The satisfies check ties these keys to catalogue kinds but keeps the exact three, so the helper
 * below accepts no other kind. Material is left out because its choice belongs to one line and
 * needs that line's key.
 */
const FIELDS = {
  customer: { label: "Customer", placeholder: "Choose customer", icon: "office-building-outline" },
  site: { label: "Delivery site", placeholder: "Choose site", icon: "map-marker-outline" },
  truck: { label: "Truck", placeholder: "Choose truck", icon: "truck-outline" },
} satisfies Partial<Record<CatalogueKind, object>>;

/** Plans a new trip from the company's catalogue. */
export function CompanyTripDraftForm({ editor, flow }: CompanyTripDraftFormProps) {
  useScheme();
  const { draft, picker, error } = useSnapshot(editor);
  // A line that is added or removed moves another line's button below the finger.
  useMovedButtons(draft?.lines.length);
  // The hooks above must stay before this return, because React needs the same hooks on each
  // render. That is why the line count is read with draft?. while the draft may still be null.
  if (!draft) return null;
  const { customer, lines } = draft;
  // With no picker open the comparison is undefined === true, which is false, so a missing picker
  // doesn't lock the form. An open one locks it only while its choices load.
  const disabled = !isReady(flow) || picker?.loading === true;

  // The value is undefined until something is chosen. A site also waits for the customer, since
  // site records point to their customer through parentId.
  const selection = (kind: keyof typeof FIELDS) => (
    <SelectionField
      {...FIELDS[kind]}
      value={draft[kind]?.label}
      disabled={disabled || (kind === "site" && !customer)}
      onPress={() => void editor.choices(kind)}
    />
  );
  return (
    <>
      <Heading>Trip details</Heading>
      <Words>Plan the delivery, save a draft, then choose your driver.</Words>
      {flow.kind === "pending" && (
        <AlertText>
          A submitted save needs checking. Your original request is retained; do not submit it again.
        </AlertText>
      )}
      <LiveText>
        {flow.kind === "confirmed"
          ? "Draft save confirmed. Finish checking before starting another draft."
          : ""}
      </LiveText>
      <FormSection number="01" title="Delivery details">
        {selection("customer")}
        {selection("site")}
        {!customer && <Words>Choose a customer to see their delivery sites.</Words>}
      </FormSection>
      <FormSection number="02" title="Vehicle">
        {selection("truck")}
      </FormSection>
      <FormSection number="03" title="Materials & quantities">
        {lines.map((line, place) => (
          <MaterialLine
            key={line.key}
            line={line}
            number={place + 1}
            editor={editor}
            disabled={disabled}
            isOnly={lines.length === 1}
          />
        ))}
        <ReceiptAction
          quiet
          icon="plus"
          disabled={disabled || lines.length >= MOST_LINES}
          onPress={editor.addLine}
        >
          Add material line
        </ReceiptAction>
      </FormSection>
      <Card style={{ backgroundColor: officeColors.amberSoft, borderColor: officeColors.amber }}>
        <Heading small>Driver comes next</Heading>
        <Line>
          Save this draft first. You can then choose a named driver and confirm the assignment separately.
        </Line>
      </Card>
      <AlertText>{error}</AlertText>
      <ReceiptAction
        primary
        accessibilityLabel="Save company trip draft"
        disabled={disabled}
        onPress={() => void editor.save()}
      >
        Save draft
      </ReceiptAction>
      <ReceiptAction
        quiet
        accessibilityLabel="Discard unsubmitted draft"
        disabled={disabled}
        onPress={editor.close}
      >
        Discard draft
      </ReceiptAction>
      <Words>
        Unsubmitted entries clear when you leave or lock the app. Submitted requests remain available for
        checking. No delivery is confirmed or charge posted here.
      </Words>
      {picker && (
        <CatalogueChoiceSheet
          key={`${picker.kind} ${picker.lineKey}`}
          picker={picker}
          disabled={disabled}
          choose={editor.choose}
          close={editor.closeChoices}
          next={() => void editor.nextChoices()}
        />
      )}
    </>
  );
}

interface MaterialLineProps {
  /**
   * Must stay the same object while the line is unchanged, because memo compares props by
   * identity.
   */
  line: TripDraftLine;
  number: number;
  /**
   * The whole editor is passed, not ready-made callbacks: new arrow functions from the parent
   * would differ on each render and defeat the memo.
   */
  editor: TripDraftEditor;
  disabled: boolean;
  /**
   * Hides the remove button, so this form can't take away the last line.
   */
  isOnly: boolean;
}

/** One load of the trip. Drawn again only when it changes itself: a trip may have fifty. */
const MaterialLine = memo(function MaterialLine(props: MaterialLineProps) {
  const { line, number, editor, disabled, isOnly } = props;
  const { key, material, quantity } = line;
  // Without a material this is null or undefined, and the hint below takes its place. Unit "m3"
  // gives "Unit: m3", and "piece" gives "Unit: piece · Whole pieces only".
  const unit = material && `Unit: ${material.unit}${material.unit === "piece" ? " · Whole pieces only" : ""}`;
  // The quantity stays locked until a material sets its unit, and it is passed on as the text that
  // was typed, with the line's key to say where it belongs.
  return (
    <View style={styles.line}>
      {number > 1 && <Divider />}
      <SelectionField
        label={`Material ${number}`}
        placeholder="Choose material"
        icon="cube-outline"
        value={material?.label}
        disabled={disabled}
        onPress={() => void editor.choices("material", key)}
      />
      <Words>{unit ?? "Choose a material to establish the unit."}</Words>
      <TextField
        label={`Quantity ${number}`}
        keyboardType="decimal-pad"
        maxLength={LONGEST_QUANTITY}
        disabled={disabled || !material}
        value={quantity}
        onChangeText={(text) => editor.setQuantity(key, text)}
      />
      {!isOnly && (
        <ReceiptAction quiet disabled={disabled} onPress={() => editor.removeLine(key)}>
          {`Remove line ${number}`}
        </ReceiptAction>
      )}
    </View>
  );
});

const styles = StyleSheet.create({ line: { gap: space.md } });
