import { CheckRow } from "../frames/check-row";
import { TextField, type TextFieldProps } from "../frames/text-field";
import { useSnapshotPart } from "../use-snapshot";
import type { ChoiceRequest } from "./choices/expense-choices";
import type { Option } from "./choices/options";
import { SelectionField } from "./choices/selection-field";
import type { Entries } from "./entries";

/** The names of the entries whose value is of this type. */
type EntryOf<Draft, Value> = {
  [Name in keyof Draft]-?: Draft[Name] extends Value ? Name : never;
}[keyof Draft];

export interface EntryTextProps<Draft extends object> extends Omit<
  TextFieldProps,
  "value" | "onChangeText" | "editable" | "disabled"
> {
  entries: Entries<Draft>;
  entry: EntryOf<Draft, string>;
  disabled?: boolean | undefined;
}

/** One text of a form. */
export function EntryText<Draft extends object>(props: EntryTextProps<Draft>) {
  const { entries, entry, disabled = false, ...input } = props;
  return (
    <TextField
      value={useSnapshotPart(entries, (draft) => draft[entry]) as string}
      onChangeText={(text) => entries.change({ [entry]: text } as Partial<Draft>)}
      editable={!disabled}
      {...input}
    />
  );
}

export interface EntryCheckProps<Draft extends object> {
  entries: Entries<Draft>;
  entry: EntryOf<Draft, boolean | undefined>;
  label: string;
  disabled?: boolean | undefined;
}

/** One box to tick. */
export function EntryCheck<Draft extends object>(props: EntryCheckProps<Draft>) {
  const { entries, entry, label, disabled = false } = props;
  return (
    <CheckRow
      label={label}
      checked={useSnapshotPart(entries, (draft) => draft[entry] === true)}
      disabled={disabled}
      // A form has only one box: the user's word that everything in it was checked. Refusals call it "verified".
      refusedAs="verified"
      onChange={(isChecked) => entries.change({ [entry]: isChecked } as Partial<Draft>)}
    />
  );
}

export interface EntrySelectionProps<Draft extends object, Name extends keyof Draft & string> {
  entries: Entries<Draft>;
  entry: Name;
  label: string;
  placeholder: string;
  icon: string;
  /** The title of the list. */
  title: string;
  options: readonly Option<NonNullable<Draft[Name]> & string>[];
  /** Set together with each choice, to clear what was entered for the one before. */
  reset?: Partial<Draft>;
  disabled?: boolean | undefined;
  /** Asks the screen to show the list. */
  choose(request: ChoiceRequest): void;
}

/** One entry that is chosen from a list which never changes. */
export function EntrySelection<Draft extends object, Name extends keyof Draft & string>(
  props: EntrySelectionProps<Draft, Name>,
) {
  const { entries, entry, title, options, reset, disabled = false, choose, ...field } = props;
  const chosen = useSnapshotPart(entries, (draft) => draft[entry]);
  return (
    <SelectionField
      {...field}
      refusedAs={entry}
      disabled={disabled}
      value={options.find(({ value }) => value === chosen)?.label}
      onPress={() =>
        choose({
          title,
          options,
          choose: (value) => entries.change({ ...reset, [entry]: value }),
        })
      }
    />
  );
}
