import type { DispatchCommand } from "../../../field-protocol/dispatch/commands";
import type { SetupKind, SetupRecord } from "../../../field-protocol/dispatch/setup-records";
import type { HeldEntries } from "../../../ui/held-entries";

/** What the workspace gives each of its forms. A form sends nothing: it says what it would like to be saved. */
export interface DispatchFormProps extends HeldEntries {
  busy: boolean;
  /** A new random id. */
  id(): string;
  onPreview(command: DispatchCommand): void;
  /** Gives the entries up. */
  onBack(): void;
}

/** What new work can be planned with. */
export const usableRecords = (records: readonly SetupRecord[], kind: SetupKind): readonly SetupRecord[] =>
  records.filter((record) => record.kind === kind && record.status === "active" && !record.legacy);
