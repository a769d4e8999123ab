/*
 * Frames a company screen with its title, the user's standing with the company, and a way to the
 * account or the sample. The records come in as children once they are open. Where the connection
 * asks for the authenticator, a press on the card starts that step, and the session's own content
 * is shown here until a company is available.
 */
import { useState, type ReactNode } from "react";
import type { SessionController } from "../../session/session-controller";
import { SessionContent } from "../../ui/account/session-content";
import { Card } from "../../ui/frames/card";
import { LiveText } from "../../ui/frames/live-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Screen } from "../../ui/frames/screen";
import { Words } from "../../ui/frames/words";
import type { CompanyConnection } from "./use-company-connection";
import { WayToAccount, type WayToSample } from "./way-to-account";

export interface CompanyScreenProps {
  title: string;
  intro: string;
  /** The session whose company is shown. By default it is the app's own. */
  account?: SessionController | undefined;
  /** Undefined in a preview build. */
  connection: Pick<CompanyConnection<unknown>, "company" | "hasFailed" | "verify"> | undefined;
  /** The sample to which a preview build leads instead. */
  sample: WayToSample & { text: string };
  failure: string;
  /** Undefined until the company's records are open. */
  children: ReactNode;
}

/** The frame of a screen on which owners and office staff keep the records of their company. */
export function CompanyScreen(props: CompanyScreenProps) {
  const { title, intro, account, connection, sample, failure, children } = props;
  const company = connection?.company;
  const verify = connection?.verify;
  const [isVerifying, setIsVerifying] = useState(false);
  // Setting state during the render makes React render again at once. With the flag cleared as
  // soon as a company is there, the session's content does not come back unasked if the company is
  // lost later.
  if (isVerifying && company) setIsVerifying(false);

  // The order matters: without a connection there is no company either, and the user should then
  // read about the sample and not be told to choose a company.
  function standing(): string {
    if (!connection) return sample.text;
    if (!company) return "Open your account and choose an Owner or Office company to continue.";
    return connection.hasFailed ? failure : "Checking company access…";
  }
  const noCompany = connection ? "Company access required" : "Company connection not enabled in this lab";
  // Blanks the status line when something else already tells the user what to do. The test is for
  // undefined exactly, so a caller that passes null or false as children silences the line with
  // nothing in its place.
  const isOccupied = children !== undefined || verify !== undefined || isVerifying;
  return (
    <Screen title={title} subtitle={company?.companyName ?? noCompany}>
      <Words>{intro}</Words>
      <LiveText>{isOccupied ? "" : standing()}</LiveText>
      {verify && (
        <Card
          title={`${title} need your authenticator`}
          text="Enter your authenticator code once to see and change them. Trips and reviews stay open without it."
        >
          <ReceiptAction
            primary
            onPress={() => {
              // Keeps the session's content on show after the press, even once the connection no
              // longer offers to verify. It ends when a company is there.
              setIsVerifying(true);
              verify();
            }}
          >
            {`Verify authenticator to open ${title.toLowerCase()}`}
          </ReceiptAction>
        </Card>
      )}
      {isVerifying && !company && (
        <Card>
          <SessionContent {...(account && { controller: account })} preview={false} />
        </Card>
      )}
      {children}
      <WayToAccount sample={connection ? undefined : sample} />
    </Screen>
  );
}
