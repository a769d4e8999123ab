import { cleanup, screen } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import { isEnabled, press } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { openOfficeAfterReports } from "../../../test-support/workspaces/office-after-reports";
import {
  createPreviewWorkspace,
  office,
  type PreviewWorkspace,
} from "../../../test-support/workspaces/preview-workspace";
import type { SyntheticFault } from "../../field-server/ports";
import { OperationRecoveryWorkspace } from "./operation-recovery-workspace";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/** The signed-in user records that a trip had no toll. */
async function coverToll({ runtime }: Pick<PreviewWorkspace, "runtime">, reason: string) {
  const intent = { view: "trip", sourceId: "FIELD-001", action: "set-coverage" } as const;
  const action = runtime.financialAction(runtime.session.getSnapshot()!, intent);
  await action.open();
  action.change({ category: "toll", state: "not_applicable", reason });
  await action.review();
  await action.confirm(action.getSnapshot().confirmation!);
  return action.getSnapshot().phase;
}

/** The owner records the trip without a toll, and the network fails. */
async function loseCoverage(fault: SyntheticFault) {
  const opened = await openOfficeAfterReports();
  opened.runtime.finance.arm!(fault);
  expect(await coverToll(opened, "No toll road")).toBe("pending");
  return { ...opened, controller: opened.runtime.financialRecovery(opened.lease) };
}

test("a save whose answer was lost is confirmed by its result", async () => {
  const { controller } = await loseCoverage("lost-reply");
  showInHome(() => <OperationRecoveryWorkspace controller={controller} />);
  await screen.findByText("Confirmation pending");
  screen.getByText("No toll road");
  await press("Check local result");
  await screen.findByText("Original request confirmed by the local evaluation.");
  screen.getByText("Original request confirmed");
  screen.getByText(/^Recorded on: \d{4}-\d\d-\d\d · Manila$/);
});

test("a save that never arrived is sent again by who has looked at it, as it stands now", async () => {
  const { controller } = await loseCoverage("before-post");
  showInHome(() => <OperationRecoveryWorkspace controller={controller} />);
  await press("Check local result");
  await press("Review original retry");
  screen.getByText("Send this same request again?");
  expect(screen.queryByRole("button", { name: "Read saved request" })).toBeNull();
  // The request is read again meanwhile: the question was asked before that, and is taken back.
  await controller.read();
  await press("Check local result");
  expect(screen.queryByText("Send this same request again?")).toBeNull();
  await press("Review original retry");
  await press("Retry original request");
  await screen.findByText("Original request confirmed");
});

test("a save that the server refuses for good is given up, and makes room for new work", async () => {
  // The server's own note of its refusal.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { controller, phone, files, runtime } = await loseCoverage("before-post");
  const colleague = await createPreviewWorkspace({ phone, files }).open();
  await colleague.runtime.account.signout();
  await colleague.enter(office);
  expect(await coverToll(colleague, "Free that day")).toBe("completed");

  showInHome(() => <OperationRecoveryWorkspace controller={controller} />);
  await press("Check local result");
  await press("Review original retry");
  await press("Retry original request");
  await screen.findByText("Nothing was saved: the records have changed");
  await press("Discard refused request");
  screen.getByText("Discard this refused request?");
  await press("Discard refused request");
  await screen.findByText("No retained operation request for this account on this phone.");
  expect(await runtime.finance.openWork()).toBeNull();
});

test("an earlier request is never taken for the one that the user asks about", async () => {
  const opened = await openOfficeAfterReports();
  expect(await coverToll(opened, "No toll road")).toBe("completed");
  const controller = opened.runtime.financialRecovery(opened.lease);
  showInHome(() => <OperationRecoveryWorkspace controller={controller} askedId="another" />);
  await screen.findByRole("heading", { name: "Last settled request" });
  screen.getByText("No toll road");
  screen.getByText(/look for it in the current records before you enter it again/);
  expect(screen.queryByText(/confirmed/)).toBeNull();
});

test("what must be seen again before a retry is shown when there is one", async () => {
  const { controller } = await loseCoverage("before-post");
  showInHome(() => (
    <OperationRecoveryWorkspace
      controller={controller}
      evidence={<Text>The photos</Text>}
      retryAllowed={false}
    />
  ));
  await screen.findByText("Confirmation pending");
  expect(screen.queryByText("The photos")).toBeNull();
  await press("Check local result");
  await screen.findByText("The photos");
  expect(isEnabled("Review original retry")).toBe(false);
});

test("a connected build speaks of the company's server, and of no preview", async () => {
  const { controller } = await loseCoverage("lost-reply");
  showInHome(() => <OperationRecoveryWorkspace controller={controller} isPreview={false} />);
  await press("Check server result");
  await screen.findByText("Original request confirmed by the server.");
  expect(screen.queryByText("Local integration preview")).toBeNull();
});
