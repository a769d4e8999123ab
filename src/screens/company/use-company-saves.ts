import type { ConnectionSource } from "../../basics/journal-row";
import type { SaveBindingOptions } from "../../kept-saves/save-binding";
import { sessionController } from "../../session/app-session";
import type { SessionController } from "../../session/session-controller";
import { sessionFromToken } from "../../session/session-token";
import type { Disposable } from "../../ui/use-owned";
import { savesConnection } from "../../workspaces/lab/app-lab";
import { companyApi, type CompanyApi } from "./company-api";
import { useCompanyConnection, type CompanyConnection } from "./use-company-connection";

export interface CompanySavesProps {
  account?: SessionController;
  /** None in a preview build. */
  api?: CompanyApi | undefined;
  /** Where saves are kept until their outcome is known. */
  journals?: ConnectionSource;
}

export interface CompanySaves {
  /** The user and the company that the bindings save for. */
  signIn: Omit<SaveBindingOptions<never>, "store">;
  journals: ConnectionSource;
  newId(): string;
}

/** What an owner or office member keeps of the company's records here; undefined in a preview build. */
export function useCompanySaves<Opened extends Disposable & { open(): Promise<void> }>(
  props: CompanySavesProps,
  make: (saves: CompanySaves) => Opened,
): CompanyConnection<Opened> | undefined {
  const { account = sessionController, api = companyApi, journals = savesConnection } = props;
  const connection = useCompanyConnection({
    account,
    api,
    roles: ["owner", "office"],
    needsAuthenticator: true,
    async open({ companyId }, { origin, fetcher, uuid: newId }) {
      const { userId } = sessionFromToken(await account.getToken());
      const signIn = { origin, userId, companyId, session: account, fetcher };
      const opened = make({ signIn, journals, newId });
      void opened.open();
      return opened;
    },
  });
  return api && connection;
}
