import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { heading, isEnabled, press } from "../../../test-support/screens/hands";
import { showInHome } from "../../../test-support/screens/home-screen";
import { createEvaluationDesk } from "../../../test-support/workspaces/evaluation-desk";
import { openEvaluationRuntime } from "../../workspaces/evaluation/open-evaluation";
import { EvaluationWorkspace } from "./evaluation-workspace";

afterEach(cleanup);

const strip = (text: string) => screen.findByText(`Local evaluation · ${text}`);
async function control(name: string) {
  await press("Evaluation controls");
  await press(name);
}
async function openRecords(desk = createEvaluationDesk()) {
  showInHome(() => <EvaluationWorkspace open={desk.open} />);
  await press("Open evaluation records");
  await strip("Owner scenario · Normal saves");
}
async function openRejection(record = "Expense claim · Toll") {
  await press(record);
  await press("Open expense review");
  await press("Reject expense");
  await userEvent.type(screen.getByLabelText("Expense review note"), "Not ours");
}

test("a colleague finds what a lost save has changed, while its sender still has to settle it", async () => {
  await openRecords();
  await control("Lose next save reply");
  await strip("Owner scenario · Next save loses its reply");
  await openRejection();
  await press("Review expense decision");
  await press("Confirm financial action");
  await screen.findByText(/^Save outcome needs checking/);

  await control("Office scenario");
  await strip("Office scenario · Normal saves");
  await press("Expense claim · Toll");
  await screen.findByText("No action is available for this source in its current state.");

  await control("Owner scenario");
  await press("Fuel purchase · Allocation and correction");
  await press("Open original request recovery");
  await press("Check local result");
  await screen.findByText("Original request confirmed");
  await press("Back to evaluation records");
  await heading("Evaluation records");
});

test("a change of access takes what was entered, and shows nothing before it is read again", async () => {
  await openRecords();
  await openRejection();
  await control("Owner scenario");
  await screen.findByText(/^Action locked/);
  await press("Read current action source");
  expect((await screen.findByLabelText<HTMLTextAreaElement>("Expense review note")).value).toBe("");

  await press("Back to source records");
  await screen.findByText("₱75.25");
  await control("Offline scenario");
  await screen.findByText("You are offline. Reconnect, then refresh the source.");
  expect(screen.queryByText("₱75.25")).toBeNull();

  for (const [scenario, refusal] of [
    ["Driver denied scenario", /^Source view locked/],
    ["Other company scenario", /^Source unavailable/],
  ] as const) {
    await control(scenario);
    await press("Expense claim · Toll");
    await screen.findByText(refusal);
  }
});

test("storage that can't be opened is left alone by this screen", async () => {
  const desk = createEvaluationDesk();
  await (await desk.database.open()).exec("DROP TABLE evaluation_books");
  showInHome(() => <EvaluationWorkspace open={desk.open} />);
  await press("Open evaluation records");
  expect((await screen.findByRole("alert")).textContent).toBe(
    "Evaluation storage is unavailable. Preserve this installation and its original requests.",
  );
  expect(isEnabled("Open evaluation records")).toBe(false);
});

test("a connected build has no evaluation", () => {
  expect(() => openEvaluationRuntime(false)).toThrow("Local evaluation is unavailable in connected builds.");
});
