import type { Option } from "../../ui/kit/choices/options";
import { SelectionField, type SelectionFieldProps } from "../../ui/kit/choices/selection-field";
import type { SampleWorkspace } from "./use-sample-workspace";

export interface SubjectFieldProps extends Omit<SelectionFieldProps, "disabled" | "onPress"> {
  workspace: SampleWorkspace;
  /** The title of the list. */
  title: string;
  options: readonly Option[];
  select(value: string): void;
}

/**
 * Chooses the trip, person or expense that the entries are about. Locked while there are entries: they were made for
 * this one.
 */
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
