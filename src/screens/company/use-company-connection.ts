import { useEffect, useEffectEvent, useState } from "react";
import type { AppEvents } from "../../platform/ports";
import type { AccessSnapshot, CompanyMembership } from "../../session/access";
import type { SessionController } from "../../session/session-controller";
import type { SessionSnapshot } from "../../session/session-snapshot";
import type { CompanyRole } from "../../team/team-records";
import { useLockWhenLeft } from "../../ui/use-lock-when-left";
import type { Disposable } from "../../ui/use-owned";
import { useSnapshot } from "../../ui/use-snapshot";
import type { CompanyApi } from "./company-api";

export interface CompanyConnectionOptions<Opened> {
  account: SessionController;
  api: CompanyApi | undefined;
  /** The roles that may work on this screen. */
  roles: readonly CompanyRole[];
  /** The company's server opens this to nobody who signed in without the authenticator. */
  needsAuthenticator?: boolean;
  /** Opens what the screen works through. */
  open(company: CompanyMembership, api: CompanyApi): Promise<Opened>;
  app?: Pick<AppEvents, "onStateChange">;
}

export interface CompanyConnection<Opened> {
  /** The chosen company; undefined while nobody may work on it here. */
  company: CompanyMembership | undefined;
  /** Undefined while it is being opened, too. */
  opened: Opened | undefined;
  /** It could not be opened. Another sign-in or choice of the company tries again. */
  hasFailed: boolean;
  /** Asks for the authenticator that is needed first. */
  verify: (() => void) | undefined;
}

/**
 * Opens what one of the company's own screens works through, for the present sign-in and company. When either changes,
 * it is disposed, and never shown under the next. Leaving the app locks the sign-in.
 */
export function useCompanyConnection<Opened extends object>(
  options: CompanyConnectionOptions<Opened & Partial<Disposable>>,
): CompanyConnection<Opened> {
  const { account, api, roles, needsAuthenticator = false, app } = options;
  const session = useSnapshot(account);
  const access = useSnapshot(account.access);
  const isOpen = api !== undefined && session.kind === "ready" && access.kind === "ready";
  const company = isOpen && roles.includes(access.company.role) ? access.company : undefined;
  const verify = company && needsAuthenticator && session.stepUp ? account.stepUp : undefined;
  const [answer, setAnswer] = useState<Answer<Opened>>();
  const open = useEffectEvent(options.open);

  useLockWhenLeft(account, app);

  useEffect(() => {
    if (!company || !api || verify) return undefined;
    let hasEnded = false;
    let held: (Opened & Partial<Disposable>) | undefined;

    async function connect(chosen: CompanyMembership, reached: CompanyApi) {
      const opened = await open(chosen, reached).catch(() => undefined);
      if (hasEnded) {
        opened?.dispose?.();
      } else {
        held = opened;
        setAnswer({ session, access, opened });
      }
    }
    void connect(company, api);
    return () => {
      hasEnded = true;
      held?.dispose?.();
      setAnswer(undefined);
    };
  }, [company, api, verify, session, access]);

  const current = company && answer?.session === session && answer.access === access ? answer : undefined;
  return { company, opened: current?.opened, hasFailed: current !== undefined && !current.opened, verify };
}

/** The result of an opening, with the sign-in and the choice of company that it was made for. */
interface Answer<Opened> {
  session: SessionSnapshot;
  access: AccessSnapshot;
  opened: Opened | undefined;
}
