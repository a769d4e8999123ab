import { Words } from "../../frames/words";
import { KnownLine, useKnownWords } from "../known-records";
import { ChoiceCard, ChoicesPage } from "./choices-page";
import type { Option } from "./options";

/** A list that a form asks its screen to show. The screen shows it as `ExpenseChoices`, until one is chosen. */
export interface ChoiceRequest<Value extends string = string> {
  title: string;
  options: readonly Option<Value>[];
  choose(value: Value): void;
}

/** The list of a `ChoiceRequest` on a page of its own. */
export function ExpenseChoices({ choice, close }: { choice: ChoiceRequest; close(): void }) {
  const known = useKnownWords();
  return (
    <ChoicesPage title={choice.title} close={close}>
      {choice.options.length === 0 && <Words>There is nothing to choose yet.</Words>}
      {choice.options.map(({ value, label }) => (
        <ChoiceCard
          key={value}
          label={known(label).spoken}
          // The value is set before the page closes, so that the form never shows the old one again.
          onPress={() => {
            choice.choose(value);
            close();
          }}
        >
          <KnownLine>{label}</KnownLine>
        </ChoiceCard>
      ))}
    </ChoicesPage>
  );
}
