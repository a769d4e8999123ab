import { StyleSheet, View, type TextInput } from "react-native";
import { Icon } from "react-native-paper";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { DetailItem } from "../../../ui/frames/detail-item";
import { LiveText } from "../../../ui/frames/live-text";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { officeColors } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Note, Words } from "../../../ui/frames/words";
import { FormSection } from "../../../ui/kit/form-section";
import { useScheme } from "../../../ui/theme/scheme";
import { radius, space } from "../../../ui/theme/tokens";
import type { SampleAssignment } from "../../../workspaces/lab/assignments";
import type { LabReportEntry } from "../../../workspaces/lab/lab-report";
import { DeliveryPhoto } from "./delivery-photo";

export interface DeliveryReportFormProps {
  assignment: SampleAssignment;
  entry: LabReportEntry;
  onChange(changes: Partial<LabReportEntry>): void;
  /** Called with the field of the quantity, which gets the focus when its entry is refused. */
  quantityField(field: Pick<TextInput, "focus"> | null): void;
  /** What is wrong with the entries. */
  refusal: string;
  /** What went wrong with the camera or the save. */
  error: string;
  /** Why nothing can be saved on this phone; empty while it can. */
  storageError: string;
  /** The phone's storage is open. */
  ready: boolean;
  /** The camera is open, or the report is being saved. */
  busy: boolean;
  /** Nobody knows whether the last save went through. */
  uncertain: boolean;
  /** The phone won't ask again whether the app may use the camera. */
  isCameraBlocked: boolean;
  onTakePhoto(): void;
  onOpenSettings(): void;
  onSave(): void;
}

/** What was delivered, to whom, and the photo that proves it. */
export function DeliveryReportForm(props: DeliveryReportFormProps) {
  useScheme();
  const { assignment, entry, onChange, quantityField, refusal, error, storageError } = props;
  const { ready, busy, uncertain, isCameraBlocked, onTakePhoto, onOpenSettings, onSave } = props;
  return (
    <>
      <Card>
        <DetailItem icon="map-marker-outline" label="Delivery site" value={assignment.site} />
        <DetailItem
          icon="truck-outline"
          label="Truck · Trip reference"
          value={`${assignment.truck} · ${assignment.id}`}
        />
        <DetailItem
          icon="cube-outline"
          label="Planned delivery"
          value={`${assignment.quantity} m³ · ${assignment.material}`}
        />
      </Card>
      <FormSection number="01" title="Actual delivery">
        <Words>Enter what was delivered, even if it differs from the plan.</Words>
        <View style={styles.field}>
          <TextField
            ref={quantityField}
            label="Quantity (m³)"
            accessibilityLabel="Delivered quantity (m³)"
            value={entry.quantity}
            onChangeText={(quantity) => onChange({ quantity })}
            keyboardType="decimal-pad"
            editable={!busy}
          />
          <Note>m³ · Up to 3 decimal places</Note>
          {/* A refusal leads back to this field, far above the button that was pressed. */}
          <AlertText>{refusal}</AlertText>
        </View>
      </FormSection>
      <FormSection number="02" title="Received by">
        <TextField
          label="Receiver name"
          accessibilityLabel="Sample receiver’s name"
          value={entry.receiver}
          onChangeText={(receiver) => onChange({ receiver })}
          maxLength={80}
          editable={!busy}
        />
      </FormSection>
      <FormSection number="03" title="Delivery photo">
        <Words>Use an object or blank paper as your sample photo. Avoid people and private documents.</Words>
        {entry.photoUri === "" ? (
          <View style={[styles.empty, { borderColor: officeColors.line }]}>
            <Icon source="camera-outline" size={36} color={officeColors.muted} />
            <Words>No photo yet</Words>
          </View>
        ) : (
          <>
            <DeliveryPhoto key={entry.photoUri} uri={entry.photoUri} label="Sample delivery photo preview" />
            <Words>Photo selected · Save the report to keep it on this phone.</Words>
          </>
        )}
        <ReceiptAction icon="camera-outline" disabled={busy} onPress={onTakePhoto}>
          {entry.photoUri === "" ? "Take sample photo" : "Retake photo"}
        </ReceiptAction>
        {isCameraBlocked && (
          <ReceiptAction quiet accessibilityLabel="Open app permissions" onPress={onOpenSettings}>
            App permissions
          </ReceiptAction>
        )}
      </FormSection>
      <AlertText>{storageError}</AlertText>
      <LiveText>
        {ready || storageError !== ""
          ? ""
          : "Opening local storage. Saving is unavailable until it is ready."}
      </LiveText>
      <AlertText>{error}</AlertText>
      <LocalNotice title="Save now, keep it here">
        Not saved yet. Saving needs no internet. Upload is unavailable in this lab.
      </LocalNotice>
      <ReceiptAction primary loading={busy} disabled={busy || !ready || uncertain} onPress={onSave}>
        Save on this phone
      </ReceiptAction>
    </>
  );
}

const styles = StyleSheet.create({
  field: { gap: space.xs },
  empty: {
    minHeight: 112,
    alignItems: "center",
    justifyContent: "center",
    gap: space.sm,
    padding: space.lg,
    borderWidth: 2,
    borderStyle: "dashed",
    borderRadius: radius.card,
  },
});
