import type { DraftEntries } from "../../../field/controller/capture-steps";
import type { FieldController } from "../../../field/controller/field-controller";
import type { FieldDraft } from "../../../field/draft";
import { TextField, type TextFieldProps } from "../../../ui/frames/text-field";
import { OptionButtons } from "../../../ui/kit/choices/option-buttons";
import type { Option } from "../../../ui/kit/choices/options";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/** What every part of a report's form is given. */
export interface ReportPartProps {
  field: FieldController;
  /** The report as it was when the form was drawn. Each part reads newer entries by itself. */
  draft: FieldDraft;
  /** The entries can be read, and not changed. */
  disabled: boolean;
}

/** The report as it is now. Once it was saved or given up, its form is still there for a moment. */
export const draftNow = ({ field, draft }: Pick<ReportPartProps, "field" | "draft">): FieldDraft =>
  field.getSnapshot().draft ?? draft;

/** Reads a part of the report. The component is drawn again when this part changes, and for no other keystroke. */
export function useDraftPart<Part>(
  { field, draft }: Pick<ReportPartProps, "field" | "draft">,
  select: (draft: FieldDraft) => Part,
): Part {
  return useSnapshotPart(field, (snapshot) => select(snapshot.draft ?? draft));
}

export interface ReportTextProps
  extends ReportPartProps, Omit<TextFieldProps, keyof ReportPartProps | "value" | "onChangeText"> {
  entry: "receiver" | "reason" | "amount" | "date" | "description" | "reference";
}

/** One text of the report. */
export function ReportText({ entry, field, draft, disabled, ...input }: ReportTextProps) {
  const text = useDraftPart({ field, draft }, (now) => now[entry]);
  return (
    <TextField
      value={text}
      onChangeText={(next) => field.edit(draftNow({ field, draft }), { [entry]: next })}
      editable={!disabled}
      maxLength={LONGEST_LINE}
      {...input}
    />
  );
}

export const LONGEST_LINE = 160;

type ChoiceName = "outcome" | "category" | "paymentClaim" | "method" | "date";

export interface ReportChoiceProps<Name extends ChoiceName> extends ReportPartProps {
  entry: Name;
  options: readonly Option<DraftEntries[Name]>[];
}

/** One of the report's choices. */
export function ReportChoice<Name extends ChoiceName>(props: ReportChoiceProps<Name>) {
  const { entry, options, field, disabled } = props;
  return (
    <OptionButtons
      options={options}
      value={useDraftPart(props, (now) => now[entry])}
      onChange={(value) => field.edit(draftNow(props), { [entry]: value })}
      disabled={disabled}
    />
  );
}
