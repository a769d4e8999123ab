import { expect, test } from "vitest";
import { routeNames } from "../src/ui/shell/route-frames";
import { createPhone } from "./phone";
import { runApp } from "./run-app";

test("every screen can be opened by a link, and left by the phone's own button", async () => {
  const app = runApp({ phone: createPhone() });
  await app.see("Assigned & draft trips");
  for (const name of routeNames.filter((route) => route !== "index")) {
    await app.seeChange(() => app.tell("url", { url: `pantrova://${name}` }));
    await app.seeChange(() => app.tell("hardwareBackPress"));
    await app.see("Assigned & draft trips");
  }
  await app.kill();
  expect(app.complaints).toEqual([]);
});

test("the phone's own button asks before it gives up entries", async () => {
  const app = runApp({ phone: createPhone(), openedBy: "pantrova://expenses-preview" });
  await app.fill("Expense description", "Toll to the site");
  for (const answer of ["Keep editing", "Leave workspace"]) {
    expect(await app.entryIn("Expense description")).toBe("Toll to the site");
    app.tell("hardwareBackPress");
    await app.answer(answer);
  }
  await app.see("Assigned & draft trips");
  await app.kill();
  expect(app.complaints).toEqual([]);
});

test("what people type in stays above the keyboard", async () => {
  const app = runApp({ phone: createPhone(), openedBy: "pantrova://expenses-preview" });
  await app.see("Trip expenses");
  const roomBelow = () => app.views().find(({ name }) => name === "RNCSafeAreaView")?.props["paddingBottom"];
  app.tell("keyboardDidShow", { endCoordinates: { screenX: 0, screenY: 432, width: 360, height: 260 } });
  await expect.poll(roomBelow).toBe(260);
  app.tell("keyboardDidHide");
  await expect.poll(roomBelow).toBe(0);
  await app.kill();
  expect(app.complaints).toEqual([]);
});
