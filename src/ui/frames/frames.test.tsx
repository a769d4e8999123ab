import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState, type ComponentProps, type ReactNode } from "react";
import { Text, View } from "react-native";
import { afterEach, expect, test, vi } from "vitest";
import { createClock } from "../../../test-support/clock";
import { setSchemePreference } from "../theme/scheme";
import { roles } from "../theme/tokens";
import { AlertText } from "./alert-text";
import { Card } from "./card";
import { CheckRow } from "./check-row";
import { DetailItem } from "./detail-item";
import { DetailScreen, HomeChrome } from "./detail-screen";
import { PressTimers, useNewStep } from "./held-presses";
import { LiveText } from "./live-text";
import { LocalNotice } from "./local-notice";
import { officeColors, officeStyles } from "./office-styles";
import { ReceiptAction } from "./receipt-action";
import { Screen } from "./screen";
import { SegmentedChoice } from "./segmented-choice";
import { TakesOver } from "./taking-focus";
import { TextField } from "./text-field";
import { WayBack } from "./way-back";
import { Heading, Line, Note, Words } from "./words";

afterEach(() => {
  cleanup();
  setSchemePreference("auto");
});

test("office colours and styles are those of the scheme at the moment they are read", () => {
  const read = () => [officeColors.amberInk, officeStyles.card.backgroundColor, { ...officeColors }.ink];
  expect(read()).toEqual([roles.dark.liveText, roles.dark.surface, roles.dark.ink]);
  setSchemePreference("light");
  expect(read()).toEqual([roles.light.liveText, roles.light.surface, roles.light.ink]);
});

const nothing = () => {};
test.for([
  <AlertText key="alert">text</AlertText>,
  <Card key="card" title="text" text="text" />,
  <CheckRow key="check" label="text" checked onChange={nothing} />,
  <DetailItem key="detail" icon="truck" label="text" value="text" />,
  <DetailScreen key="detail screen" title="text" subtitle="text">
    {null}
  </DetailScreen>,
  <LiveText key="live">text</LiveText>,
  <LocalNotice key="notice" title="text">
    text
  </LocalNotice>,
  <ReceiptAction key="button" onPress={nothing}>
    text
  </ReceiptAction>,
  <Screen key="screen" title="text">
    {null}
  </Screen>,
  <SegmentedChoice
    key="choice"
    label="text"
    options={[{ value: "a", label: "text" }]}
    value="a"
    onChange={nothing}
  />,
  <TextField key="field" label="text" />,
  <WayBack key="way back" label="text" onPress={nothing}>
    <DetailScreen title="">{null}</DetailScreen>
  </WayBack>,
  <Heading key="heading">text</Heading>,
  <Words key="words">text</Words>,
  <Line key="line">text</Line>,
  <Note key="note">text</Note>,
])("a frame follows the colour scheme by itself: $key", (frame) => {
  const { container } = render(frame);
  act(() => setSchemePreference("light"));
  const followed = container.innerHTML;
  cleanup();
  expect(followed).toBe(render(frame).container.innerHTML);
});

test.for([
  [{}, "Pantrova · Sample data on this phone"],
  [{ account: true }, "Pantrova account"],
  [{ account: true, subtitle: "North Hauling" }, "North Hauling"],
] as const)("a screen with %j is captioned %s", ([props, caption]) => {
  render(
    <Screen title="Company access" {...props}>
      {null}
    </Screen>,
  );
  expect(screen.getByRole("heading").textContent).toBe("Company access");
  expect(screen.getByText(caption)).toBeTruthy();
});

test("a detail screen has the workspace's chrome, unless it brings its own", () => {
  const chrome = { action: <Text>account</Text>, footer: <Text>tabs</Text> };
  const show = (props: Partial<ComponentProps<typeof DetailScreen>>, inside = true) => {
    const detail = (
      <DetailScreen title="Trip details" {...props}>
        <Text>content</Text>
      </DetailScreen>
    );
    const { container } = render(inside ? <HomeChrome value={chrome}>{detail}</HomeChrome> : detail);
    const { textContent } = container;
    cleanup();
    return textContent;
  };
  const head = "LOCAL PREVIEW · SAMPLE DATATrip details";
  expect(show({})).toBe(`${head}accountcontenttabs`);
  expect(show({ action: null, footer: <Text>save</Text> })).toBe(`${head}accountcontentsave`);
  expect(show({ subtitle: "Trip 7" }, false)).toBe("LOCAL PREVIEW · SAMPLE DATATrip 7Trip detailscontent");
});

test("a field for a number drops spaces, and says which text it can't read as one", async () => {
  function Amount() {
    const [amount, setAmount] = useState("");
    return <TextField label="Amount" keyboardType="decimal-pad" value={amount} onChangeText={setAmount} />;
  }
  render(<Amount />);
  const field = screen.getByRole<HTMLInputElement>("textbox", { name: "Amount" });
  for (const [typed, kept, isRead] of [
    ["1 250.50 ", "1250.50", true],
    ["1,250", "1,250", false],
    ["₱500", "₱500", false],
  ] as const) {
    await userEvent.clear(field);
    await userEvent.type(field, typed);
    expect([field.value, screen.queryByText(/^Use only digits/) === null]).toEqual([kept, isRead]);
    expect(field.getAttribute("aria-invalid")).toBe(String(!isRead));
  }
});

test("of a list that has grown for months, only the rows near the screen are drawn", () => {
  const rows = Array.from({ length: 900 }, (_, row) => <Text key={row}>{`report ${row}`}</Text>);
  render(
    <DetailScreen title="Report" rows={rows}>
      <Text>content</Text>
    </DetailScreen>,
  );
  screen.getByText("content");
  screen.getByText("report 0");
  expect(screen.getAllByText(/^report/).length).toBeLessThan(50);
});

test.for([
  ["plain", {}, roles.dark.surface, "1px"],
  ["primary", { primary: true }, roles.dark.live, "0px"],
  ["selected", { selected: true }, roles.dark.liveSoft, "2px"],
  ["primary and selected", { primary: true, selected: true }, roles.dark.live, "0px"],
  ["disabled and selected", { disabled: true, selected: true }, roles.dark.surface2, "2px"],
  ["disabled and primary", { disabled: true, primary: true }, roles.dark.surface2, "1px"],
  ["quiet", { quiet: true }, "transparent", "0px"],
  ["quiet and selected", { quiet: true, selected: true }, roles.dark.liveSoft, "2px"],
  ["quiet and primary", { quiet: true, primary: true }, roles.dark.live, "0px"],
] as const)("a %s action looks it", ([, props, background, border]) => {
  render(
    <>
      <ReceiptAction onPress={() => {}} {...props}>
        Record receipt
      </ReceiptAction>
      <View testID="expected" style={{ backgroundColor: background }} />
    </>,
  );
  const look = getComputedStyle(screen.getByRole("button", { name: "Record receipt" }));
  expect(look.borderTopWidth).toBe(border);
  expect(look.backgroundColor).toBe(getComputedStyle(screen.getByTestId("expected")).backgroundColor);
});

test("an action is pressed once a press, never while disabled, and says whether it is the chosen one", async () => {
  const onPress = vi.fn();
  const { rerender } = render(
    <ReceiptAction selected accessibilityLabel="Pay in cash" onPress={onPress}>
      Cash
    </ReceiptAction>,
  );
  await userEvent.click(screen.getByRole("button", { name: "Pay in cash", pressed: true }));
  rerender(
    <ReceiptAction disabled onPress={onPress}>
      Cash
    </ReceiptAction>,
  );
  await userEvent.click(screen.getByRole("button", { name: "Cash" }), { pointerEventsCheck: 0 });
  expect(onPress).toHaveBeenCalledTimes(1);
});

test("the second tap of a double tap confirms nothing", () => {
  const clock = createClock();
  const save = vi.fn();
  function Payment() {
    const [isConfirming, setIsConfirming] = useState(false);
    return (
      <DetailScreen title="Payment" step={isConfirming}>
        <ReceiptAction onPress={isConfirming ? save : () => setIsConfirming(true)}>
          {isConfirming ? "Confirm" : "Review"}
        </ReceiptAction>
      </DetailScreen>
    );
  }
  render(
    <PressTimers value={clock}>
      <Payment />
    </PressTimers>,
  );
  const tap = () => fireEvent.click(screen.getByRole("button"));
  tap();
  tap();
  act(() => clock.advance(499));
  tap();
  expect(save).not.toHaveBeenCalled();
  act(() => clock.advance(1));
  tap();
  expect(save).toHaveBeenCalledTimes(1);
});

test("a part that comes to a new step holds the whole screen", () => {
  const clock = createClock();
  function Member() {
    const [isAsked, setAsked] = useState(false);
    useNewStep(isAsked);
    return <ReceiptAction onPress={() => setAsked(!isAsked)}>{isAsked ? "Keep" : "Reset"}</ReceiptAction>;
  }
  const remove = vi.fn();
  render(
    <PressTimers value={clock}>
      <Screen title="Team">
        <Member />
        <ReceiptAction onPress={remove}>Remove</ReceiptAction>
      </Screen>
    </PressTimers>,
  );
  const tap = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
  for (const name of ["Reset", "Keep"]) {
    tap(name);
    tap("Remove");
    expect(remove).not.toHaveBeenCalled();
    act(() => clock.advance(500));
  }
  tap("Remove");
  expect(remove).toHaveBeenCalledTimes(1);
});

test("ids and amounts are set in letters of their own, word for word", () => {
  const id = "a7ea9604-0000-4000-8000-00000000f60e";
  const text = `Trip ${id} · -₱1,250.00 due · PHP 1250.5 paid`;
  render(<Words>{text}</Words>);
  expect(document.body.textContent).toBe(text);
  expect(screen.getByText("00f60e").parentElement!.textContent).toBe(id);
  screen.getByText("-₱1,250.00");
  screen.getByText("PHP 1250.5");
});

test("whoever can't see the screen goes on from its title", () => {
  const { rerender } = render(<DetailScreen title="Trips">{null}</DetailScreen>);
  expect(document.activeElement).toBe(screen.getByRole("heading", { name: "Trips", level: 1 }));
  rerender(<DetailScreen title="Money">{null}</DetailScreen>);
  expect(document.activeElement!.textContent).toBe("Money");
});

test("the focus goes to what takes a form's place and back to the title, but never away from who is typing", async () => {
  const show = (title: string, content: ReactNode, step = "") => (
    <DetailScreen title={title} step={step}>
      {content}
    </DetailScreen>
  );
  const form = <TextField label="Amount" />;
  const { rerender } = render(show("Payment", form));
  const focused = () => document.activeElement!;
  const field = screen.getByLabelText("Amount");
  field.focus();
  rerender(show("Payment of ₱5", form));
  expect(focused()).toBe(field);

  const confirmation = (
    <TakesOver>
      <Card title="Confirm?">
        <Card title="Details" />
      </Card>
    </TakesOver>
  );
  // Headings that appear at the same moment share one focus. This ends that moment.
  await Promise.resolve();
  rerender(show("Payment of ₱5", confirmation, "confirming"));
  expect([focused().textContent, focused().tagName]).toEqual(["Confirm?", "H2"]);
  rerender(show("Payment of ₱5", form));
  expect(focused().textContent).toBe("Payment of ₱5");
});

test("a segmented choice tells which one holds, and what is chosen instead, by the keyboard too", async () => {
  const onChange = vi.fn();
  const options = [
    { value: "email", label: "Owner / office" },
    { value: "phone", label: "Driver" },
  ] as const;
  render(<SegmentedChoice label="Who signs in" options={options} value="email" onChange={onChange} />);
  expect(screen.getByRole("radio", { checked: true }).textContent).toBe("Owner / office");
  await userEvent.click(screen.getByRole("radio", { name: "Driver" }));
  await userEvent.keyboard("[Space][Enter]");
  expect(onChange.mock.calls).toEqual([["phone"], ["phone"], ["phone"]]);
});
