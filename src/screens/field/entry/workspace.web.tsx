import { useEffect, useState } from "react";
import { fetchLaterCode, laterCode } from "../../browser/fetch-later-code";
import type { OpenedWorkspaceProps } from "./opened-workspace";
import { OpeningPage } from "./opening-page";

/**
 * A browser needs no workspace for its first screen, and fetches it after that. Not a lazy component: what
 * stands in for one shows for a moment even where the code has long been there.
 */
export function Workspace(props: OpenedWorkspaceProps) {
  const [code, setCode] = useState(laterCode);
  useEffect(() => void fetchLaterCode().then(setCode), []);
  if (code) return <code.OpenedWorkspace {...props} />;
  return <OpeningPage words="Fetching your workspace… This needs signal once." />;
}
