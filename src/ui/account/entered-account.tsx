import { createContext, use, useEffect, useState, type ReactNode } from "react";
import type { SessionController } from "../../session/session-controller";
import type { SignInKind } from "../../session/session-records";
import type { SessionKind } from "../../session/session-snapshot";

/** The account that was entered into the sign-in form. */
export interface EnteredAccount {
  kind: SignInKind;
  identifier: string;
}

const NOBODY: EnteredAccount = { kind: "email", identifier: "" };
/** In these states nobody has been let in yet, and the form may come back. */
const STILL_ASKING: ReadonlySet<SessionKind> = new Set(["signed_out", "checking", "recovery_required"]);

/**
 * Keeps the entered account while other screens stand in place of the form: after a mistyped password only the password
 * is entered again. Forgotten once somebody is signed in.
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
