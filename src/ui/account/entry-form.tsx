import { useRef, useState } from "react";
import { StyleSheet, View, type TextInput as NativeTextInput } from "react-native";
import { ReceiptAction } from "../frames/receipt-action";
import { fieldButton, TextField, type TextFieldProps } from "../frames/text-field";
import { space } from "../theme/tokens";

export interface Entry extends Omit<TextFieldProps, "value" | "onChangeText"> {
  value: string;
  onChangeText(text: string): void;
  /** The text is hidden until the user asks to see it. Blanks count: a password may begin or end with them. */
  isPassword?: boolean;
  /** Codes are told and printed in capital letters. */
  inCapitals?: boolean;
}

export interface EntryFormProps {
  entries: readonly Entry[];
  /** What the button says. */
  action: string;
  /** Whether the button is the screen's main one, as it is by default. */
  primary?: boolean;
  disabled?: boolean;
  /** Whether the button may be pressed. By default it may once every field is filled in. */
  isComplete?: boolean;
  onSubmit(): void;
}

/**
 * Fields for addresses, codes and passwords, and the button that sends them. The keyboard's own button
 * leads on to the next field, and does what the form's button does once that may be pressed.
 */
export function EntryForm(props: EntryFormProps) {
  const { entries, action, primary = true, disabled = false } = props;
  const { isComplete = entries.every(isFilled) } = props;
  const inputs = useRef(new Map<number, Pick<NativeTextInput, "focus">>());
  // One button shows all passwords of the form: a new one is compared with its repetition.
  const [showsPasswords, setShowsPasswords] = useState(false);
  const eye = fieldButton({
    icon: showsPasswords ? "eye-off" : "eye",
    label: showsPasswords ? "Hide password" : "Show password",
    onPress: () => setShowsPasswords(!showsPasswords),
  });

  function submit() {
    setShowsPasswords(false);
    props.onSubmit();
  }
  return (
    // The role tells a browser's password manager which fields belong together.
    <View role="form" style={styles.form}>
      {entries.map(({ isPassword, inCapitals, onChangeText, ...input }, place) => (
        <TextField
          key={input.label}
          // These texts are exact: no keyboard should change them.
          autoCorrect={false}
          autoCapitalize={inCapitals ? "characters" : "none"}
          secureTextEntry={isPassword === true && !showsPasswords}
          right={isPassword === true && eye}
          disabled={disabled}
          onChangeText={(text) => onChangeText(inCapitals ? text.toUpperCase() : text)}
          ref={(mounted: Pick<NativeTextInput, "focus"> | null) => {
            if (mounted) inputs.current.set(place, mounted);
          }}
          returnKeyType={isComplete ? "go" : "next"}
          submitBehavior={isComplete ? "blurAndSubmit" : "submit"}
          onSubmitEditing={() => {
            if (isComplete) submit();
            else inputs.current.get((place + 1) % entries.length)?.focus();
          }}
          {...input}
        />
      ))}
      <ReceiptAction primary={primary} disabled={disabled || !isComplete} onPress={submit}>
        {action}
      </ReceiptAction>
    </View>
  );
}

function isFilled({ value, isPassword }: Entry) {
  return isPassword ? value !== "" : value.trim() !== "";
}

/** The texts of a form, by name. */
export function useEntries<Name extends string>(initial: Readonly<Record<Name, string>>) {
  const [texts, setTexts] = useState(initial);
  // Changes build on the latest texts, not on those drawn: a password manager fills several fields at once.
  const change = (changed: Partial<Record<Name, string>>) =>
    setTexts((latest) => ({ ...latest, ...changed }));
  const entry = (name: Name) => ({
    value: texts[name],
    onChangeText: (text: string) => change({ [name]: text } as Partial<Record<Name, string>>),
  });
  return { texts, change, entry };
}

const styles = StyleSheet.create({ form: { gap: space.lg } });
