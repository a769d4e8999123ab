/*
 * Shows one trip with the drivers it can be given to, and asks for a confirmation before anything
 * is saved. The trip, the drivers, the selection and the error live in the assignment object and
 * are read through its snapshot; just the search text is kept here. Choosing a driver changes the
 * selection, and saving is a press of its own. The workflow's state comes in separately and
 * decides, together with loading and checking, whether the form can be used.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { Icon } from "react-native-paper";
import { isFound } from "../../../basics/texts";
import { isReady } from "../../../kept-saves/save-workflow";
import type { TripWorkflowSnapshot } from "../../../trips/workflow";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { Checkable } from "../../../ui/frames/checkable";
import { LiveText } from "../../../ui/frames/live-text";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { byName } from "../../../ui/kit/choices/in-order";
import { FormSection } from "../../../ui/kit/form-section";
import { SearchField } from "../../../ui/kit/search-field";
import { useScheme } from "../../../ui/theme/scheme";
import { space } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import type { DriverEntry } from "./driver-directory";
import type { TripAssignment } from "./trip-assignment";
import { standingOf, TripMaterials } from "./trip-words";

/**
 * Two sources that have to belong together: the assignment holds what is being chosen, the flow
 * tells how far its saving has come.
 */
export interface CompanyTripAssignmentFormProps {
  assignment: TripAssignment;
  /** The state of the workflow that saves trips. */
  flow: TripWorkflowSnapshot;
}

/** Gives one trip to a driver. */
export function CompanyTripAssignmentForm({ assignment, flow }: CompanyTripAssignmentFormProps) {
  // Both hooks stand before the early return, since React needs the same hooks in the same order
  // on every render, with or without a trip.
  const { trip, drivers, selected, loading, checking, error } = useSnapshot(assignment);
  const [search, setSearch] = useState("");
  if (!trip) return null;
  // One flag for the search, the radios and the buttons. Nothing can be changed while drivers are
  // loading, while an assignment is being checked, or while the workflow isn't ready for another
  // save.
  const disabled = !isReady(flow) || loading || checking;
  const found = byName(drivers).filter(({ label }) => isFound(label, search));
  // Looked up among all loaded drivers, not among those found. A search that hides the chosen
  // driver therefore leaves the question "Assign … to …?" in place, and the user still sees whom
  // the confirmation is for. If a new list lacks that driver, the question goes.
  const chosen = drivers.find(({ id }) => id === selected);
  // An empty list has two causes. When drivers were loaded, the search hid them; otherwise there
  // are none to choose from. It is shown once loading is over, so a list on its way isn't called
  // empty.
  const none =
    drivers.length > 0
      ? "No drivers match your search."
      : "No active drivers available. Keep the draft and try again later.";
  // The assignment's close is handed over as a bare function, so it must work without being called
  // on its object. The calls to reload and save are not awaited: what this form shows of them
  // comes from the snapshot and the flow.
  return (
    <>
      <Heading>Choose a driver</Heading>
      <Words>Select an active driver, then confirm this trip assignment.</Words>
      <FormSection number="01" title="Selected trip">
        <View>
          <Heading small>{trip.customer.label}</Heading>
          <Words>{trip.site.label}</Words>
          <Words>{`${trip.truck.label} · ${standingOf(trip)}`}</Words>
          <TripMaterials trip={trip} />
        </View>
      </FormSection>
      <FormSection number="02" title="Active drivers">
        <SearchField label="Search drivers" disabled={disabled} value={search} onChangeText={setSearch} />
        <LiveText>{loading ? "Loading active drivers…" : ""}</LiveText>
        <View role="radiogroup" aria-label="Active drivers" style={styles.drivers}>
          {found.map((driver) => (
            <DriverChoice
              key={driver.id}
              driver={driver}
              isCurrent={driver.id === trip.driverId}
              checked={driver.id === selected}
              disabled={disabled}
              onPress={() => assignment.choose(driver.id)}
            />
          ))}
        </View>
        {!loading && found.length === 0 && <Words>{none}</Words>}
        <ReceiptAction
          quiet
          disabled={disabled}
          onPress={() => {
            // An old search could hide drivers that the refreshed list brings, so it is cleared
            // first.
            setSearch("");
            void assignment.reload();
          }}
        >
          Refresh driver list
        </ReceiptAction>
      </FormSection>
      {chosen && (
        <Card style={highlight()}>
          <Line strong>{`Assign ${chosen.label} to ${trip.truck.label} for this trip?`}</Line>
        </Card>
      )}
      <AlertText>{error}</AlertText>
      {flow.kind === "pending" && (
        <AlertText>
          Assignment result needs checking. The original request is kept; do not assign again.
        </AlertText>
      )}
      <LiveText>
        {flow.kind === "confirmed" ? "Assignment save confirmed. Finish checking to refresh the trip." : ""}
      </LiveText>
      <ReceiptAction
        primary
        loading={checking}
        accessibilityLabel="Confirm driver assignment"
        disabled={disabled}
        onPress={() => void assignment.save()}
      >
        Confirm assignment
      </ReceiptAction>
      <ReceiptAction
        quiet
        accessibilityLabel="Keep current assignment"
        disabled={disabled}
        onPress={assignment.close}
      >
        Keep current driver
      </ReceiptAction>
      <Words>
        Choosing a name does not save. Confirmation checks availability again. No driver notification is sent
        in this local preview.
      </Words>
    </>
  );
}

interface DriverChoiceProps {
  driver: DriverEntry;
  /** The trip is this driver's already. */
  isCurrent: boolean;
  /**
   * The selection in this form, which may differ from isCurrent. After another driver is chosen,
   * the old one still reads "Currently assigned" while the new one has the filled radio.
   */
  checked: boolean;
  disabled: boolean;
  onPress(): void;
}

/**
 * The rest of the props, checked, disabled and onPress, goes to Checkable as it is. A prop added
 * to DriverChoiceProps lands there too unless it is taken out here, as driver and isCurrent are.
 */
function DriverChoice({ driver, isCurrent, ...choice }: DriverChoiceProps) {
  useScheme();
  const { checked } = choice;
  const color = checked ? officeColors.amberInk : officeColors.muted;
  return (
    <Checkable
      role="radio"
      label={driver.label}
      {...choice}
      style={[officeStyles.card, checked && highlight()]}
    >
      <View style={styles.driver}>
        <Icon source="account-outline" size={24} color={color} />
        <View style={styles.words}>
          <Line strong>{driver.label}</Line>
          <Words>{isCurrent ? "Currently assigned" : "Active driver"}</Words>
        </View>
        <Icon source={checked ? "radiobox-marked" : "radiobox-blank"} size={24} color={color} />
      </View>
    </Checkable>
  );
}

/**
 * A function rather than a constant, so that the colours are read when a card is drawn and not
 * once when the module loads. The chosen row and the question below the list share it and so look
 * alike.
 */
const highlight = () => ({ backgroundColor: officeColors.amberSoft, borderColor: officeColors.amber });

const styles = StyleSheet.create({
  drivers: { gap: space.sm },
  driver: { flexDirection: "row", alignItems: "center", gap: space.md },
  words: { flex: 1 },
});
