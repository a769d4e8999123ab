import { Heading, Words } from "../../../ui/frames/words";
import { OptionButtons, type OptionButtonsProps } from "../../../ui/kit/choices/option-buttons";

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
