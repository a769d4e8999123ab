/*
 * Checks how ids in a text turn into words people know, in the chooser, in a field and in a plain
 * line. The records come from `knownTrips` and reach the components through `KnownRecordsContext`,
 * so each test wraps what it renders in that provider.
 */
import { cleanup, render, screen } from "@testing-library/react";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, expect, test, vi } from "vitest";
import { press } from "../../../test-support/screens/hands";
import { ExpenseChoices } from "./choices/expense-choices";
import { SelectionField } from "./choices/selection-field";
import { KnownLine, knownTrips, KnownRecordsContext } from "./known-records";

afterEach(cleanup);

/**
 * The three ids differ in their last six characters alone, which in capitals are the trip's
 * number, such as F60699.
 */
const MORNING = "4c2eb714-1809-4edd-93ec-2b535bf60699";
const NOON = "4c2eb714-1809-4edd-93ec-2b535bbc979d";
/** The screen knows nothing about this trip. */
const EVENING = "4c2eb714-1809-4edd-93ec-2b535bda6ba7";

/**
 * `knownTrips` cuts the leading id and dot off each label, so what remains as the customer is
 * "Santos Builders".
 */
const trips = new Map(knownTrips([MORNING, NOON].map((id) => ({ id, label: `${id} · Santos Builders` }))));

test("a trip is chosen by its number and its customer, and one that nothing is known of by its id alone", async () => {
  const choose = vi.fn();
  const options = [MORNING, NOON, EVENING].map((value) => ({ value, label: `${value} · Due ₱1,500.00` }));
  render(
    <KnownRecordsContext value={trips}>
      <SelectionField label="Trip charge" value={NOON} placeholder="" icon="cash" onPress={() => {}} />
      <ExpenseChoices choice={{ title: "Choose charge", options, choose }} close={() => {}} />
    </KnownRecordsContext>,
    { wrapper: SafeAreaProvider },
  );
  const card = await screen.findByRole("button", { name: /^F60699/ });
  // The name and customer take the id's place in the option's label, and the id follows on a line
  // of its own.
  expect(card.textContent).toBe(`F60699 · Santos Builders · Due ₱1,500.00\n${MORNING}`);
  // Buttons are found by their spoken name, in which the id comes last, after a dot instead of a
  // line break.
  await press(`BC979D · Santos Builders · Due ₱1,500.00 · ${NOON}`);
  await press(`${EVENING} · Due ₱1,500.00`);
  expect(choose.mock.calls).toEqual([[NOON], [EVENING]]);
  const field = screen.getByLabelText(`Trip charge: BC979D · Santos Builders · ${NOON}`);
  expect(field.textContent).toBe(`Trip chargeBC979D · Santos Builders${NOON}`);
});

test("what the words say already is not said again", () => {
  const sample = new Map(knownTrips([{ id: "LAB-001", label: "LAB-001 · Sample Builders" }]));
  render(
    <KnownRecordsContext value={sample}>
      <KnownLine>LAB-001 · Sample Builders</KnownLine>
      <KnownLine>₱250.00 · LAB-001</KnownLine>
    </KnownRecordsContext>,
  );
  // The first line names the customer already, so nothing is added; the second gains it. This id
  // is also the trip's name, so no small print follows either line.
  expect(document.body.textContent).toBe("LAB-001 · Sample Builders₱250.00 · LAB-001 · Sample Builders");
});
