import { View } from "react-native";
import { Card } from "../../ui/frames/card";
import { Line, Note, Words } from "../../ui/frames/words";
import { operationPresentation } from "./request-presentation";

/** The very request that is or was sent, field by field. */
export function OperationRequestSummary({ bytes }: { bytes: string }) {
  const { title, fields, meaning } = operationPresentation(bytes);
  return (
    <Card title={title}>
      {fields.map(({ label, value }) => (
        <View key={label}>
          <Note>{label}</Note>
          <Line selectable strong>
            {value}
          </Line>
        </View>
      ))}
      <Words>{meaning}</Words>
    </Card>
  );
}
