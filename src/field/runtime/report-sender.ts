import { bytesOf } from "../../basics/bytes";
import { createGeneration, type Generation } from "../../basics/generation";
import type { FieldClaim, FieldWire } from "../../field-protocol/claim";
import { ensure, HeldBackReport, reasonOf } from "../../field-protocol/field-error";
import type { HostedFieldClient } from "../../field-protocol/hosted/hosted-client";
import { LateEvidence, UnreadableEvidence, type FieldTransport } from "../../field-protocol/synchronizer";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import type { FieldEvidence } from "../create-field-evidence";

export interface ReportSenderPorts {
  session: Pick<CompanySessionBridge, "getSnapshot">;
  hosted: Pick<HostedFieldClient, "intake" | "evidence">;
  evidence: Pick<FieldEvidence, "fieldEvidence">;
}

/**
 * Sends a driver's report. Its photos are uploaded first, because the server must test them before it takes the
 * report in.
 */
export function createReportSender({
  session,
  hosted,
  evidence,
}: ReportSenderPorts): Required<FieldTransport> {
  /**
   * The photos that have arrived or are on their way, by their ids. When the phone's screen goes dark, the
   * report's sending ends and its photo's upload goes on: over a slow line it would never arrive if it began
   * anew each time.
   */
  const uploads = new Map<string, Promise<void>>();
  /**
   * The reports that were sent before, in this run of the app or in an earlier one: their photos may have
   * arrived.
   */
  const sentBefore = new Set<string>();
  /**
   * The latest round of each report's sending, by the report's hash. A download or a look at the account begins
   * a new round while the old one may still wait for a photo. Only the latest may send the other photos.
   */
  const posts = new Map<string, Generation>();

  async function uploadPhoto(
    lease: CompanySessionLease,
    wire: FieldWire,
    photo: ExpenseAttachment,
    requireTurn: () => void,
  ) {
    const { sourceId } = claimIn(wire);
    const content = await evidence
      .fieldEvidence(lease, sourceId)
      .bytes(photo)
      .catch(() => {
        throw new UnreadableEvidence();
      });
    requireTurn();
    const mayHaveArrived = sentBefore.has(wire.sha256);
    const caller = {
      companyId: lease.companyId,
      /** The current token, since some photos take longer than one lasts. Fails when the driver has left. */
      get token() {
        const current = session.getSnapshot();
        ensure(current?.userId === lease.userId && current.companyId === lease.companyId, "forbidden");
        return current.token;
      },
    };
    const upload = hosted.evidence.upload(
      caller,
      lease.userId,
      sourceId,
      photo,
      bytesOf(content),
      mayHaveArrived,
    );
    uploads.set(photo.id, upload);
    await upload;
  }

  /** Fails once the lease has changed. */
  function requireLease(lease: CompanySessionLease) {
    ensure(session.getSnapshot() === lease, "forbidden");
  }

  async function post(wire: FieldWire, token: string): Promise<unknown> {
    const { companyId } = wire;
    const lease = session.getSnapshot();
    ensure(lease && lease.token === token && lease.companyId === companyId, "forbidden");
    const { evidence: photos } = claimIn(wire);
    const rounds = posts.get(wire.sha256) ?? createGeneration();
    posts.set(wire.sha256, rounds);
    const isLast = rounds.next();
    const requireTurn = () => {
      requireLease(lease);
      ensure(isLast(), "unavailable");
    };
    for (const photo of photos) {
      const hasArrived = await uploads.get(photo.id)?.then(
        () => true,
        () => false,
      );
      requireTurn();
      if (hasArrived) continue;
      try {
        await uploadPhoto(lease, wire, photo, requireTurn);
      } catch (failure) {
        if (failure instanceof HeldBackReport || reasonOf(failure) !== "unavailable") throw failure;
        requireTurn();
        // Asks for the report's result, to learn whether the server answers. Without signal this fails, too,
        // and ends the round. With an answer, only this report waits.
        await hosted.intake.intake(companyId, token, wire, "result");
        throw new LateEvidence();
      }
      requireTurn();
    }
    try {
      return await hosted.intake.intake(companyId, token, wire, "post");
    } catch (failure) {
      // The server may not have found a photo. The next try asks whether each is there before sending it again.
      for (const { id } of photos) uploads.delete(id);
      throw failure;
    }
  }

  return {
    takesLong: (wire) => claimIn(wire).evidence.length > 0,
    async send(wire, token, mode) {
      try {
        return await (mode === "post"
          ? post(wire, token)
          : hosted.intake.intake(wire.companyId, token, wire, mode));
      } finally {
        // The queue asks for a report's result before it posts it again, also after a restart of the app.
        sentBefore.add(wire.sha256);
      }
    },
  };
}

/** The queue has checked the report already. */
const claimIn = ({ bytes }: FieldWire) => JSON.parse(bytes) as FieldClaim;
