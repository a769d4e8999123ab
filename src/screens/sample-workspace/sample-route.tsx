import { useLocalSearchParams } from "expo-router";
import { Fragment, type ReactNode } from "react";
import { isSessionPreview } from "../../session/settings";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { Words } from "../../ui/frames/words";
import { sourceRouteId } from "../../ui/record-links";

export interface SampleRouteProps {
  title: string;
  /** What connected builds say in place of the workspace. */
  unavailable: string;
  /** Which list of records has links to this route. */
  link?: "cost" | "money";
  isPreview?: boolean;
  children(sourceId?: string): ReactNode;
}

/** A route of the sample company's money, which can open on one record. Only preview builds have that company. */
export function SampleRoute(props: SampleRouteProps) {
  const { title, unavailable, link, isPreview = isSessionPreview, children } = props;
  const { sourceId: parameter } = useLocalSearchParams();
  const sourceId = link && sourceRouteId(parameter);
  if (link && parameter !== undefined && sourceId === undefined) {
    return (
      <Sentence title="Source unavailable">
        {`Invalid record link. Return to current ${link} records.`}
      </Sentence>
    );
  }
  if (!isPreview) return <Sentence title={title}>{unavailable}</Sentence>;
  // What was entered about one record must not reach another.
  return <Fragment key={sourceId ?? "default"}>{children(sourceId)}</Fragment>;
}

function Sentence({ title, children }: { title: string; children: string }) {
  return (
    <DetailScreen title={title}>
      <Words>{children}</Words>
    </DetailScreen>
  );
}
