/*
 * Shows one line: the name of the signed-in company, or a fixed sentence when there is none to
 * name. The outer component follows the owner of the field runtime, and the inner one follows that
 * owner's session.
 */
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { Note } from "../../../ui/frames/words";
import { useSnapshot } from "../../../ui/use-snapshot";
import { peekFieldRuntimeOwner, subscribeFieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { workspaceCompanies } from "../../../workspaces/sample-company/accounts";

/**
 * Built once, so each render hands the hook the same object.
 */
const OWNER = { getSnapshot: peekFieldRuntimeOwner, subscribe: subscribeFieldRuntimeOwner };

/** Names the company whose work the home shows. It never opens field work, which happens where somebody wants it. */
export function ShellCompany() {
  const owner = useSnapshot(OWNER);
  return owner ? <SignedInCompany session={owner.runtime.session} /> : <Note>{NO_COMPANY}</Note>;
}

/**
 * A component of its own, because a hook can't be called only when an owner exists.
 */
export function SignedInCompany({ session }: Pick<FieldRuntime, "session">) {
  const lease = useSnapshot(session);
  // No lease, an offline one or a driver's all lead to the fixed sentence, as does a company id
  // that isn't in the list.
  const isAtOffice = lease?.online === true && lease.role !== "driver";
  const company = isAtOffice ? workspaceCompanies.find(({ id }) => id === lease.companyId) : undefined;
  return <Note>{company?.name ?? NO_COMPANY}</Note>;
}

const NO_COMPANY = "Lab samples · No company signed in";
