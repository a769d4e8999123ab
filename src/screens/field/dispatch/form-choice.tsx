import { Heading, Words } from "../../../ui/frames/words";
import { OptionButtons, type OptionButtonsProps } from "../../../ui/kit/choices/option-buttons";

export interface FormChoiceProps<Value extends string> extends OptionButtonsProps<Value> {
  title: string;
  /** What a screen reader says before each option, where that isn't the title. */
  name?: string;
  /** Says what to do when there is nothing to choose. */
  none?: string;
}

/** One choice of a form, below its title. Each button names what it chooses, for people who hear only the button. */
export function FormChoice<Value extends string>(props: FormChoiceProps<Value>) {
  const { title, name = title, none = "", options, ...choice } = props;
  return (
    <>
      <Heading>{title}</Heading>
      {options.length === 0 ? (
        <Words>{none}</Words>
      ) : (
        <OptionButtons
          {...choice}
          sharedWords={`${name} · `}
          options={options.map(({ value, label }) => ({ value, label: `${name} · ${label}` }))}
        />
      )}
    </>
  );
}
