import { expect, test } from "vitest";
import { previewSession, SAMPLE_BACKUP_CODES } from "./sample-sign-in";
import { createSessionController } from "./session-controller";
import type { StoredSessionRecord } from "./session-records";

test("the sample account walks the whole road: codes, a lost authenticator, a new one, and out", async () => {
  const { port, backupCodes } = previewSession({ authenticatorCode: "482905" });
  let stored: StoredSessionRecord | null = null;
  const app = createSessionController({
    audience: "sample",
    vault: {
      read: async () => stored,
      write: async (record) => void (stored = record),
      clear: async () => void (stored = null),
    },
    auth: port,
    backupCodes,
    access: (getToken) => ({
      async listCompanies() {
        const company = { company_id: "cccccccc-cccc-cccc-cccc-cccccccccccc", company_name: "Sample" };
        return (await getToken()) ? [{ ...company, role: "owner" }] : [];
      },
    }),
  });
  const kindAfter = async (operation: Promise<void>) => {
    await operation;
    return app.getSnapshot().kind;
  };
  const first = ` ${SAMPLE_BACKUP_CODES[0]!.toLowerCase()} `;

  expect(await kindAfter(app.restore())).toBe("signed_out");
  expect(await kindAfter(app.signin("email", "any@one.ph", "anything"))).toBe("challenge");
  expect(await kindAfter(app.verify("482906"))).toBe("recovery_required");
  expect(await kindAfter(app.restore())).toBe("challenge");
  expect(await kindAfter(app.useBackupCode(first))).toBe("setup_required");
  expect(await kindAfter(app.enrol())).toBe("enrol");
  expect(await kindAfter(app.restore())).toBe("setup_required");
  expect(await kindAfter(app.enrol())).toBe("enrol");
  expect(await kindAfter(app.confirmEnrolment("482905"))).toBe("backup_codes");
  expect(app.getSnapshot().backupCodes).toEqual(SAMPLE_BACKUP_CODES);
  expect(await kindAfter(app.finishBackupCodes())).toBe("ready");
  expect(app.access.getSnapshot().kind).toBe("choose_company");
  expect(await kindAfter(app.signout())).toBe("signed_out");
  expect(stored).toBeNull();
});

test("a sample backup code works once, until new ones are issued, and in its own preview alone", async () => {
  const { backupCodes } = previewSession({ authenticatorCode: "482905" });
  const other = previewSession({ authenticatorCode: "482905" });
  const code = SAMPLE_BACKUP_CODES[9]!;
  expect(await backupCodes.use("", "ABCDE-12345")).toBe("refused");
  expect([await backupCodes.use("", code), await backupCodes.use("", code)]).toEqual(["reset", "refused"]);
  expect(await other.backupCodes.use("", code)).toBe("reset");
  await backupCodes.issue("");
  expect(await backupCodes.use("", code)).toBe("reset");
  expect(new Set(SAMPLE_BACKUP_CODES).size).toBe(10);
});
