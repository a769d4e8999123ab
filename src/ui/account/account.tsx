import { useEffect } from "react";
import { sessionController } from "../../session/app-session";
import type { SessionController } from "../../session/session-controller";
import { isSessionPreview } from "../../session/settings";
import { Screen } from "../frames/screen";
import { Words } from "../frames/words";
import { useLockWhenLeft } from "../use-lock-when-left";
import { KeepEnteredAccount } from "./entered-account";
import { SchemeChoice } from "./scheme-choice";
import { SessionContent } from "./session-content";

/** The user's account. The session is open only while somebody looks at it here. */
export function Account({ controller = sessionController }: { controller?: SessionController }) {
  useLockWhenLeft(controller);
  useEffect(() => {
    // New backup codes can be seen only once: whoever left before saving them finds them here again.
    if (!controller.getSnapshot().backupCodes?.length) void controller.restore();
    return () => controller.lock();
  }, [controller]);

  return (
    <Screen title={isSessionPreview ? "Sign-in walkthrough" : "Your account"} account={!isSessionPreview}>
      <Words>
        {isSessionPreview
          ? "Local sample only · No internet or real account is used."
          : "Sign in to your company account."}
      </Words>
      <KeepEnteredAccount controller={controller}>
        <SessionContent controller={controller} />
      </KeepEnteredAccount>
      <SchemeChoice />
    </Screen>
  );
}
