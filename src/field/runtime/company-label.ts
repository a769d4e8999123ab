import type { FieldRuntime } from "./field-runtime";

/** The line under a screen's title: the company's name, and what else is to stand there. */
export function companyLabel(
  { account, sampleName }: Pick<FieldRuntime, "account" | "sampleName">,
  companyId: string,
  ...parts: readonly (string | undefined)[]
): string | undefined {
  const access = account.access.getSnapshot();
  const chosen =
    access.kind === "ready" && access.company.companyId === companyId ? access.company : undefined;
  const name = sampleName?.(companyId) ?? chosen?.companyName;
  return [name, ...parts].filter(Boolean).join(" · ") || undefined;
}
