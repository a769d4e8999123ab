import { SAMPLE_SETUP } from "./sample-sign-in";
import { createSetupService, type NoAnswer, type SetupServiceOptions } from "./setup-service";

const TIMEOUT_MS = 20_000;

/**
 * Turns the setup code that the company's owner gave in person into an account with a password.
 * The contact is an e-mail address, or a phone number from `phMobile`. It never fails.
 */
export type AccountSetup = (contact: string, code: string, password: string) => Promise<"created" | NoAnswer>;

export function createDriverSetup(options: SetupServiceOptions): AccountSetup {
  const ask = createSetupService("driver setup", TIMEOUT_MS, options);
  return (contact, code, password) => {
    const key = contact.includes("@") ? "email" : "phone";
    const request = { [key]: contact, code, password, requestId: options.newRequestId() };
    return ask(request, (reply, { status }) => (reply.ok && status === "created" ? status : "unavailable"));
  };
}

/** Sets up the sample contacts, each once in an app run. Nothing is sent. */
export function previewDriverSetup(): AccountSetup {
  const { phone, email, code: sampleCode } = SAMPLE_SETUP;
  const plain = (code: string) => code.toUpperCase().replace(/[\s-]/g, "");
  const waiting = new Set<string>([phone, email]);
  return async (contact, code) =>
    plain(code) === plain(sampleCode) && waiting.delete(contact.trim().toLowerCase()) ? "created" : "refused";
}
