import { Text, View } from "react-native";
import { officeStyles } from "../../ui/frames/office-styles";
import { Heading, Words } from "../../ui/frames/words";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";
import { operationPresentation } from "./request-presentation";

/** The very request that is or was sent, field by field. */
export function OperationRequestSummary({ bytes }: { bytes: string }) {
  const { ink, muted } = useRoles();
  const { title, fields, meaning } = operationPresentation(bytes);
  return (
    <View style={officeStyles.card}>
      <Heading>{title}</Heading>
      {fields.map(({ label, value }) => (
        <View key={label}>
          <Text style={[type.small, { color: muted }]}>{label}</Text>
          <Text selectable style={[type.bodyStrong, { color: ink }]}>
            {value}
          </Text>
        </View>
      ))}
      <Words>{meaning}</Words>
    </View>
  );
}
