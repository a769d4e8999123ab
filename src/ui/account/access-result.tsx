/*
 * Turns an access snapshot into what the user sees: cards to choose from, the open company, or a
 * title and text saying why there is none. It decides on `kind` alone and keeps no state; presses
 * go back through `select` and `refresh`, and their outcome shows when the parent passes the next
 * snapshot. The texts for roles and for missing companies come from two tables, so wording can
 * change without touching the branches.
 */
import type { AccessSnapshot, CompanyMembership } from "../../session/access";
import { ROLE_NAMES } from "../../team/team-names";
import type { CompanyRole } from "../../team/team-records";
import { Card } from "../frames/card";
import { ReceiptAction } from "../frames/receipt-action";
import { Heading, Words } from "../frames/words";

export interface AccessResultProps {
  access: AccessSnapshot;
  select(companyId: string): void;
  refresh(): void;
}

/** What the user may open, or why nothing can be opened. */
export function AccessResult({ access, select, refresh }: AccessResultProps) {
  switch (access.kind) {
    case "choose_company":
      return (
        <>
          <Heading>Choose your company</Heading>
          <Words>Your role can be different in each company.</Words>
          {access.companies.map((company) => (
            <CompanyCard
              key={company.companyId}
              company={company}
              isOnly={access.companies.length === 1}
              select={select}
            />
          ))}
        </>
      );
    case "ready":
      return <OpenCompany company={access.company} refresh={refresh} />;
    default:
      // The kinds left here must be keys of `WITHOUT_COMPANY`: a new kind without a text there
      // stops the type check at this line.
      return <NoCompany kind={access.kind} refresh={refresh} />;
  }
}

interface CompanyCardProps extends Pick<AccessResultProps, "select"> {
  company: CompanyMembership;
  /**
   * True when the list has one entry. That company must still be pressed, but its button is then
   * the primary one: the office sample gives one primary button, the owner sample two ordinary
   * ones.
   */
  isOnly: boolean;
}

function CompanyCard({ company, isOnly, select }: CompanyCardProps) {
  const role = ROLE_NAMES[company.role];
  return (
    <Card>
      <Heading>{company.companyName}</Heading>
      <Words>{role}</Words>
      <ReceiptAction
        primary={isOnly}
        opens
        accessibilityLabel={`Open ${company.companyName} as ${role}`}
        onPress={() => select(company.companyId)}
      >
        Open company preview
      </ReceiptAction>
    </Card>
  );
}

function OpenCompany({ company, refresh }: { company: CompanyMembership; refresh(): void }) {
  return (
    <>
      <Heading>{company.companyName}</Heading>
      <Words>{`${ROLE_NAMES[company.role]} access · Preview`}</Words>
      <Words>{WORK_OF_ROLE[company.role]}</Words>
      <Words>Business records and team changes are not connected in this preview.</Words>
      <ReceiptAction quiet onPress={refresh}>
        Choose another company
      </ReceiptAction>
    </>
  );
}

/**
 * Of the five kinds, only `unavailable` offers a retry; the others show text alone.
 */
function NoCompany({ kind, refresh }: { kind: keyof typeof WITHOUT_COMPANY; refresh(): void }) {
  const { title, text } = WITHOUT_COMPANY[kind];
  return (
    <>
      <Heading announced>{title}</Heading>
      <Words>{text}</Words>
      {kind === "unavailable" && (
        <ReceiptAction primary onPress={refresh}>
          Check again
        </ReceiptAction>
      )}
    </>
  );
}

/**
 * A role added to `CompanyRole` needs a text here before this compiles.
 */
const WORK_OF_ROLE: Record<CompanyRole, string> = {
  owner: "Company setup, team access and business review.",
  office: "Assigned office work, delivery review and reconciliation.",
  driver: "Your assigned deliveries, your reports and your cash records.",
};

/**
 * `satisfies` checks the kinds and shapes but keeps the exact keys, so `keyof typeof` above means
 * these five. An annotation with `Partial` would make each entry possibly undefined, and the
 * destructuring in `NoCompany` would no longer pass a strict type check.
 */
const WITHOUT_COMPANY = {
  signed_out: {
    title: "Choose a sample",
    text: "See how company access will look. No password or code is needed in this preview.",
  },
  checking: { title: "Checking access…", text: "Please wait while access is checked." },
  mfa_required: {
    title: "Authenticator needed",
    text: "In the connected app, complete your authenticator check before opening company records. If you lose access, use assisted recovery.",
  },
  unavailable: {
    title: "Unable to check access",
    text: "Company records stay hidden. Check your connection and try again.",
  },
  no_access: {
    title: "No company access",
    text: "Ask your company owner to check your invitation or membership. Signing in alone does not grant company access.",
  },
} satisfies Partial<Record<AccessSnapshot["kind"], { title: string; text: string }>>;
