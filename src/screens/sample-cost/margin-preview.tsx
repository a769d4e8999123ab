/*
 * Frames the margin walkthrough for preview sessions and shows a plain sentence in its place
 * otherwise; the session setting decides unless a caller passes the prop, as the tests do.
 */
import { isSessionPreview } from "../../session/settings";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { Words } from "../../ui/frames/words";
import { MarginWalkthrough } from "./margin-walkthrough";

/** Explains to preview users what a trip's margin is. */
export function MarginPreview({ isPreview = isSessionPreview }: { isPreview?: boolean }) {
  return (
    <DetailScreen title="Trip margin" subtitle="Understand charges, costs and recorded margin">
      {isPreview ? (
        <MarginWalkthrough />
      ) : (
        <Words>Sample financial walkthrough is unavailable in a connected build.</Words>
      )}
    </DetailScreen>
  );
}
