import { useEffect, useEffectEvent } from "react";
import { vi } from "vitest";
import { pictures } from "../../src/platform/pictures";
import {
  OfficeFieldWorkspace,
  type OfficeFieldWorkspaceProps,
} from "../../src/screens/field/office/office-field-workspace";
import { resetGuide, useGuide } from "../../src/ui/guide/guide";
import type { WorkspaceAccount } from "../../src/workspaces/sample-company/accounts";
import {
  createPreviewWorkspace,
  type PreviewOptions,
  type PreviewWorkspace,
  type SampleReport,
} from "../workspaces/preview-workspace";
import { showInHome } from "./home-screen";

/** Has every picture drawn at once: a page in a test draws none itself. */
export function drawPictures() {
  vi.spyOn(pictures, "drawable").mockImplementation(async (uri) => uri);
  vi.stubGlobal(
    "Image",
    class {
      src = "";
      /** Becomes null when the component with the picture goes. */
      onload: (() => void) | null = null;
      constructor() {
        setTimeout(() => this.onload?.());
      }
    },
  );
}

export interface OfficeDay extends Partial<OfficeFieldWorkspaceProps>, Pick<PreviewOptions, "firstState"> {
  /** What the driver of the first trips has reported, each on a trip of its own. */
  reports?: readonly SampleReport[];
  /** Anything that happens before the workspace is opened. */
  before?(workspace: PreviewWorkspace): Promise<unknown>;
  /** The user hasn't been shown around yet. */
  isNew?: boolean;
}

/** The workspace of one of the office's accounts, after the driver has sent these reports. */
export async function openOfficeWorkspace(
  account: WorkspaceAccount,
  { reports = [], before, firstState, isNew = false, ...props }: OfficeDay = {},
) {
  const workspace = await createPreviewWorkspace({ firstState }).open();
  const { runtime } = workspace;
  const { review, session } = runtime;
  if (reports.length > 0) await workspace.sendReports(...reports);
  const { companyId } = await workspace.enter(account);
  resetGuide(account.id, companyId);
  await before?.(workspace);
  await review.refresh();

  showInHome(() => {
    const { flags, set } = useGuide(account.id, companyId);
    const tellAll = useEffectEvent(() => set({ welcome: true, checklist: true }));
    useEffect(() => {
      if (!isNew) tellAll();
    }, []);
    if (!isNew && !flags?.welcome) return null;
    return <OfficeFieldWorkspace runtime={runtime} onAccount={review.clear} {...props} />;
  });
  return { ...workspace, lease: session.getSnapshot()! };
}
