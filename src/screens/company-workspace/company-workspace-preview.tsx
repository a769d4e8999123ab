/*
 * Shows a closed workspace until its storage is open and the account restored, then hands the same
 * runtime to the account page. Each time the screen gets focus, a visit begins: it reports to the
 * runtime whether the user is there, and lets the opening know that someone waits for it. When
 * focus goes, the visit ends and the account is locked, though the runtime itself stays.
 */
import { useFocusEffect } from "expo-router";
import { useCallback, useState } from "react";
import { appEvents } from "../../platform/app-events";
import { HomeBackProvider } from "../../ui/home-back";
import { createOpening, type Opening } from "../../ui/opening";
import { useOwned } from "../../ui/use-owned";
import { useSnapshot } from "../../ui/use-snapshot";
import type { CompanyWorkspaceRuntime } from "../../workspaces/company-workspace/company-workspace";
import { openCompanyWorkspace } from "../../workspaces/company-workspace/open-company-workspace";
import { ClosedWorkspace } from "../local-operations/closed-workspace";
import { CompanyAccount } from "./company-account";

export interface CompanyWorkspacePreviewProps {
  /**
   * Tests pass a runtime of their own through this.
   */
  open?: () => CompanyWorkspaceRuntime;
}

/** The office of a sample company on this device alone, from its sign-in to a request that was lost. */
export function CompanyWorkspacePreview({ open = openCompanyWorkspace }: CompanyWorkspacePreviewProps) {
  const runtime = useOwned(open);
  const [opening] = useState(() => createCompanyOpening(runtime));
  const { isOpened } = useSnapshot(opening);
  useFocusEffect(
    useCallback(() => {
      // The runtime learns whether the app is in the foreground before the visit begins. On the
      // way out the order is reversed: the visit ends first, then the account is locked.
      const leave = attend(runtime);
      const end = opening.visit();
      return () => {
        end();
        leave();
      };
    }, [runtime, opening]),
  );
  if (!isOpened) {
    return (
      <ClosedWorkspace
        opening={opening}
        title="Company workspace"
        subtitle="Account, company records and recovery in one flow"
        notice={{
          title: "Local samples only",
          text: "Explore separate sample companies and accounts. Saves use a separate encrypted store on this installation. No real account, company or financial service is contacted.",
        }}
        open="Open local workspace"
        busy="Opening company storage"
      />
    );
  }
  return (
    <HomeBackProvider>
      <CompanyAccount runtime={runtime} />
    </HomeBackProvider>
  );
}

function createCompanyOpening({ initialize, account }: CompanyWorkspaceRuntime): Opening {
  return createOpening({
    async open(isStillHere) {
      // The user may leave during either wait, so their presence is asked for after each. If they
      // left while the storage opened, the account isn't restored, and the result is false.
      await initialize();
      if (isStillHere()) await account.restore();
      return isStillHere();
    },
    failure:
      "Company storage could not be safely opened. Preserve this installation and its original requests.",
    app: appEvents,
  });
}

/** Tells the workspace whether its user is there, and locks it when they leave. Returns what ends the visit. */
function attend({ account, availability }: CompanyWorkspaceRuntime): () => void {
  function follow() {
    const foreground = appEvents.state() === "foreground";
    // Locked first, so that whoever listens to the availability finds everything hidden.
    if (!foreground) account.lock();
    availability.set({ foreground, online: true });
  }
  // Applies the state found on arrival, as the listener covers just the changes after it.
  follow();
  const stopListening = appEvents.onStateChange(follow);
  return () => {
    stopListening();
    account.lock();
    availability.set({ foreground: false, online: false });
  };
}
