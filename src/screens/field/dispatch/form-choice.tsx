import { Text } from "react-native";
import { officeStyles } from "../../../ui/frames/office-styles";
import { OptionButtons, type OptionButtonsProps } from "../../../ui/kit/option-buttons";

export interface FormChoiceProps<Value extends string> extends OptionButtonsProps<Value> {
  title: string;
  /** What every button says before its option, where that isn't the title. */
  name?: string;
  /** Says what to do when there is nothing to choose. */
  none?: string;
}

/** One choice of a form, below its title. Each button says what it is an option of, for who hears it alone. */
export function FormChoice<Value extends string>(props: FormChoiceProps<Value>) {
  const { title, name = title, none = "", options, ...choice } = props;
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        {title}
      </Text>
      {options.length === 0 ? (
        <Text style={officeStyles.body}>{none}</Text>
      ) : (
        <OptionButtons
          {...choice}
          options={options.map(({ value, label }) => ({ value, label: `${name} · ${label}` }))}
        />
      )}
    </>
  );
}
