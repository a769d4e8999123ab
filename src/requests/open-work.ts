/**
 * The kinds of requests that a member of the office can have under way, one at a time: about the money of
 * trips and drivers, about customers' money, the approval of a delivery, and a change of the company's setup
 * or trips.
 */
export type OpenWork = "operation" | "billing" | "review" | "dispatch";

/** Names the request that must be settled before another one is begun. */
export type FindOpenWork = () => Promise<OpenWork | null>;

/** Ends the preparation of a request while another one is open. */
export class OtherWorkOpen extends Error {
  constructor(readonly work: OpenWork) {
    super(work);
  }
}
