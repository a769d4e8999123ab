/**
 * The kinds of requests that a member of the office can have under way, one at a time: about the money of
 * trips and drivers, about customers' money, the approval of a delivery, and a change of the company's setup
 * or trips.
 */
export type OpenWork = "operation" | "billing" | "review" | "dispatch";

const NAMES: Readonly<Record<OpenWork, string>> = {
  operation: "An expense, cost or driver cash save",
  billing: "A customer billing save",
  review: "A delivery review save",
  dispatch: "A trip or setup save",
};
/** Tells the user which request is open. */
export const openWorkWords = (work: OpenWork) => `${NAMES[work]} is not confirmed yet.`;

/** Money requests change balances, and are settled among the money screens: those tell of them by themselves. */
export const isOfMoney = (work: OpenWork | null): work is "operation" | "billing" =>
  work === "operation" || work === "billing";

/** Names the request that must be settled before another one is begun. */
export type FindOpenWork = () => Promise<OpenWork | null>;

/** Ends the preparation of a request while another one is open. */
export class OtherWorkOpen extends Error {
  constructor(readonly work: OpenWork) {
    super(work);
  }
}
