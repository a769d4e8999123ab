import type { SessionVault } from "../../session/session-records";

/**
 * Remembers who is signed in to a workspace that asks no server. A sign-in or sign-out that the end of the app
 * cut off has ended with it. Where a service was asked, such a step stays open until somebody there says what
 * became of it: here there is nobody, and the workspace would be barred for good.
 */
export function createLocalVault(vault: SessionVault): SessionVault {
  return {
    ...vault,
    async read() {
      const record = await vault.read();
      const isCutOff = record?.pending === "logout" || (record?.pending && !record.session);
      return isCutOff ? null : record;
    },
  };
}
