/*
 * Renders the small display parts of the kit into a DOM and checks what a user gets from them:
 * text, spoken labels, computed colours and presses. Colours are compared with the theme's tokens
 * through `drawn`, so a changed token needs no change here. The scheme preference is shared by the
 * whole module and outlives a render, so it is reset after each test.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Text } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import { setSchemePreference } from "../theme/scheme";
import { paperTone, roles } from "../theme/tokens";
import { Banner } from "./banner";
import { NavBar } from "./nav-bar";
import { Stamp } from "./stamp";
import { TaskRow } from "./task-row";
import { Ticket, TicketRow } from "./ticket";
import { Timeline } from "./timeline";

// The stamp test ends in the light scheme. Without the reset, the ticket test, which expects the
// dark `noticeInk`, would depend on the order of the tests.
afterEach(() => {
  cleanup();
  setSchemePreference("auto");
});

/** A token's colour as the page reports it. */
function drawn(hex: string) {
  // Takes the capital hex digits in pairs: "#FF8000" gives 255, 128 and 0, and so "rgba(255, 128,
  // 0, 1.00)". A token in small letters would not match, and the test would throw here.
  const [red, green, blue] = hex.match(/[0-9A-F]{2}/g)!.map((part) => parseInt(part, 16));
  return `rgba(${red}, ${green}, ${blue}, 1.00)`;
}

test("a stamp is spoken as it was written, and on paper keeps its colour in both schemes", () => {
  render(
    <>
      <Stamp tone="ok">Reported</Stamp>
      <Stamp tone="ok" onPaper>
        Paid
      </Stamp>
    </>,
  );
  // A function, because the colours must be read afresh after the scheme changes. "Reported"
  // should follow the scheme, while "Paid" should keep its `paperTone` colour.
  const colours = () => ["Reported", "Paid"].map((word) => getComputedStyle(screen.getByText(word)).color);
  screen.getByLabelText("Status: Reported");
  expect(colours()).toEqual([drawn(roles.dark.ok), drawn(paperTone.ok)]);
  // `act` lets the stamps render again before their colours are read.
  act(() => setSchemePreference("light"));
  expect(colours()).toEqual([drawn(roles.light.ok), drawn(paperTone.ok)]);
});

test("a task is a button only where it leads somewhere", async () => {
  const open = vi.fn();
  const { rerender } = render(<TaskRow tone="due" title="A money save is not confirmed" onPress={open} />);
  const button = () => screen.getByRole("button", { name: "A money save is not confirmed. Open" });
  await userEvent.click(button());
  rerender(<TaskRow tone="due" title="A money save is not confirmed" onPress={open} disabled />);
  // user-event refuses to click an element that has `pointer-events: none`. With that check off,
  // the click is tried anyway, and the count of one proves that the disabled row ignores it.
  await userEvent.click(button(), { pointerEventsCheck: 0 });
  expect(open).toHaveBeenCalledTimes(1);

  // With no `onPress` the row loses its button role, and even the given action word "Check" is
  // left out.
  rerender(<TaskRow tone="due" title="A money save is not confirmed" action="Check" />);
  expect(screen.queryByRole("button")).toBeNull();
  expect(screen.queryByText("Check")).toBeNull();
});

test("a timeline tells how far each step is, to the eye and to the ear", () => {
  render(
    <Timeline
      steps={[
        { label: "Planned", state: "done" },
        { label: "Assigned", state: "done", detail: "Mar 11" },
        { label: "Delivered", state: "current" },
        { label: "Approved", state: "todo" },
        { label: "Billed", state: "todo", detail: "by hand" },
      ]}
    />,
  );
  const steps = screen.getAllByRole("listitem");
  // A step without a detail shows "now" if it is the current one, and a dash otherwise.
  expect(steps.map((step) => step.textContent)).toEqual([
    "Planned—",
    "AssignedMar 11",
    "Deliverednow",
    "Approved—",
    "Billedby hand",
  ]);
  // The spoken label names the state in words and leaves out the dash, which would mean nothing to
  // a listener.
  expect(steps.map((step) => step.firstElementChild!.getAttribute("aria-label"))).toEqual([
    "Planned, done",
    "Assigned, done, Mar 11",
    "Delivered, current step",
    "Approved, not yet",
    "Billed, not yet, by hand",
  ]);
});

test("a tab is chosen by touch and by keyboard; while disabled all but the selected one fade", async () => {
  const onChange = vi.fn();
  const tabs = [
    { label: "My trips", icon: "truck-outline" },
    { label: "Report", icon: "camera-outline" },
  ];
  const { rerender } = render(<NavBar tabs={tabs} active="My trips" onChange={onChange} />);
  // A tab with no opacity of its own may report an empty string, which counts as fully opaque.
  const opacities = () => screen.getAllByRole("tab").map((tab) => getComputedStyle(tab).opacity || "1");
  await userEvent.click(screen.getByRole("tab", { name: "My trips", selected: true }));
  await userEvent.click(screen.getByRole("tab", { name: "Report", selected: false }));
  // The click before left the focus on "Report", so the space bar presses that tab again and makes
  // the third call. The first call shows that the selected tab reports its press too.
  await userEvent.keyboard(" ");
  expect(onChange.mock.calls).toEqual([["My trips"], ["Report"], ["Report"]]);
  expect(opacities()).toEqual(["1", "1"]);

  rerender(<NavBar tabs={tabs} active="My trips" onChange={onChange} disabled />);
  await userEvent.click(screen.getByRole("tab", { name: "Report" }), { pointerEventsCheck: 0 });
  expect(onChange).toHaveBeenCalledTimes(3);
  expect(opacities()).toEqual(["1", "0.45"]);
});

test("a ticket has its rows, and a banner its words or whatever else it is given", () => {
  // A number beside text reaches the banner as two children. Finding "2 reports wait." below shows
  // that they are joined into one text.
  const count = 2;
  const { container } = render(
    <>
      <Ticket label="Money position" right="Mon 11 Mar">
        <TicketRow label="Owed" value="₱1,000.00" figure tone="due" />
        <TicketRow label="Not billed" value="3 trips" last />
      </Ticket>
      <Banner icon="wifi-off" action={<Text>Retry</Text>}>
        {count} reports wait.
      </Banner>
      <Banner icon="wifi-off">
        <Text style={{ color: "red" }}>Offline</Text>
      </Banner>
    </>,
  );
  expect(container.textContent).toBe(
    "Money positionMon 11 MarOwed₱1,000.00Not billed3 trips2 reports wait.RetryOffline",
  );
  // The ticket's figure has its paper colour although the scheme is dark, while the banner's words
  // follow the scheme.
  expect(getComputedStyle(screen.getByText("₱1,000.00")).color).toBe(drawn(paperTone.due));
  expect(getComputedStyle(screen.getByText("2 reports wait.")).color).toBe(drawn(roles.dark.noticeInk));
});
