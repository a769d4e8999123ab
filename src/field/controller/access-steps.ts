import type { FieldOwner } from "../../field-protocol/download";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import { ensure } from "../../field-protocol/field-error";
import { fieldCopy } from "../../session/wording";
import type { ControllerCore } from "./controller-core";

/** How the driver's work is opened, with signal or without, and closed for good. */
export function createAccessSteps(core: ControllerCore, grantLifetimeMs: number, isConnected: boolean) {
  const { memory, run, lock, open, reload } = core;
  const { store, now, lease: currentLease } = core.ports;

  return {
    unlock: (owner: FieldOwner): Promise<boolean> =>
      run(async () => {
        const { locks } = memory;
        const grant = await store.grant(owner);
        ensure(locks === memory.locks && grant?.enabled && grant.expiresAt > now(), "forbidden");
        await open(grant);
      }),

    async reopen(userId: string, companyId?: string): Promise<boolean> {
      await run(async () => {
        const { locks } = memory;
        const grants = await store.openGrants(userId, now());
        const grant = companyId ? grants.find((held) => held.companyId === companyId) : grants[0];
        if (!grant) return;
        ensure(locks === memory.locks, "forbidden");
        await open(grant);
      });
      return core.openGrant() !== null;
    },

    async hasRunOut(userId: string): Promise<boolean> {
      // "0" stands for the beginning of time: this finds every grant that no sign-out has ended.
      const grants = await store.openGrants(userId, 0).catch(() => []);
      return grants.length > 0 && grants.every(({ expiresAt }) => expiresAt <= now());
    },

    async download(isAsked: boolean): Promise<boolean> {
      const isDone = await run(
        async () => {
          const { locks } = memory;
          const lease = currentLease();
          ensure(isDriverOnline(lease, now()), "forbidden");
          const requireLease = () =>
            ensure(
              locks === memory.locks && currentLease() === lease && isDriverOnline(lease, now()),
              "forbidden",
            );
          const downloads = await core.ports.download(lease, lease.token);
          requireLease();
          const { companyId, userId } = lease;
          const expiresAt = now() + grantLifetimeMs;
          const grant = { companyId, userId, id: core.ports.id(), expiresAt, enabled: true };
          await store.saveDownloads(lease, downloads, grant, requireLease);
          // The download is stored and has replaced the grant held before. So this goes on even if the lease has
          // ended since.
          ensure(locks === memory.locks, "forbidden");
          await open(grant);
          core.publish({ isBehind: false });
        },
        isAsked ? fieldCopy(isConnected).downloaded : "",
      );
      if (!isDone) memory.downloadFailure = core.state.get().message;
      return isDone;
    },

    async refresh(): Promise<boolean | undefined> {
      const { grant } = memory;
      return grant ? run(() => reload(grant)) : undefined;
    },

    async signout(userId: string | null): Promise<void> {
      memory.signOut = "running";
      lock(true);
      try {
        await (userId === null ? store.disableAll() : store.disable(userId));
        memory.signOut = "none";
      } catch (failure) {
        memory.signOut = "failed";
        throw failure;
      } finally {
        lock(true);
      }
    },
  };
}
