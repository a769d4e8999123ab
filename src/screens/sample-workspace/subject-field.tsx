import type { Option } from "../../ui/kit/choices/options";
import { SelectionField, type SelectionFieldProps } from "../../ui/kit/choices/selection-field";
import type { SampleWorkspace } from "./use-sample-workspace";

export interface SubjectFieldProps extends Omit<SelectionFieldProps, "disabled" | "onPress"> {
  workspace: SampleWorkspace;
  /** Of the list. */
  title: string;
  options: readonly Option[];
  select(value: string): void;
}

/** What the entries are made for. It can't be changed while there are any: they never reach another. */
export function SubjectField({ workspace, title, options, select, ...field }: SubjectFieldProps) {
  const { isOpen, hasEntries, choose } = workspace;
  return (
    <SelectionField
      {...field}
      disabled={!isOpen || hasEntries}
      onPress={() => choose({ title, options, choose: select })}
    />
  );
}
