import type { SessionVault } from "../../session/session-records";

/**
 * Remembers who is signed in to a workspace that asks no server. If the app ended during a sign-in or sign-out, that is
 * over. A real server would be asked later what became of it. Here nobody could answer, and the workspace would stay
 * closed for good.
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
