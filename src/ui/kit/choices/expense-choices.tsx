import { KnownLine, useKnownWords } from "../known-records";
import { ChoiceCard, ChoicesPage } from "./choices-page";
import type { Option } from "./options";

/** What a form asks its screen to let the user choose. The screen shows `ExpenseChoices` meanwhile. */
export interface ChoiceRequest<Value extends string = string> {
  title: string;
  options: readonly Option<Value>[];
  choose(value: Value): void;
}

/** What was asked for, to choose one of it. */
export function ExpenseChoices({ choice, close }: { choice: ChoiceRequest; close(): void }) {
  const known = useKnownWords();
  return (
    <ChoicesPage title={choice.title} close={close}>
      {choice.options.map(({ value, label }) => (
        <ChoiceCard
          key={value}
          label={known(label).spoken}
          // The form has taken the choice before it shows again.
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
