/*
 * Picks the card for a record by whether its detail has a `trip` key, which also narrows the type.
 */
import type { SourceDetail } from "../../money-book/messages/source-actions";
import { CostSourceCard } from "./cost-source-card";
import { MoneySourceCard } from "./money-source-card";

/** The record that an action is about. */
export function SourceDetailCard({ detail }: { detail: SourceDetail }) {
  return "trip" in detail ? <CostSourceCard detail={detail} /> : <MoneySourceCard detail={detail} />;
}
