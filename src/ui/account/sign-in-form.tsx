import { type ReactNode, useState } from "react";
import { StyleSheet } from "react-native";
import { phMobile } from "../../basics/ph-mobile";
import type { AccountSetup } from "../../session/account-setup";
import type { PasswordReset } from "../../session/password-reset";
import type { SessionController } from "../../session/session-controller";
import type { SignInKind } from "../../session/session-records";
import { previewSettings } from "../../session/settings";
import { useNewStep } from "../frames/held-presses";
import { LiveText } from "../frames/live-text";
import { ReceiptAction } from "../frames/receipt-action";
import { RefusedContext, useRefusal } from "../frames/refusal";
import { useScrollToTop } from "../frames/scrolling-page";
import { SegmentedChoice } from "../frames/segmented-choice";
import { TakesOver } from "../frames/taking-focus";
import { Note } from "../frames/words";
import { brand } from "../theme/tokens";
import { EMAIL_ADDRESS } from "./account-entries";
import { BrandHeader } from "./brand-header";
import { DriverSetupForm } from "./driver-setup-form";
import { type EnteredAccount, useEnteredAccount } from "./entered-account";
import { EntryForm } from "./entry-form";
import { PasswordResetForm } from "./password-reset-form";

export const SETUP_DONE = "Account ready. Sign in with your phone number and password.";
export const OFFICE_SETUP_DONE =
  "Account ready. Sign in with your email and password, then set up your authenticator.";
export const RESET_DONE =
  "Password changed. Sign in with your email and new password. You were signed out everywhere else.";

/** A form's message: above the entry that it refuses, or else at the top of the page. */
interface Told {
  message: string;
  entry?: string | undefined;
}

export interface SignInFormProps {
  /** Offers the sample account alone. */
  preview: boolean;
  busy: boolean;
  signin: SessionController["signin"];
  setup?: AccountSetup | undefined;
  reset?: PasswordReset | undefined;
  /** Signs in with Google, and yields what to tell the user; an empty text when there is nothing to tell. */
  google?: (() => Promise<string>) | undefined;
}

/** Every way into an account. Whether a sign-in worked is told by the session, not here. */
export function SignInForm({ preview, busy, signin, setup, reset, google }: SignInFormProps) {
  const [account, setAccount] = useEnteredAccount();
  /** The form that stands in place of the ways to sign in. */
  const [openForm, setOpenForm] = useState<"driver" | "office" | "reset">();
  const [prefersPassword, setPrefersPassword] = useState(account.identifier !== "");
  const [showsSetupChoices, setShowsSetupChoices] = useState(false);
  const [told, setTold] = useState<Told>({ message: "" });
  const { refused, unsaid: notice } = useRefusal(told);
  const scrollToTop = useScrollToTop();
  useNewStep([openForm, prefersPassword, showsSetupChoices].join());

  function tell(message: string, entry?: string) {
    setTold({ message, entry });
    if (message !== "" && entry === undefined) scrollToTop();
  }

  /** Opens this form from its top, or the ways to sign in when `form` is undefined. */
  function open(form: typeof openForm, text = "") {
    setOpenForm(form);
    setTold({ message: text });
    scrollToTop();
  }

  /** Back to signing in, as somebody who has just got a password. */
  function signInAs(kind: SignInKind, identifier: string, text: string) {
    setAccount({ kind, identifier });
    setPrefersPassword(true);
    setShowsSetupChoices(false);
    open(undefined, text);
  }

  if (reset && openForm === "reset") {
    return (
      <TakesOver key="reset">
        <RefusedContext value={refused}>
          <Notice>{notice}</Notice>
          <PasswordResetForm
            reset={reset}
            initialEmail={
              account.kind === "email" && !phMobile(account.identifier) ? account.identifier.trim() : ""
            }
            done={(email) => signInAs("email", email, RESET_DONE)}
            notice={tell}
            cancel={() => open(undefined)}
          />
        </RefusedContext>
      </TakesOver>
    );
  }
  if (setup && openForm) {
    const office = openForm === "office";
    return (
      <TakesOver key="setup">
        <RefusedContext value={refused}>
          <Notice>{notice}</Notice>
          <DriverSetupForm
            office={office}
            preview={preview}
            setup={setup}
            done={(contact) =>
              contact.includes("@")
                ? signInAs("email", contact, OFFICE_SETUP_DONE)
                : signInAs("phone", contact, SETUP_DONE)
            }
            notice={tell}
            cancel={() => open(undefined)}
          />
        </RefusedContext>
      </TakesOver>
    );
  }

  const link = (label: string, onPress: () => void) => (
    <ReceiptAction quiet disabled={busy} onPress={onPress}>
      {label}
    </ReceiptAction>
  );
  const setupChoices = setup && (
    <>
      {link("I have a Driver setup code", () => open("driver"))}
      {link("I have an Owner or Office setup code", () => open("office"))}
    </>
  );

  if (preview) {
    return (
      <Front notice={notice}>
        <SmallPrint>Sample account only. No password or real account is needed.</SmallPrint>
        <ReceiptAction
          primary
          disabled={busy}
          onPress={() => void signin("email", SAMPLE_EMAIL, previewSettings.password)}
        >
          Sign in with sample account
        </ReceiptAction>
        {setupChoices}
      </Front>
    );
  }
  if (google && !prefersPassword) {
    return (
      <Front notice={notice} isPrivate>
        <GoogleButton busy={busy} google={google} notice={tell} />
        <SmallPrint>Google is for Owners and Office. Drivers sign in with email or phone.</SmallPrint>
        <ReceiptAction disabled={busy} onPress={() => setPrefersPassword(true)}>
          Sign in with email or phone
        </ReceiptAction>
        {showsSetupChoices
          ? setupChoices
          : setup && link("I have a setup code", () => setShowsSetupChoices(true))}
      </Front>
    );
  }
  return (
    <Front notice={notice} isPrivate>
      <PasswordSignIn busy={busy} signin={signin} account={account} onChange={setAccount} />
      {reset && account.kind === "email" && link("Forgot password?", () => open("reset"))}
      {setup && link("I have a setup code", () => open(account.kind === "email" ? "office" : "driver"))}
      {google && link("Other ways to sign in", () => setPrefersPassword(false))}
    </Front>
  );
}

interface PasswordSignInProps extends Pick<SignInFormProps, "busy" | "signin"> {
  account: EnteredAccount;
  onChange(account: EnteredAccount): void;
}

function PasswordSignIn({ busy, signin, account, onChange }: PasswordSignInProps) {
  const { kind, identifier } = account;
  const [password, setPassword] = useState("");

  function signIn() {
    setPassword("");
    // People look at the fields, and not at the choice above them. Drivers may have an address too.
    const mobile = phMobile(identifier);
    const sentAs = mobile ? "phone" : identifier.includes("@") ? "email" : kind;
    void signin(sentAs, mobile ?? identifier, password);
  }
  return (
    <>
      <SegmentedChoice
        label="Who signs in"
        options={ACCOUNT_KINDS}
        value={kind}
        disabled={busy}
        onChange={(chosen) => onChange({ kind: chosen, identifier: "" })}
      />
      <EntryForm
        disabled={busy}
        entries={[
          {
            ...(kind === "email" ? EMAIL_ADDRESS : PHONE_OR_EMAIL),
            refusedAs: "contact",
            value: identifier,
            onChangeText: (text) => onChange({ kind, identifier: text }),
          },
          {
            label: "Password",
            refusedAs: "password",
            isPassword: true,
            autoComplete: "current-password",
            value: password,
            onChangeText: setPassword,
          },
        ]}
        action="Sign in"
        onSubmit={signIn}
      />
    </>
  );
}

interface GoogleButtonProps {
  busy: boolean;
  google(): Promise<string>;
  notice(text: string): void;
}

function GoogleButton({ busy, google, notice }: GoogleButtonProps) {
  async function signIn() {
    notice("");
    notice(await google());
  }
  return (
    <ReceiptAction
      icon="google"
      colors={{ text: brand.ground, box: { backgroundColor: "#FFFFFF" } }}
      disabled={busy}
      onPress={() => void signIn()}
    >
      Continue with Google
    </ReceiptAction>
  );
}

/** What stands around the ways to sign in. */
function Front({ notice, isPrivate = false, children }: FrontProps) {
  return (
    <>
      <BrandHeader />
      <Notice>{notice}</Notice>
      {children}
      {isPrivate && <SmallPrint>Private · Your company's data stays with your company</SmallPrint>}
    </>
  );
}

interface FrontProps {
  notice: string;
  isPrivate?: boolean;
  children: ReactNode;
}

const Notice = ({ children }: { children: string }) => <LiveText style={styles.centred}>{children}</LiveText>;

const SmallPrint = ({ children }: { children: string }) => <Note style={styles.centred}>{children}</Note>;

/** Belongs to nobody: the domain is reserved for examples. */
const SAMPLE_EMAIL = "owner@hauling.example";

const ACCOUNT_KINDS = [
  { value: "email", label: "Owner / office", icon: "briefcase" },
  { value: "phone", label: "Driver", icon: "truck" },
] as const;

const PHONE_OR_EMAIL = { label: "Phone number or email", autoComplete: "username" } as const;

const styles = StyleSheet.create({ centred: { textAlign: "center" } });
