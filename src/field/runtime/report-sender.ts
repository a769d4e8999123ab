import { bytesOf } from "../../basics/bytes";
import type { FieldClaim, FieldWire } from "../../field-protocol/claim";
import { ensure } from "../../field-protocol/field-error";
import type { HostedFieldClient } from "../../field-protocol/hosted/hosted-client";
import { UnreadableEvidence, type FieldTransport } from "../../field-protocol/synchronizer";
import type { CompanySessionBridge } from "../../session/company-session";
import type { FieldEvidence } from "../create-field-evidence";

export interface ReportSenderPorts {
  session: Pick<CompanySessionBridge, "getSnapshot">;
  hosted: Pick<HostedFieldClient, "intake" | "evidence">;
  evidence: Pick<FieldEvidence, "fieldEvidence">;
}

/** Sends a driver's report. Its photos go before it: the server takes in none whose photos it can't test. */
export function createReportSender({ session, hosted, evidence }: ReportSenderPorts): FieldTransport["send"] {
  async function uploadPhotos({ companyId, bytes }: FieldWire, token: string) {
    const lease = session.getSnapshot();
    ensure(lease && lease.token === token && lease.companyId === companyId, "forbidden");
    // Nothing is sent for somebody who has left meanwhile.
    const requireLease = () => ensure(session.getSnapshot() === lease, "forbidden");
    // The queue has checked the report before it sends it.
    const { sourceId, evidence: photos } = JSON.parse(bytes) as FieldClaim;
    const files = evidence.fieldEvidence(lease, sourceId);
    for (const photo of photos) {
      const content = await files.bytes(photo).catch(() => {
        throw new UnreadableEvidence();
      });
      requireLease();
      await hosted.evidence.upload(lease, lease.userId, sourceId, photo, bytesOf(content));
    }
    requireLease();
  }

  return async (wire, token, mode) => {
    if (mode === "post") await uploadPhotos(wire, token);
    return hosted.intake.intake(wire.companyId, token, wire, mode);
  };
}
