import { Text } from "react-native";
import { peekFieldRuntimeOwner, subscribeFieldRuntimeOwner } from "../../../field/runtime/app-field-runtime";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { officeColors } from "../../../ui/frames/office-styles";
import { type } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { workspaceCompanies } from "../../../workspaces/sample-company/accounts";

const OWNER = { getSnapshot: peekFieldRuntimeOwner, subscribe: subscribeFieldRuntimeOwner };

/** Whose work the home shows. It only looks: field work is opened where somebody wants it. */
export function ShellCompany() {
  const owner = useSnapshot(OWNER);
  return owner ? <SignedInCompany session={owner.runtime.session} /> : <Line>{NO_COMPANY}</Line>;
}

export function SignedInCompany({ session }: Pick<FieldRuntime, "session">) {
  const lease = useSnapshot(session);
  const isAtOffice = lease?.online === true && lease.role !== "driver";
  const company = isAtOffice ? workspaceCompanies.find(({ id }) => id === lease.companyId) : undefined;
  return <Line>{company?.name ?? NO_COMPANY}</Line>;
}

const NO_COMPANY = "Lab samples · No company signed in";

const Line = ({ children }: { children: string }) => (
  <Text style={[type.small, { color: officeColors.muted }]}>{children}</Text>
);
