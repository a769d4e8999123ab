/*
 * Draws a stored money request as a card, from the same words that the presentation makes of its
 * text. Parsing happens during the render, so text that is no request throws here.
 */
import { View } from "react-native";
import { Card } from "../../ui/frames/card";
import { Note, Words } from "../../ui/frames/words";
import { KnownLine, useKnownWords } from "../../ui/kit/known-records";
import { operationPresentation } from "./request-presentation";

/** The very request that is or was sent, field by field. */
export function OperationRequestSummary({ bytes }: { bytes: string }) {
  const { title, fields, meaning } = operationPresentation(bytes);
  const known = useKnownWords();
  // Labels serve as keys and must differ within a request. A fuel line's label holds a trip ID, so
  // a label can name a known record too.
  return (
    <Card title={title}>
      {fields.map(({ label, value }) => (
        <View key={label}>
          {known(label).names.length > 0 ? <KnownLine selectable>{label}</KnownLine> : <Note>{label}</Note>}
          <KnownLine selectable strong>
            {value}
          </KnownLine>
        </View>
      ))}
      <Words>{meaning}</Words>
    </Card>
  );
}
