import { useLayoutEffect } from "react";
import type { DispatchCommand } from "../../../field-protocol/dispatch/commands";
import type { SetupKind, SetupRecord } from "../../../field-protocol/dispatch/setup-records";

/** What the workspace gives each of its forms. A form sends nothing: it says what it would like to be saved. */
export interface DispatchFormProps {
  busy: boolean;
  /** A new random id. */
  id(): string;
  onPreview(command: DispatchCommand): void;
  /** Gives the entries up. */
  onBack(): void;
  /** Leaving would lose something, until the returned function is called. */
  holdEntries(): () => void;
}

/**
 * Says whether leaving would lose what was entered in a form, or in a part of one. What the form itself began
 * with is no entry, nor is what was taken back.
 */
export function useEntered(
  { holdEntries }: Pick<DispatchFormProps, "holdEntries">,
  isEntered: boolean,
): void {
  // In layout: it is known before the next press can come.
  useLayoutEffect(() => (isEntered ? holdEntries() : undefined), [holdEntries, isEntered]);
}

/** What new work can be planned with. */
export const usableRecords = (records: readonly SetupRecord[], kind: SetupKind): readonly SetupRecord[] =>
  records.filter((record) => record.kind === kind && record.status === "active" && !record.legacy);
