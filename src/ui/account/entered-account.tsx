import { createContext, use, useEffect, useState, type ReactNode } from "react";
import type { SessionController } from "../../session/session-controller";
import type { SignInKind } from "../../session/session-records";
import type { SessionKind } from "../../session/session-snapshot";

/** Who signs in, as they told the form. */
export interface EnteredAccount {
  kind: SignInKind;
  identifier: string;
}

const NOBODY: EnteredAccount = { kind: "email", identifier: "" };
/** From the form to a service that has not let anybody in. */
const STILL_ASKING: ReadonlySet<SessionKind> = new Set(["signed_out", "checking", "recovery_required"]);

/**
 * Goes around all screens of one sign-in: another one stands in place of the form while the service is
 * asked, and who mistyped a password should not have to say again who they are. Forgotten once somebody is in.
 */
export function KeepEnteredAccount(props: { controller: SessionController; children: ReactNode }) {
  const { controller, children } = props;
  const [account, setAccount] = useState(NOBODY);
  useEffect(
    () =>
      controller.subscribe(() => {
        if (!STILL_ASKING.has(controller.getSnapshot().kind)) setAccount(NOBODY);
      }),
    [controller],
  );
  return <Kept value={[account, setAccount]}>{children}</Kept>;
}

export function useEnteredAccount(): Entered {
  const own = useState(NOBODY);
  return use(Kept) ?? own;
}

type Entered = readonly [account: EnteredAccount, enter: (account: EnteredAccount) => void];
const Kept = createContext<Entered | undefined>(undefined);
