import { cleanup } from "@testing-library/react";
import { afterEach, test } from "vitest";
import { line, press } from "../../../../test-support/screens/hands";
import { openOfficeWorkspace } from "../../../../test-support/screens/office-screens";
import { bill } from "../../../../test-support/workspaces/office-after-reports";
import { driver, owner } from "../../../../test-support/workspaces/preview-workspace";
import { manilaDate } from "../../../basics/dates";

afterEach(cleanup);

test("an expense that a driver calls their own is asked about while they hold as much company cash", async () => {
  await openOfficeWorkspace(owner, {
    reports: [{ kind: "expense", amount: "400", description: "Diesel", photos: 0 }],
    async before(workspace) {
      const intent = { kind: "record-opening", target: "driver", sourceId: driver.id } as const;
      const date = manilaDate(workspace.phone.clock.now());
      await bill(workspace, intent, { date, custody: "499.50", reference: "L 1", note: "Counted" });
    },
  });
  await press(/^1 expense or collection to decide/);
  await press("Review expense · FIELD-003");
  await line(
    "By the records, Sample Driver holds ₱499.50 of company cash. Was it paid from that? Then reject this report, and have it sent again.",
  );
});
