/*
 * Draws the steps around an authenticator: checking a code or spending a backup code, setting up a
 * new authenticator, and saving the backup codes. What was typed lives in `entries`, outside these
 * components, and changes through `change`; the progress comes in as `session`, and actions go to
 * the controller without waiting for their result. Whether a step moves on therefore shows only in
 * the next `session`. In preview, buttons send sample codes to the same controller methods that
 * the fields would use.
 */
import { StyleSheet, Text } from "react-native";
import { links } from "../../platform/links";
import { SAMPLE_BACKUP_CODES } from "../../session/sample-sign-in";
import type { SessionController } from "../../session/session-controller";
import type { SessionSnapshot } from "../../session/session-snapshot";
import { Card } from "../frames/card";
import { CheckRow } from "../frames/check-row";
import { useNewStep } from "../frames/held-presses";
import { officeColors } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { Heading, Words } from "../frames/words";
import { useScheme } from "../theme/scheme";
import { fonts } from "../theme/tokens";
import { EntryForm, type Entry } from "./entry-form";
import type { StepEntries } from "./step-entries";

export interface AuthenticatorStepProps {
  controller: SessionController;
  session: SessionSnapshot;
  /** Buttons that enter the sample codes, in place of fields. */
  preview: boolean;
  /**
   * Sent by the sample buttons of both `AuthenticatorCheck` and `NewAuthenticator`; the backup
   * form takes its sample from `SAMPLE_BACKUP_CODES` instead.
   */
  sampleCode: string;
  entries: StepEntries;
  /**
   * Takes only the fields that change. An explicit `backupCode: undefined` is a change as well: it
   * closes the backup form, so a merge must not skip undefined values.
   */
  change(changed: Partial<StepEntries>): void;
}

/** Asks for the code of the authenticator that the user has. */
export function AuthenticatorCheck(props: AuthenticatorStepProps) {
  const { controller, session, preview, sampleCode, entries, change } = props;
  // `backupCode` has three states: undefined keeps the form closed, "" opens it empty, and other
  // text is what was typed. Comparing with undefined matters, since a test for truth would close
  // the form as soon as the field is emptied.
  useNewStep(entries.backupCode === undefined);
  return (
    <>
      <Heading>Authenticator check</Heading>
      <Words>
        {preview
          ? "Use the sample code to explore the next step."
          : "Open your authenticator and enter its current six-digit code. You may paste it."}
      </Words>
      {preview ? (
        <ReceiptAction primary onPress={() => void controller.verify(sampleCode)}>
          Use sample code
        </ReceiptAction>
      ) : (
        <CodeForm
          {...props}
          label="Six-digit authenticator code"
          secureTextEntry
          action="Verify code"
          submit={controller.verify}
        />
      )}
      {entries.backupCode === undefined ? (
        <ReceiptAction quiet disabled={session.busy} onPress={() => change({ backupCode: "" })}>
          Use a backup code
        </ReceiptAction>
      ) : (
        <BackupCodeForm {...props} backupCode={entries.backupCode} />
      )}
    </>
  );
}

/**
 * Appears below the code form, not in its place, so the authenticator's code can still be entered;
 * its own button is not primary.
 */
function BackupCodeForm(props: AuthenticatorStepProps & { backupCode: string }) {
  const { controller, session, preview, backupCode, change } = props;
  const [sampleCode = ""] = SAMPLE_BACKUP_CODES;
  return (
    <>
      <Words>
        A backup code removes your old authenticator. You then set up a new one before opening company
        records.
      </Words>
      {preview ? (
        <ReceiptAction disabled={session.busy} onPress={() => void spendBackupCode(controller, sampleCode)}>
          Use sample backup code
        </ReceiptAction>
      ) : (
        <EntryForm
          primary={false}
          disabled={session.busy}
          entries={[
            {
              label: "Backup code",
              refusedAs: "backup code",
              inCapitals: true,
              secureTextEntry: true,
              autoComplete: "off",
              maxLength: 32,
              value: backupCode,
              onChangeText: (text) => change({ backupCode: text }),
            },
          ]}
          action="Use backup code"
          onSubmit={() => {
            // Emptied before sending, so a refused code isn't left in the field. "" rather than
            // undefined keeps the form open, and `backupCode` on the next line is still the text
            // of this render.
            change({ backupCode: "" });
            void spendBackupCode(controller, backupCode);
          }}
        />
      )}
      <ReceiptAction quiet disabled={session.busy} onPress={() => change({ backupCode: undefined })}>
        Cancel
      </ReceiptAction>
    </>
  );
}

/** `useBackupCode` is called outside the component: within, the linter would take it for a React hook. */
const spendBackupCode = (controller: SessionController, code: string) => controller.useBackupCode(code);

/** For a user who must have an authenticator, and has none. */
export function AuthenticatorSetup({ controller, session, preview }: AuthenticatorStepProps) {
  return (
    <>
      <Heading>Set up your authenticator</Heading>
      <Words>
        {preview
          ? "Sample setup only. No real authenticator is needed."
          : "Owner and Office accounts need an authenticator app. Add Pantrova to it, then enter the code it shows."}
      </Words>
      <ReceiptAction primary disabled={session.busy} onPress={() => void controller.enrol()}>
        Start authenticator setup
      </ReceiptAction>
    </>
  );
}

/** Shows the key of the new authenticator, and asks for the first code that it makes. */
export function NewAuthenticator(props: AuthenticatorStepProps) {
  const { controller, session, preview, sampleCode } = props;
  // Without an enrolment there is neither key nor link, so nothing is drawn.
  if (!session.enrolment) return null;
  const { secret, uri } = session.enrolment;
  return (
    <>
      <Heading>Add Pantrova to your authenticator</Heading>
      <Words>
        {preview
          ? "Sample setup key. Nothing is added to a real authenticator."
          : "In your authenticator app, add an account with this setup key, or open it directly. Keep this key private."}
      </Words>
      <Secret label="Setup key">{inGroupsOfFour(secret)}</Secret>
      {preview ? (
        <ReceiptAction
          primary
          disabled={session.busy}
          onPress={() => void controller.confirmEnrolment(sampleCode)}
        >
          Use sample code
        </ReceiptAction>
      ) : (
        <>
          {/* Without an authenticator app on this phone, the key above can still be typed. */}
          <ReceiptAction onPress={() => void links.open(uri).catch(() => {})}>
            Open in authenticator app
          </ReceiptAction>
          <CodeForm
            {...props}
            label="Six-digit code from the authenticator"
            action="Confirm authenticator"
            submit={controller.confirmEnrolment}
          />
        </>
      )}
    </>
  );
}

/** Shows the new backup codes, once and never again. */
export function NewBackupCodes({ controller, session, preview, entries, change }: AuthenticatorStepProps) {
  // `busy` blocks both buttons during a request; Continue also waits for the tick in
  // `entries.areCodesSaved`, so the step can't be finished by a hasty press.
  const { backupCodes, busy } = session;
  // Undefined and an empty list differ: undefined draws nothing, an empty list offers to create
  // codes, and a filled one shows them. `Account` looks at the same list: while it is filled,
  // opening the page does not call `restore`.
  if (!backupCodes) return null;
  return (
    <>
      <Heading>Save your backup codes</Heading>
      {backupCodes.length === 0 ? (
        <ReceiptAction primary disabled={busy} onPress={() => void controller.issueBackupCodes()}>
          Create backup codes
        </ReceiptAction>
      ) : (
        <>
          <Words>
            {preview
              ? "Sample codes only. They work in this preview and nowhere else."
              : "If you lose your authenticator, each code lets you in once. Store them somewhere private. They are shown only now."}
          </Words>
          <Card>
            {backupCodes.map((code) => (
              <Secret key={code}>{code}</Secret>
            ))}
          </Card>
          <CheckRow
            label="I saved these codes"
            checked={entries.areCodesSaved}
            onChange={(areCodesSaved) => change({ areCodesSaved })}
          />
          <ReceiptAction
            primary
            disabled={busy || !entries.areCodesSaved}
            onPress={() => void controller.finishBackupCodes()}
          >
            Continue
          </ReceiptAction>
        </>
      )}
    </>
  );
}

interface CodeFormProps extends AuthenticatorStepProps, Pick<Entry, "label"> {
  secureTextEntry?: boolean;
  action: string;
  /**
   * Handed over as a bare method, `controller.verify` or `controller.confirmEnrolment`, and called
   * without its controller, so those methods must not depend on `this`.
   */
  submit(code: string): Promise<void>;
}

function CodeForm({
  session,
  entries,
  change,
  label,
  secureTextEntry = false,
  action,
  submit,
}: CodeFormProps) {
  // The check and the confirmation of a new authenticator share `entries.code`, so text left by
  // one would appear in the other.
  const { code } = entries;
  return (
    <EntryForm
      disabled={session.busy}
      entries={[
        {
          label,
          refusedAs: "code",
          secureTextEntry,
          keyboardType: "number-pad",
          autoComplete: "one-time-code",
          // Authenticators show "123 456", and copy it so.
          maxLength: 7,
          value: code,
          // White space goes before the cut to six: "123 456" becomes "123456", whereas cutting
          // first would leave "12345". Letters stay in and keep `isComplete` false.
          onChangeText: (text) => change({ code: text.replaceAll(/\s/g, "").slice(0, 6) }),
        },
      ]}
      isComplete={/^[0-9]{6}$/.test(code)}
      action={action}
      onSubmit={() => {
        // Emptied first, so a refused code must be typed anew; `code` still holds the submitted
        // value, since it belongs to this render.
        change({ code: "" });
        void submit(code);
      }}
    />
  );
}

/** A text to be copied or written down, in letters that can't be taken for one another. */
function Secret({ label, children }: { label?: string; children: string }) {
  // The ink is read while rendering, unlike the styles below, which are made once when the module
  // loads; a colour put there would stay as it was then.
  useScheme();
  return (
    <Text
      selectable
      // A label alone would be read out in place of the text.
      {...(label && { accessibilityLabel: label, accessibilityValue: { text: children } })}
      style={[styles.secret, { color: officeColors.ink }]}
    >
      {children}
    </Text>
  );
}

/** The key in groups of four, as authenticators show it. They don't take the "=" at its end, which is padding. */
function inGroupsOfFour(secret: string): string {
  // The lookahead adds a space only where a letter follows: "ABCDEFGH==" becomes "ABCD EFGH" with
  // none at the end, and "ABCDEFGHIJ" becomes "ABCD EFGH IJ". Padding goes first, or it would be
  // grouped along with the letters.
  return secret.replace(/=+$/, "").replace(/.{4}(?=.)/g, "$& ");
}

const styles = StyleSheet.create({ secret: { fontFamily: fonts.mono, fontSize: 18, lineHeight: 26 } });
