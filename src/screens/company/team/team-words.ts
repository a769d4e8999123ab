/*
 * Holds sentences for the team screen and turns a failed action into one of them. The kind of
 * error decides first, then a TeamError's reason, for which an action can bring its own sentence.
 */
import { AccessError } from "../../../app-api/access-error";
import { TeamError } from "../../../app-api/team-error";
import { MOST_DRIVERS } from "../../../money-book/model/snapshots";
import { UncertainTeamWrite } from "../../../team/team-client";

export const SAMPLE_MOBILE = "0917 123 4567";
export const SAMPLE_EMAIL = "ana@hauling.example";

export const NAME_HINT = "Enter the person’s name, up to 60 characters, like Ana Cruz.";
export const MOBILE_HINT = `Enter a Philippine mobile number, like ${SAMPLE_MOBILE}.`;
export const EMAIL_HINT = `Enter a valid email address, like ${SAMPLE_EMAIL}.`;

export const NO_MORE_DRIVERS = `This company has ${MOST_DRIVERS} drivers, pending setups included, and can’t have more.`;

/** An action's own sentences for refusals that mean something else in other actions. */
export interface RefusalWords {
  /**
   * A sentence left out falls back to the general one in teamFailure.
   */
  forbidden?: string;
  invalid?: string;
  conflict?: string;
}

/** What to tell the owner about an action that failed, or may have. */
export function teamFailure(failure: unknown, words: RefusalWords = {}): string {
  const {
    forbidden = "Only an Owner of this company can do this. Check your account and try again.",
    invalid = MOBILE_HINT,
    conflict = "This changed meanwhile, or this number or email already has a pending setup. Check the list below.",
  } = words;
  // Access problems and uncertain writes read the same whatever the action: its own words have no
  // part in them.
  if (failure instanceof AccessError)
    return failure.reason === "mfa_required"
      ? "Verify your authenticator again, then retry."
      : "Sign in again to continue.";
  if (failure instanceof UncertainTeamWrite)
    return "The result could not be confirmed. Check the list below before trying again.";
  // Any other error makes this false, which matches no case and ends in the default.
  switch (failure instanceof TeamError && failure.reason) {
    case "forbidden":
      return forbidden;
    case "conflict":
      return conflict;
    case "invalid_request":
      return invalid;
    default:
      return "Team details are unavailable. Try again.";
  }
}
