import { useEffect, useState } from "react";
import { fetchLaterCode, laterCode } from "../../browser/fetch-later-code";
import type { OpenedWorkspaceProps } from "./opened-workspace";
import { OpeningPage } from "./opening-page";

/**
 * A browser fetches the workspaces after its first screen. This is no lazy component, since the placeholder of
 * one shows for a moment even when the code is there.
 */
export function Workspace(props: OpenedWorkspaceProps) {
  const [code, setCode] = useState(laterCode);
  useEffect(() => void fetchLaterCode().then(setCode), []);
  if (code) return <code.OpenedWorkspace {...props} />;
  return <OpeningPage words="Fetching your workspace… This needs signal once." />;
}
