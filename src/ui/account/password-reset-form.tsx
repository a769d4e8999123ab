/*
 * Collects an email address, two codes and a new password typed twice, checks the address and the
 * passwords here, and sends everything in one request. The parent supplies that request, shows the
 * messages handed to notice, and leaves the form through done or cancel. The secrets are cleared
 * from the fields before the request goes out and come back only if there was no signal; after a
 * refusal or an unclear answer they must be typed again.
 */
import { useState } from "react";
import type { PasswordReset } from "../../session/password-reset";
import { NO_SIGNAL } from "../../session/session-core";
import { ReceiptAction } from "../frames/receipt-action";
import { Heading, Words } from "../frames/words";
import {
  EMAIL_ADDRESS,
  emailAddress,
  NEW_PASSWORD,
  newPasswordProblem,
  REPEATED_PASSWORD,
  TOLD_CODE,
} from "./account-entries";
import { EntryForm, useEntries } from "./entry-form";
import { SUPPORT_EMAIL, writeToSupport } from "./support";

/**
 * One text covers a wrong address, reset code or factor code, because the result "refused" doesn't
 * tell which it was.
 */
export const RESET_REFUSED =
  "That didn't work. Check your email, the reset code and your authenticator or backup code. After 5 wrong tries the reset code stops working; ask support for a new one.";
export const RESET_UNCONFIRMED =
  "Your password may already have changed. Try signing in with the new password. If that fails, submit the reset again with the same reset code, or contact support.";

export interface PasswordResetFormProps {
  reset: PasswordReset;
  initialEmail: string;
  /**
   * Gets the address as emailAddress returned it, which needn't be the text as typed.
   */
  done(email: string): void;
  /** Shows the text above the entry of this name, or at the top of the page. */
  notice(text: string, entry?: string): void;
  cancel(): void;
}

/** A new password for somebody whom support has recognised, and who still has the authenticator. */
export function PasswordResetForm(props: PasswordResetFormProps) {
  const { reset, initialEmail, done, notice, cancel } = props;
  // The initial address counts at the first render only. A later change of the prop doesn't reach
  // the field.
  const { texts, change, entry } = useEntries({
    email: initialEmail,
    resetCode: "",
    factorCode: "",
    password: "",
    confirmation: "",
  });
  const [submitting, setSubmitting] = useState(false);

  async function submit() {
    // These copies outlive the clearing of the fields below: the request is made from them, and so
    // is the restoring.
    const { resetCode, factorCode, password, confirmation } = texts;
    const email = emailAddress(texts.email);
    // Both checks return before anything is cleared, so a mistake found here costs the user no
    // typing.
    if (!email) {
      notice("Enter the email address you sign in with.", "email");
      return;
    }
    const problem = newPasswordProblem(password, confirmation);
    if (problem) {
      notice(problem, "password");
      return;
    }
    // The email isn't named here, so it stays in its field.
    change({ resetCode: "", factorCode: "", password: "", confirmation: "" });
    setSubmitting(true);
    // An empty text takes away the message of an earlier try.
    notice("");
    const result = await reset(email, resetCode, factorCode, password);
    setSubmitting(false);
    if (result === "reset") done(email);
    else if (result === "no_signal") {
      // Nothing typed meanwhile can be overwritten, as the fields were disabled during the
      // request.
      change({ resetCode, factorCode, password, confirmation });
      notice(NO_SIGNAL);
    } else if (result === "refused") notice(RESET_REFUSED, "resetCode");
    // Where no answer came, the password may have changed all the same.
    else notice(RESET_UNCONFIRMED);
  }

  // The names in refusedAs are those that submit passes to notice, so the two must be changed
  // together. EntryForm keeps its button disabled until all five fields are filled in.
  return (
    <>
      <Heading>Reset your password</Heading>
      <Words>
        {`Contact Pantrova support at ${SUPPORT_EMAIL}. Support checks who you are by phone or video call, then reads you a one-time reset code (valid 24 hours). You also need your authenticator app, or one of your backup codes.`}
      </Words>
      <ReceiptAction
        icon="email-outline"
        disabled={submitting}
        onPress={() => writeToSupport("Pantrova password reset")}
      >
        Email support
      </ReceiptAction>
      <Words>
        Never send your password, authenticator code or backup code to anyone, support included. Lost your
        password and your authenticator, with no backup code? Tell support: they will guide an assisted
        recovery.
      </Words>
      <EntryForm
        disabled={submitting}
        entries={[
          { ...EMAIL_ADDRESS, refusedAs: "email", ...entry("email") },
          { ...TOLD_CODE, label: "Reset code from support", refusedAs: "resetCode", ...entry("resetCode") },
          { ...FACTOR_CODE, ...entry("factorCode") },
          { ...NEW_PASSWORD, refusedAs: "password", ...entry("password") },
          { ...REPEATED_PASSWORD, ...entry("confirmation") },
        ]}
        action={submitting ? "Checking…" : "Change password"}
        onSubmit={() => void submit()}
      />
      <ReceiptAction quiet disabled={submitting} onPress={cancel}>
        Back to sign in
      </ReceiptAction>
    </>
  );
}

/**
 * EntryForm spreads an entry's own props last, so secureTextEntry here wins over the value it
 * works out, which would be false without isPassword. The field therefore stays hidden even while
 * the passwords are shown. Letters are turned into capitals on entry: "ab12" becomes "AB12".
 */
const FACTOR_CODE = {
  label: "Authenticator code or backup code",
  inCapitals: true,
  secureTextEntry: true,
  autoComplete: "one-time-code",
  maxLength: 32,
} as const;
