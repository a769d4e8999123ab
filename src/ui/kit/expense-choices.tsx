import { StyleSheet, View } from "react-native";
import { TouchableRipple } from "react-native-paper";
import { Action } from "../frames/action";
import { officeStyles } from "../frames/office-styles";
import { pageStyles } from "../frames/scrolling-page";
import { Heading, Line } from "../frames/words";
import { useScheme } from "../theme/scheme";
import { space, touch } from "../theme/tokens";
import type { Option } from "./options";
import { SlidingPage } from "./sliding-page";

/** What a form asks its screen to let the user choose. The screen shows `ExpenseChoices` meanwhile. */
export interface ChoiceRequest<Value extends string = string> {
  title: string;
  options: readonly Option<Value>[];
  choose(value: Value): void;
}

/** The whole screen as one list of choices. */
export function ExpenseChoices({ choice, close }: { choice: ChoiceRequest; close(): void }) {
  useScheme();
  return (
    <SlidingPage title={choice.title} onClose={close}>
      <View style={pageStyles.column}>
        <View style={officeStyles.between}>
          <Heading style={styles.title}>{choice.title}</Heading>
          <Action onPress={close}>Close choices</Action>
        </View>
        {choice.options.map(({ value, label }) => (
          <TouchableRipple
            key={value}
            borderless
            role="button"
            accessibilityLabel={label}
            // The form has taken the choice before it shows again.
            onPress={() => {
              choice.choose(value);
              close();
            }}
            style={[officeStyles.card, styles.option]}
          >
            <Line>{label}</Line>
          </TouchableRipple>
        ))}
      </View>
    </SlidingPage>
  );
}

const styles = StyleSheet.create({
  title: { flexShrink: 1 },
  option: { minHeight: touch, justifyContent: "center", paddingVertical: space.md },
});
