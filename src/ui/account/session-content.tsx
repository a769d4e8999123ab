import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { StyleSheet, Text } from "react-native";
import { appEvents } from "../../platform/app-events";
import type { AppState } from "../../platform/ports";
import type { AccountSetup } from "../../session/account-setup";
import * as appSession from "../../session/app-session";
import type { GoogleIdToken } from "../../session/google-id-token";
import type { PasswordReset } from "../../session/password-reset";
import type { SessionController } from "../../session/session-controller";
import type { SessionKind, SessionSnapshot } from "../../session/session-snapshot";
import { isSessionPreview, previewSettings } from "../../session/settings";
import type { CompanyRole } from "../../team/team-records";
import { useHeldAround, useNewStep } from "../frames/held-presses";
import { LiveText } from "../frames/live-text";
import { officeStyles } from "../frames/office-styles";
import { ReceiptAction, type ReceiptActionProps } from "../frames/receipt-action";
import { RefusedContext, useRefusal } from "../frames/refusal";
import { useScrollToTop } from "../frames/scrolling-page";
import { TakesOver } from "../frames/taking-focus";
import { Heading, Words } from "../frames/words";
import { useScheme } from "../theme/scheme";
import { useSnapshot } from "../use-snapshot";
import {
  AuthenticatorCheck,
  AuthenticatorSetup,
  NewAuthenticator,
  NewBackupCodes,
} from "./authenticator-steps";
import { CompanyPanel } from "./company-panel";
import { SignInForm } from "./sign-in-form";
import { useStepEntries } from "./step-entries";

export const GOOGLE_UNAVAILABLE =
  "Google sign-in is unavailable right now. Check your connection and try again, or sign in with your email and password.";

export interface SessionContentProps {
  controller?: SessionController;
  /** Sample words, and buttons in place of the codes that a real authenticator shows. */
  preview?: boolean;
  /** What the sample authenticator of this session shows. */
  sampleCode?: string;
  /** Stands in place of the sign-in form. */
  signIn?: ReactNode;
  /** Leads into the workspace of the chosen company. */
  openWorkspace?: () => void;
  /** The roles that have a workspace to open. */
  workspaceRoles?: readonly CompanyRole[];
  workspaceLabel?: string;
  driverSetup?: AccountSetup;
  passwordReset?: PasswordReset | undefined;
  google?: GoogleIdToken | undefined;
  /** What the user should know before signing out: stands above the button. */
  beforeSignOut?: ReactNode;
  /**
   * "Check session" isn't the main button even after a failed check: another button leads on, or the app tries again by
   * itself.
   */
  needsNoCheck?: boolean;
}

/**
 * The account panel: shows one session in every state it can have, and what the user can do there. It
 * holds nothing but what is being typed; what an operation led to comes back as the next state.
 */
export function SessionContent({
  controller = appSession.sessionController,
  preview = isSessionPreview,
  sampleCode = previewSettings.authenticatorCode,
  signIn,
  openWorkspace,
  workspaceRoles = ["owner", "office"],
  workspaceLabel = "Open company workspace",
  driverSetup = appSession.driverSetup,
  passwordReset = appSession.passwordReset,
  google = appSession.googleIdToken,
  beforeSignOut,
  needsNoCheck = false,
}: SessionContentProps) {
  useScheme();
  const session = useSnapshot(controller);
  const access = useSnapshot(controller.access);
  const { entries, change } = useStepEntries(session.kind);
  const [showsHelp, setShowsHelp] = useState(false);
  useNewStep([session.kind, session.backupCodes?.length, access.kind].join());
  useAutomaticUnlock(controller, session);
  useEffect(() => {
    if (session.codeRefused) void controller.askForNewCode();
  }, [controller, session]);

  const told = useMemo(() => ({ message: session.message, entry: session.refused }), [session]);
  const { refused, unsaid } = useRefusal(told);
  const scrollToTop = useScrollToTop();
  useEffect(() => {
    // The answer stands at the top, and the pressed button may be a whole screen below it.
    if (unsaid !== "") scrollToTop();
  }, [unsaid, scrollToTop]);

  const { kind } = session;
  const busy = session.busy || session.codeRefused === true;
  // While the companies are being listed, the session takes no other request.
  const isOccupied = busy || access.kind === "checking";
  const isUnresolved = kind === "recovery_required";
  const isUnanswered = kind === "unavailable" || access.kind === "unavailable";
  const step = { controller, session, preview, sampleCode, entries, change };
  /** Leaves the step, and the code that was being typed there. */
  const leave = (operation: () => unknown) => () => {
    change({ code: "" });
    operation();
  };

  return (
    <RefusedContext value={refused}>
      <LiveText style={kind === "signed_out" && styles.centred}>
        {busy ? "Checking securely…" : unsaid}
      </LiveText>
      {kind === "signed_out" &&
        (signIn ?? (
          <SignInForm
            preview={preview}
            busy={busy}
            signin={controller.signin}
            setup={driverSetup}
            reset={passwordReset}
            google={preview || !google ? undefined : () => signInWithGoogle(controller, google)}
          />
        ))}
      <TakesOver key={kind}>
        {kind === "challenge" && <AuthenticatorCheck {...step} />}
        {kind === "setup_required" && <AuthenticatorSetup {...step} />}
        {kind === "enrol" && <NewAuthenticator {...step} />}
        {kind === "backup_codes" && <NewBackupCodes {...step} />}
      </TakesOver>
      {session.stepUp && (
        <ReceiptAction disabled={isOccupied} onPress={controller.stepUp}>
          Verify authenticator for Owner or Office access
        </ReceiptAction>
      )}
      {kind === "ready" && (
        <TakesOver key={`company ${access.kind}`}>
          <CompanyPanel
            access={controller.access}
            snapshot={access}
            preview={preview}
            openWorkspace={openWorkspace}
            workspaceRoles={workspaceRoles}
            workspaceLabel={workspaceLabel}
          />
        </TakesOver>
      )}
      {session.cancelable && (
        <ReceiptAction quiet disabled={busy} onPress={leave(controller.cancelStepUp)}>
          Not now
        </ReceiptAction>
      )}
      {isUnresolved && !busy && (
        <>
          <Text style={officeStyles.section}>Your last account request got no answer</Text>
          <Words>
            Check session finds out what became of it. Do not create another account. Your saved field reports
            stay on this phone.
          </Words>
        </>
      )}
      {session.unlock && (
        <ReceiptAction primary disabled={busy} onPress={() => void controller.unlock()}>
          Unlock
        </ReceiptAction>
      )}
      {mayBeChecked(session) && (
        <ReceiptAction
          primary={isUnresolved || (isUnanswered && !needsNoCheck)}
          quiet
          disabled={isOccupied}
          onPress={leave(isUnresolved ? controller.settle : controller.restore)}
        >
          Check session
        </ReceiptAction>
      )}
      {SIGNED_IN.has(kind) && (
        <>
          {beforeSignOut}
          <SignOut disabled={isOccupied} onPress={leave(controller.signout)} />
        </>
      )}
      <ReceiptAction
        quiet
        disabled={busy}
        aria-expanded={showsHelp}
        onPress={leave(() => setShowsHelp(!showsHelp))}
      >
        Need help signing in?
      </ReceiptAction>
      {showsHelp && <RecoveryGuidance />}
    </RefusedContext>
  );
}

/**
 * Signs out without a question, and without signal nobody can sign in again. So the button takes no press when it has
 * just appeared: a double tap on the button before it would sign out.
 */
function SignOut(props: Pick<ReceiptActionProps, "disabled" | "onPress">) {
  useHeldAround();
  return (
    <ReceiptAction quiet {...props}>
      Sign out
    </ReceiptAction>
  );
}

/** The states in which there is a sign-in to end, and nothing on screen that would be lost with it. */
const SIGNED_IN: ReadonlySet<SessionKind> = new Set([
  "challenge",
  "ready",
  "setup_required",
  "enrol",
  "unavailable",
  "locked",
]);

/**
 * Whether to offer "Check session": not where there is no session, nor where it would take a new key or new codes off
 * the screen.
 */
function mayBeChecked({ kind, backupCodes, unlock }: SessionSnapshot): boolean {
  const isElsewhere = kind === "signed_out" || kind === "checking" || kind === "enrol";
  return !isElsewhere && !backupCodes?.length && !unlock;
}

function RecoveryGuidance() {
  return (
    <>
      <Heading>Keep your account protected</Heading>
      <Words>
        Contact your company owner or your established Pantrova support contact. If you are the owner, use the
        support contact arranged during onboarding.
      </Words>
      <Words>
        They must confirm your identity and company before changing access. An Owner can reset an Office
        member's authenticator after checking face to face. Owners use a backup code. SMS alone cannot replace
        the authenticator. Never send a password, setup key, backup code or authenticator code.
      </Words>
      <Words>
        No recovery request or message is sent by this screen. Your saved field reports are kept separate.
      </Words>
    </>
  );
}

/** Returns a message only when Google could not be asked: any other outcome is shown by the session. */
async function signInWithGoogle(controller: SessionController, google: GoogleIdToken): Promise<string> {
  let idToken: string | null;
  try {
    idToken = await google();
  } catch {
    return GOOGLE_UNAVAILABLE;
  }
  if (idToken !== null) await controller.signinWithGoogle(idToken);
  return "";
}

/** Asks for the phone's own lock once for each time the session was locked, as soon as somebody is there to answer. */
function useAutomaticUnlock(controller: SessionController, session: SessionSnapshot) {
  const isAsked = useRef(false);
  useEffect(() => {
    const { kind, busy, unlock } = session;
    if (kind !== "locked" && kind !== "checking") isAsked.current = false;
    if (kind !== "locked" || busy || !unlock || isAsked.current) return undefined;

    function ask(state: AppState) {
      if (state !== "foreground" || isAsked.current) return;
      isAsked.current = true;
      void controller.unlock();
    }
    ask(appEvents.state());
    return appEvents.onStateChange(ask);
  }, [controller, session]);
}

// The status line is centred above the sign-in form, like everything around the app's name.
const styles = StyleSheet.create({ centred: { textAlign: "center" } });
