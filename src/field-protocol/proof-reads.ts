import type { ExpenseAttachment } from "../money-book/costs/photos";
import type { ActorFacts } from "../money-book/model/snapshots";
import { authorize, json } from "./checks";
import type { FieldClaim, FieldWire } from "./claim";
import { ensure } from "./field-error";
import type {
  EvidenceCheck,
  EvidenceRows,
  FieldServer,
  FieldServerTransaction,
  ReadProof,
} from "./server-ports";
import type { FieldClaimRow } from "./state";

/** A photo that a reviewer may look at. */
export interface ProofLink {
  uri: string;
  /** To be called once the picture has been shown. */
  loaded(): Promise<void>;
}

/** Remembers which reviewer has seen which photo: a report is approved only by who saw all of its proof. */
export interface ProofReads {
  clear(): void;
  /** Tests a report's photos in storage, before it is taken in. */
  check?(actor: ActorFacts, claim: FieldClaim, wire: FieldWire): Promise<EvidenceCheck>;
  /** Writes down what was tested, with the report itself. */
  record?(
    transaction: FieldServerTransaction,
    actor: ActorFacts,
    claim: FieldClaim,
    wire: FieldWire,
    check: EvidenceCheck | undefined,
  ): Promise<void>;
  requireViewed(
    actor: ActorFacts,
    row: FieldClaimRow,
    rows: EvidenceRows | undefined,
    now: string,
  ): Promise<void>;
  open(companyId: string, token: string, sourceId: string, photoId: string): Promise<ProofLink>;
}

/** The stored report and its photo, for a reviewer who may open it. Money proof needs the authenticator. */
export function proofOf(
  state: { claims: readonly FieldClaimRow[] },
  reviewer: ActorFacts,
  sourceId: string,
  photoId: string,
) {
  const row = state.claims.find((claimRow) => claimRow.claim.sourceId === sourceId);
  ensure(reviewer.aal === "aal2" || row?.claim.kind === "delivery", "mfa_required");
  const photo = row?.claim.evidence.find((evidence) => evidence.id === photoId);
  ensure(row && photo, "forbidden");
  return { row, photo };
}

/** Photos on this phone; what was seen is remembered until the workspace closes. */
export function createProofReads(server: FieldServer, readProof: ReadProof): ProofReads {
  const seen = new Set<string>();
  let epoch = 0;

  async function fieldActor(
    transaction: FieldServerTransaction,
    companyId: string,
    startedIn: number,
    userId?: string,
  ) {
    const actor = await transaction.authorize();
    authorize(actor, companyId, "field");
    ensure(epoch === startedIn && (userId === undefined || actor.userId === userId), "forbidden");
    return actor;
  }

  return {
    clear() {
      epoch += 1;
      seen.clear();
    },

    async requireViewed(actor, row) {
      ensure(
        row.claim.evidence.every((photo) => seen.has(readKey(actor, row, photo))),
        "forbidden",
      );
    },

    async open(companyId, token, sourceId, photoId) {
      const startedIn = epoch;
      const opened = await server.transaction(companyId, token, async (transaction) => {
        const reviewer = await fieldActor(transaction, companyId, startedIn);
        const { row, photo } = proofOf(transaction.state, reviewer, sourceId, photoId);
        const uri = await readProof({ companyId, userId: row.authorId }, sourceId, photo);
        await fieldActor(transaction, companyId, startedIn, reviewer.userId);
        return { reviewer, row, photo, uri };
      });
      const { reviewer, row, photo, uri } = opened;

      async function loaded() {
        await server.transaction(companyId, token, async (transaction) => {
          await fieldActor(transaction, companyId, startedIn, reviewer.userId);
          const now = transaction.state.claims.find((other) => other.claim.sourceId === sourceId);
          ensure(now?.wire.sha256 === row.wire.sha256, "conflict");
          await readProof({ companyId, userId: row.authorId }, sourceId, photo);
          await fieldActor(transaction, companyId, startedIn, reviewer.userId);
          seen.add(readKey(reviewer, row, photo));
        });
      }
      return { uri, loaded };
    },
  };
}

/** One exact photo of one exact upload, seen by one reviewer. */
function readKey(
  { companyId, userId }: ActorFacts,
  { authorId, claim, wire }: FieldClaimRow,
  photo: ExpenseAttachment,
) {
  return json([companyId, userId, authorId, claim.sourceId, wire.sha256, photo]);
}
