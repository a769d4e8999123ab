import { useRouter, type Href } from "expo-router";
import type { ReactNode } from "react";
import { Action } from "../../ui/frames/action";
import { LiveText } from "../../ui/frames/live-text";
import { Screen } from "../../ui/frames/screen";
import { Words } from "../../ui/frames/words";
import type { CompanyConnection } from "./use-company-connection";

export interface CompanyScreenProps {
  title: string;
  intro: string;
  /** Undefined in a preview build. */
  connection: Pick<CompanyConnection<unknown>, "company" | "hasFailed"> | undefined;
  /** Where a preview build leads instead. */
  sample: { text: string; action: string; route: Href };
  failure: string;
  /** Undefined until the company's records are open. */
  children: ReactNode;
}

/** The frame of a screen on which owners and office staff keep the records of their company. */
export function CompanyScreen(props: CompanyScreenProps) {
  const { title, intro, connection, sample, failure, children } = props;
  const router = useRouter();
  const company = connection?.company;

  function standing(): string {
    if (!connection) return sample.text;
    if (!company) return "Open your account and choose an Owner or Office company to continue.";
    return connection.hasFailed ? failure : "Checking company access…";
  }
  const noCompany = connection ? "Company access required" : "Company connection not enabled in this lab";
  return (
    <Screen title={title} subtitle={company?.companyName ?? noCompany}>
      <Words>{intro}</Words>
      <LiveText>{children === undefined ? standing() : ""}</LiveText>
      {children}
      {/* Back to the account that led here, not to a second one above it. */}
      <Action onPress={() => router.dismissTo(connection ? "/account" : sample.route)}>
        {connection ? "Back to your account" : sample.action}
      </Action>
    </Screen>
  );
}
