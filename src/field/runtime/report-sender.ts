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

/** Sends a driver's report. Its photos go before it: the server takes in none whose photos it can't test. */
export function createReportSender({
  session,
  hosted,
  evidence,
}: ReportSenderPorts): Required<FieldTransport> {
  /**
   * By their ids, the photos that have arrived or are on their way. A phone whose screen goes dark gives the
   * report up, and not its photo: over a slow line that would never arrive if it began anew each time.
   */
  const uploads = new Map<string, Promise<void>>();
  /** The reports that were sent before, in this run of the app or in an earlier one: photos may have arrived. */
  const sentBefore = new Set<string>();
  /**
   * By their hashes, who posts each report. A download and a look at the account begin a new round of the queue while
   * the old one still waits for a photo: the others would be sent by both.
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
      /** Some photos take longer than a token holds. Nobody asks after them for a driver who has left. */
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

  /** Nothing is sent for somebody who has left meanwhile. */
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
        // Without signal this fails too, and nothing else is tried. With an answer, the others can go on.
        await hosted.intake.intake(companyId, token, wire, "result");
        throw new LateEvidence();
      }
      requireTurn();
    }
    try {
      return await hosted.intake.intake(companyId, token, wire, "post");
    } catch (failure) {
      // The server may have missed one: whether it is there is asked before it is sent once more.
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
        // The queue asks for the result of whatever may have been sent, and does so first.
        sentBefore.add(wire.sha256);
      }
    },
  };
}

/** The queue has checked the report before it sends it. */
const claimIn = ({ bytes }: FieldWire) => JSON.parse(bytes) as FieldClaim;
