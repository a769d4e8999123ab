/*
 * Lets the user pick one record from a page of the catalogue, or go on to the next page. The
 * records, the loading state and the message come from the picker, while the search text lives
 * here and filters what has already been loaded. A press on a card reports the record's id through
 * choose; this component neither keeps the choice nor closes itself.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { ActivityIndicator, Icon } from "react-native-paper";
import { isFound } from "../../../basics/texts";
import type { CatalogueRecord } from "../../../catalogue/catalogue-records";
import { LiveText } from "../../../ui/frames/live-text";
import { officeColors } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Line, Words } from "../../../ui/frames/words";
import { ChoiceCard, ChoicesPage } from "../../../ui/kit/choices/choices-page";
import { byName } from "../../../ui/kit/choices/in-order";
import { SearchField } from "../../../ui/kit/search-field";
import { useScheme } from "../../../ui/theme/scheme";
import { space } from "../../../ui/theme/tokens";
import type { CataloguePicker } from "./trip-draft-editor";

/**
 * What the picker holds is changed by the owner of these callbacks. The disabled flag blocks the
 * cards and the button for the next page, but neither the search nor closing.
 */
export interface CatalogueChoiceSheetProps {
  picker: CataloguePicker;
  disabled: boolean;
  choose(recordId: string): void;
  close(): void;
  next(): void;
}

/** One page of the catalogue over the whole screen. The search finds only what is on this page. */
export function CatalogueChoiceSheet({ picker, disabled, choose, close, next }: CatalogueChoiceSheetProps) {
  // A nextAfterId of null means that there is no further page, and its button is left out. An
  // empty message means that there is nothing to tell.
  const { kind, records, nextAfterId, loading, message } = picker;
  const [search, setSearch] = useState("");
  // Filtered anew on each render, so a page that arrives while a search is typed is narrowed at
  // once. The words about no matches wait until loading is over and there is no message, or they
  // would pass off an unfinished or failed load as an empty result.
  const found = byName(records).filter(({ label }) => isFound(label, search));
  return (
    <ChoicesPage title={`Choose ${kind}`} close={close}>
      <SearchField
        label="Search this page"
        accessibilityLabel="Search choices"
        value={search}
        onChangeText={setSearch}
      />
      {loading && <ActivityIndicator accessibilityLabel="Loading choices" />}
      <LiveText>{message}</LiveText>
      {found.map((record) => (
        <Choice key={record.id} record={record} disabled={disabled} onPress={() => choose(record.id)} />
      ))}
      {!loading && message === "" && found.length === 0 && <Words>No matching choices on this page.</Words>}
      {nextAfterId !== null && (
        <ReceiptAction
          quiet
          disabled={disabled}
          onPress={() => {
            // The text was meant for the page being left. Kept, it could hide the whole next page
            // and make it look empty.
            setSearch("");
            next();
          }}
        >
          Next catalogue page
        </ReceiptAction>
      )}
    </ChoicesPage>
  );
}

interface ChoiceProps {
  record: CatalogueRecord;
  disabled: boolean;
  onPress(): void;
}

function Choice({ record: { label, unit, ownership }, disabled, onPress }: ChoiceProps) {
  useScheme();
  // The unit goes before the ownership, which is shown for a record without a unit. A record
  // "Sand" with the unit "m3" gives the card the label "Sand (m3)"; with neither, the label stands
  // alone.
  const detail = unit ?? ownership;
  return (
    <ChoiceCard
      label={detail === null ? label : `${label} (${detail})`}
      disabled={disabled}
      onPress={onPress}
    >
      <View style={styles.row}>
        <View style={styles.words}>
          <Line strong>{label}</Line>
          {detail !== null && <Words>{detail}</Words>}
        </View>
        <Icon source="chevron-right" size={24} color={officeColors.muted} />
      </View>
    </ChoiceCard>
  );
}

/**
 * The words take the width that is left, which keeps the chevron at the right edge.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: space.md },
  words: { flex: 1 },
});
