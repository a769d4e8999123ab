export type TeamReason = "invalid_request" | "unavailable" | "forbidden" | "conflict";

/** A refusal of the app API, or of the checks around it. Callers branch on the reason alone. */
export class TeamError extends Error {
  override name = "TeamError";

  constructor(readonly reason: TeamReason) {
    super(reason);
  }
}

export function requireTeam(condition: unknown, reason: TeamReason = "invalid_request"): asserts condition {
  if (!condition) throw new TeamError(reason);
}
