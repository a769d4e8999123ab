import { act, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Stack } from "expo-router";
import type { ReactNode } from "react";
import { PaperProvider } from "react-native-paper";
import type { Account } from "../../backend/accounts";
import type { CompanyApi } from "../../src/screens/company/company-api";
import type { SessionController } from "../../src/session/session-controller";
import { companyApiOf } from "../server/company-api";
import type { ConnectedWorld } from "../server/connected-world";
import { renderRoutes } from "./router";

export interface CompanyScreenOptions {
  world: ConnectedWorld;
  /** Who has signed in and chosen the sample company: its owner, unless another account is given. */
  user?: Account;
  show(props: { account: SessionController; api: CompanyApi }): ReactNode;
  /** What somebody else does just before a write of the screen arrives. */
  onWrite?(): void;
}

/** One of the company's own screens over the backend, beside the account that leads to it. */
export async function openCompanyScreen(options: CompanyScreenOptions) {
  const { world, user = world.sample.owner, show, onWrite } = options;
  const { sessionController: account } = world.start();
  await account.restore();
  await world.enter(account, user);

  /** How many requests of the screen wait for their answer. */
  let underWay = 0;
  const { fetcher, ...rest } = companyApiOf(world.backend);
  const api: CompanyApi = {
    ...rest,
    fetcher(url, init) {
      if (init.method === "POST") onWrite?.();
      underWay += 1;
      return fetcher(url, init).finally(() => void (underWay -= 1));
    },
  };
  renderRoutes(
    {
      _layout: () => (
        <PaperProvider>
          <Stack />
        </PaperProvider>
      ),
      company: () => show({ account, api }),
      account: () => "Signed in",
    },
    "/company",
  );

  /** Waits until the screen has no more requests under way. */
  async function settled(): Promise<void> {
    await act(() => new Promise((done) => void setTimeout(done)));
    if (underWay > 0) await settled();
  }
  /** Presses the button once it can be pressed and the screen has read everything. */
  async function press(name: string | RegExp): Promise<void> {
    const find = () => screen.getByRole<HTMLButtonElement>("button", { name });
    await settled();
    await waitFor(() => {
      if (find().disabled) throw new Error(`"${String(name)}" stays disabled.`);
    });
    await settled();
    if (find().disabled) return press(name);
    await userEvent.click(find());
    return settled();
  }
  return { account, settled, press };
}
