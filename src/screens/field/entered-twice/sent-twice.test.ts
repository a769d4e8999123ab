import { expect, test } from "vitest";
import { downloaded } from "../../../../test-support/phone/field-phone";
import { expenseClaim, receiptOf, sealed } from "../../../../test-support/records/field";
import type { ExpensePayload, FieldClaim } from "../../../field-protocol/claim";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { sentTwice } from "./sent-twice";

const download = downloaded(1);

function expense(n: number, entries: Partial<ExpensePayload> = {}, changes: Partial<FieldInboxRow> = {}) {
  const report = expenseClaim(download, n);
  const payload = { ...report.payload, amountPesos: "90", ...entries };
  const claim = { ...report, payload } as FieldClaim;
  const wire = sealed(claim);
  const row = { wire, claim, receipt: receiptOf(wire), authorId: download.userId, download };
  return { ...row, currentWorkDate: null, ...changes };
}

test.each<[string, FieldInboxRow, string | undefined, RegExp | null]>([
  ["of the same sum and day", expense(2), undefined, /^Sent twice\? .+ has the same sum and day\.$/],
  ["as another kind of cost", expense(2, { category: "toll" }), undefined, /^Sent twice\?/],
  ["that was approved", expense(2), "approved", / has the same sum and day, and is approved\.$/],
  ["that was rejected", expense(2), "rejected", null],
  ["of another sum", expense(2, { amountPesos: "91" }), undefined, null],
  ["of another day", expense(2, { incurredDate: "2026-01-02" }), undefined, null],
  ["of another driver", expense(2, {}, { authorId: "somebody-else" }), undefined, null],
  ["on a trip that was cancelled since", expense(2, {}, { tripSince: "cancelled" }), undefined, null],
])("an expense beside one %s", (_, other, status, warning) => {
  const row = expense(1);
  const statusById = new Map(status ? [[other.claim.sourceId, status]] : []);
  const warnings = sentTwice([row, other], { isCurrent: true, hasFailed: false, statusById });
  const said = warnings.get(`field_${row.wire.sha256}`);
  if (warning) expect(said).toMatch(warning);
  else expect(said).toBeUndefined();
});
