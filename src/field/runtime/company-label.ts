import { workspaceCompanies } from "../../workspaces/sample-company/accounts";
import type { FieldRuntime } from "./field-runtime";

/** The line under a screen's title: the company's name, and what else is to stand there. */
export function companyLabel(
  { account }: Pick<FieldRuntime, "account">,
  companyId: string,
  ...parts: readonly (string | undefined)[]
): string | undefined {
  const access = account.access.getSnapshot();
  const chosen =
    access.kind === "ready" && access.company.companyId === companyId ? access.company : undefined;
  const name = workspaceCompanies.find(({ id }) => id === companyId)?.name ?? chosen?.companyName;
  return [name, ...parts].filter(Boolean).join(" · ") || undefined;
}
