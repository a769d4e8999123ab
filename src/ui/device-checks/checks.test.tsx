import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { Checks } from "./checks";

afterEach(cleanup);

test("the checks run once at a time, and each run replaces the result before", async () => {
  const runs = [deferred<string>(), deferred<string>()];
  const started = runs.values();
  render(<Checks run={() => started.next().value!.promise} />);
  const button = () => screen.getByRole<HTMLButtonElement>("button", { name: "Run local checks" });
  screen.getByText("Not run on this launch.");

  await userEvent.click(button());
  expect(button().disabled).toBe(true);
  runs[0]!.resolve("Wrong key rejected: PASS");
  await screen.findByText("Wrong key rejected: PASS");

  await userEvent.click(button());
  runs[1]!.reject(new Error("the lab database was refused"));
  await screen.findByText(
    "Checks failed. Preserve the installation and contact the project team. No data was reset.",
  );
  expect(screen.queryByText("Wrong key rejected: PASS")).toBeNull();
  expect(button().disabled).toBe(false);
});
