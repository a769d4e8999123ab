import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import type { ReactElement, ReactNode } from "react";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { CODE, membership, PASSWORD } from "../../../../test-support/sign-in/sign-in";
import { until } from "../../../../test-support/until";
import { createConnectedWorkspace } from "../../../../test-support/workspaces/connected-workspace";
import {
  createPreviewWorkspace,
  driver,
  office,
} from "../../../../test-support/workspaces/preview-workspace";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { RuntimeMoney } from "./field-company-money";

afterEach(cleanup);

const Page = ({ children, rows }: { children?: ReactNode; rows?: readonly ReactElement[] }) => (
  <>
    {children}
    {rows}
  </>
);

function open(runtime: FieldRuntime, connected = false) {
  renderRoutes({
    index: () => <RuntimeMoney runtime={runtime} connected={connected} Frame={Page} />,
    "field-workspace-preview": () => <Text>field work</Text>,
  });
}
const buttons = () => screen.queryAllByRole("button").map((button) => button.getAttribute("aria-label"));

test("the office proves itself once more, and then sees the company's money", async () => {
  const world = await createConnectedWorkspace();
  const { runtime } = world.startField();
  open(runtime, true);
  screen.getByText("Sign in as Office or Owner in field work to see this company's balances.");

  const { account, session } = runtime;
  await runtime.initialize();
  await account.restore();
  world.service.memberships = [membership("office")];
  await account.signin("email", "ana@office.ph", PASSWORD);
  await account.access.select(String(membership("office").company_id));
  await until(session, session.getSnapshot);
  await press("Verify authenticator to see money");
  for (const code of ["000000", CODE]) {
    await userEvent.type(await screen.findByLabelText("Six-digit authenticator code"), code);
    await press("Verify code");
  }

  await screen.findByText("Dela Cruz Hauling · Read-only · Not a financial close");
  screen.getByText("Every confirmed delivery has recorded charges.");
  expect(buttons().slice(-4)).toEqual([
    "Open field billing",
    "Office billing",
    "Financial records",
    "Financial review",
  ]);
  await press("Financial records");
  screen.getByText("field work");
});

test("a preview has no billing of its own here, and says why there are no balances", async () => {
  const workspace = await createPreviewWorkspace().open();
  const { runtime } = workspace;
  await workspace.enter(office);
  open(runtime);
  await screen.findByText("Zedur Ozadezu · Sample · Read-only · Not a financial close");
  expect(buttons().at(-1)).toBe("Open field billing");
  cleanup();

  await runtime.account.signout();
  await workspace.enter(driver);
  open(runtime);
  screen.getByText("Driver cash and reports are in Field work.");
  await press("Open your field work");
  screen.getByText("field work");
});
