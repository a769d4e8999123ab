import { useEffect } from "react";
import { bookIdOf } from "../../../field-protocol/admission";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/**
 * The driver's report behind a record of the company's book, if there is one. Its photos are needed for an
 * approval, so a report that came after the last reading is looked for, and again with every new `reading`
 * of the record.
 */
export function useReportOf(
  { review }: Pick<FieldRuntime, "review">,
  bookId: string | undefined,
  reading: object | string | undefined,
): FieldInboxRow | undefined {
  const rows = useSnapshotPart(review, (snapshot) => snapshot.rows);
  const row = rows.find(({ wire }) => bookIdOf(wire.sha256) === bookId);
  const missedBy = bookId !== undefined && !row ? reading : undefined;
  useEffect(() => {
    if (missedBy) void review.refresh();
  }, [review, missedBy]);
  return row;
}
