import { usePathname } from "expo-router";
import type { MoneyEvent } from "../../money-book/model/events";
import { Line, Words } from "../../ui/frames/words";
import { pendingCostPath } from "../../ui/record-links";
import { SAMPLE_SCREENS } from "../field/home/sample-screens";

export interface OriginalWorkspaceProps {
  retained: MoneyEvent;
  /** A sentence about the request that stands above, and may name the screen already. */
  told?: string;
}

/** Names the screen that settles a retained request, as the list of all samples does. */
export function OriginalWorkspace({ retained, told = "" }: OriginalWorkspaceProps) {
  const here = usePathname();
  const home = pendingCostPath(retained.command.kind);
  const title = SAMPLE_SCREENS.find(({ path }) => path === home)?.title;
  const isNamed = title === undefined || home === here || told.includes(title);
  return (
    <>
      {told !== "" && <Words>{told}</Words>}
      {!isNamed && <Line strong>{`Open ${title} to resolve it.`}</Line>}
    </>
  );
}
