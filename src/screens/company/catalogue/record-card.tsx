import type { ReactNode } from "react";
import { Text, View } from "react-native";
import type { CatalogueRecord } from "../../../catalogue/catalogue-records";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { Words } from "../../../ui/frames/words";
import { type } from "../../../ui/theme/tokens";

export interface RecordCardProps {
  record: CatalogueRecord;
  hasVersion?: boolean;
  /** What can be done with it. */
  children: ReactNode;
}

/** One record of the catalogue. */
export function RecordCard({ record, hasVersion = false, children }: RecordCardProps) {
  const { label, status, version, unit, ownership } = record;
  const facts = [status, hasVersion && `Version ${version}`, unit, ownership];
  return (
    <View style={officeStyles.card}>
      <Text role="heading" style={[type.bodyStrong, { color: officeColors.ink }]}>
        {label}
      </Text>
      <Words>{facts.filter(Boolean).join(" · ")}</Words>
      {children}
    </View>
  );
}
