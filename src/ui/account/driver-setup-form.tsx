/*
 * Collects a contact, a setup code and a new password, and asks `setup` to make the account.
 * `submit` checks the contact, then the password, and stops at the first problem with a notice;
 * only after both are the fields emptied and the request sent. The result decides whether `done`
 * takes over or a notice tells the user what to try. Names given to `notice` must match the
 * `refusedAs` of an entry.
 */
import { useState } from "react";
import { phMobile } from "../../basics/ph-mobile";
import type { AccountSetup } from "../../session/account-setup";
import { SAMPLE_SETUP } from "../../session/sample-sign-in";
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

export const SETUP_REFUSED =
  "That code didn't work. Check your number or email and the code, or ask your Owner for a new code. If you tried before, use the password that you chose then.";
/**
 * For results other than the three that `submit` names: the account may or may not exist, hence
 * the advice to repeat the same code and password.
 */
const NOT_CONFIRMED =
  "Account setup could not be confirmed. Try setup again with the same code and the same password. If it still fails, ask your Owner.";

export interface DriverSetupFormProps {
  /** An Owner or Office account, which has an email address, rather than a Driver's. */
  office: boolean;
  /** Starts with the sample contact and code. */
  preview: boolean;
  setup: AccountSetup;
  /**
   * Gets the contact in the form sent to `setup`, not as it was typed.
   */
  done(contact: string): void;
  /** Shows the text above the entry of this name, or at the top of the page. */
  notice(text: string, entry?: string): void;
  cancel(): void;
}

/** Turns a setup code, which the company's owner gave in person, into an account with a password. */
export function DriverSetupForm(props: DriverSetupFormProps) {
  const { office, preview, setup, done, notice, cancel } = props;
  const { texts, change, entry } = useEntries({
    contact: preview ? (office ? SAMPLE_SETUP.email : SAMPLE_MOBILE) : "",
    code: preview ? SAMPLE_SETUP.code : "",
    password: "",
    confirmation: "",
  });
  const [submitting, setSubmitting] = useState(false);

  async function submit() {
    // These copies outlive the emptying of the fields below: the request and the restoring after
    // `no_signal` use them.
    const { code, password, confirmation } = texts;
    // A driver who left the "Owner / office" tab open comes to the office's form, which takes their number, too.
    const contact = (office && emailAddress(texts.contact)) || phMobile(texts.contact);
    if (!contact) {
      notice(
        office
          ? "Enter the email address your Owner set up for you."
          : `Enter your Philippine mobile number, like ${SAMPLE_MOBILE}.`,
        "contact",
      );
      return;
    }
    const problem = newPasswordProblem(password, confirmation);
    if (problem) {
      // A mismatch is reported here as well, since the confirmation entry has no `refusedAs`.
      notice(problem, "password");
      return;
    }
    // Code and passwords leave the fields before the wait, while the contact stays. After a
    // refusal they have to be entered again.
    change({ code: "", password: "", confirmation: "" });
    setSubmitting(true);
    notice("");
    const result = await setup(contact, code, password);
    setSubmitting(false);
    if (result === "created") done(contact);
    else if (result === "no_signal") {
      // Without a signal the user should only have to press again, so the three texts come back.
      change({ code, password, confirmation });
      notice(NO_SIGNAL);
    } else if (result === "refused") notice(SETUP_REFUSED, "code");
    else notice(NOT_CONFIRMED);
  }

  return (
    <>
      <Heading>{office ? "Set up your Owner or Office account" : "Set up your Driver account"}</Heading>
      <Words>
        {preview
          ? `Sample only. Use the sample ${office ? "email" : "number"} and code ${SAMPLE_SETUP.code}. Nothing is sent.`
          : `Enter your ${office ? "email address" : "mobile number"}, the setup code your Owner gave you in person, and a new password.`}
      </Words>
      {!preview && (
        <Words>
          {`If you set a password for this ${office ? "email address" : "number"} before, enter that one.`}
        </Words>
      )}
      <EntryForm
        disabled={submitting}
        entries={[
          { ...(office ? EMAIL_ADDRESS : MOBILE_NUMBER), refusedAs: "contact", ...entry("contact") },
          { ...TOLD_CODE, label: "Setup code", refusedAs: "code", ...entry("code") },
          { ...NEW_PASSWORD, refusedAs: "password", ...entry("password") },
          { ...REPEATED_PASSWORD, ...entry("confirmation") },
        ]}
        action={submitting ? "Setting up…" : "Set up account"}
        onSubmit={() => void submit()}
      />
      <ReceiptAction quiet disabled={submitting} onPress={cancel}>
        Back to sign in
      </ReceiptAction>
    </>
  );
}

const MOBILE_NUMBER = {
  label: "Mobile number",
  keyboardType: "phone-pad",
  autoComplete: "tel",
  maxLength: 20,
} as const;

/** As people write it here: "0917 123 4567". */
const SAMPLE_MOBILE = SAMPLE_SETUP.phone.replace(/^\+63(\d{3})(\d{3})(\d{4})$/, "0$1 $2 $3");
