/*
 * Runs the trip rules on ready-made actors and trips and checks the trips they return or the
 * messages they throw. The tables take one call per row, while the longer tests pass the trip from
 * one call on to the next. Each change adds one to the version, so the number in a call tells
 * where the trip stands: 2 once assigned, 3 once reported, 4 once confirmed or excepted.
 */
import { expect, test } from "vitest";
import { actor, driver, office, owner } from "../../test-support/records/money";
import {
  assignedTrip,
  draftInput,
  linked,
  reportedTrip,
  reportInput,
  site,
} from "../../test-support/records/trips";
import { quantity, text } from "./checks";
import {
  approveMissingProof,
  assign,
  cancel,
  confirm,
  createRemainder,
  draft,
  remaining,
  reportDelivery,
} from "./rules";

/**
 * Both actors have the same `aal`, but only the owner is refused for it: the office user drafts a
 * trip below.
 */
const ownerWithoutCode = actor("owner", { aal: "aal1" });
const officeWithoutCode = actor("office", { aal: "aal1" });
/**
 * Has the office role but belongs to another company, so the role cannot be what stops this actor.
 */
const stranger = actor("office", { companyId: "south" });

// The third column is either the quantity in thousandths or the message of the error. In the last
// row the text is as wrong as the unit, and the unit is what gets reported.
test.each([
  ["12.5", "m3", 12_500],
  ["0.001", "m3", 1],
  ["3", "piece", 3000],
  ["999999.999", "load", 999_999_999],
  ["2.5", "piece", "Invalid quantity for unit"],
  ["0", "load", "Invalid quantity for unit"],
  ["1.2345", "load", "Use a plain quantity with up to three decimals"],
  ["007", "load", "Use a plain quantity with up to three decimals"],
  ["1000000", "load", "Use a plain quantity with up to three decimals"],
  ["1.", "load", "Use a plain quantity with up to three decimals"],
  [1, "load", "Use a plain quantity with up to three decimals"],
  ["x", "kg", "Invalid unit"],
])("reads %j in %s as %j", (value, unit, result) => {
  if (typeof result === "number") expect(quantity(value, unit)).toBe(result);
  else expect(() => quantity(value, unit)).toThrow(result);
});

test("a text is measured before it is trimmed", () => {
  // The blank and 159 letters make 160 characters, which just fit, and trimming leaves 159. One
  // letter more makes 161, which is refused although the trimmed text would fit.
  expect(text(` ${"x".repeat(159)}`)).toHaveLength(159);
  expect(() => text(` ${"x".repeat(160)}`)).toThrow("Invalid text");
  expect(() => text("  ")).toThrow("Invalid text");
});

test("a trip goes from draft to confirmed, one version at a time", () => {
  const planned = draft(officeWithoutCode, draftInput());
  expect(planned).toMatchObject({
    version: 1,
    state: "draft",
    driverId: null,
    lines: [{ quantity: 10_000 }, {}],
  });
  // Assigning to nobody is a change like any other: the state becomes assigned and the version
  // goes up, with the driver still null.
  const nobody = assign(planned, office, 1, null);
  expect(nobody).toMatchObject({ version: 2, state: "assigned", driverId: null });
  // Comes from the test records and does not continue `nobody`, because a driver can only report a
  // trip that is assigned to that driver.
  const reported = reportedTrip();
  expect(reported).toMatchObject({
    version: 3,
    state: "reported",
    report: { source: "driver", photoIds: ["photo-1"] },
  });
  expect(confirm(reported, office, 3)).toMatchObject({ version: 4, state: "confirmed" });
  // The freezing has to reach the nested report, not just the trip around it.
  expect(Object.isFrozen(reported.report?.actual)).toBe(true);
});

/**
 * Stands at version 2, which is why the rows below pass 2 when the version is not what they test.
 */
const trip = assignedTrip();
/**
 * Names another trip in `tripId`. Nine of these still fail for their number, because the photos
 * are counted before they are looked at one by one.
 */
const wrongPhoto = { id: "p", companyId: "north", tripId: "other", reportId: "report-1", verified: true };
// Some rows break two rules at once to fix the order of the checks. The stranger passes version 99
// and is still refused for the company, and version 1 is refused before anyone notices that the
// trip has no report. Each operation is wrapped in a function, so that it throws inside `expect`
// and not while the table is built.
test.each<[string, () => unknown, string]>([
  ["an owner without authenticator", () => draft(ownerWithoutCode, draftInput()), "Company access denied"],
  ["a driver who plans", () => draft(driver, draftInput()), "Office access required"],
  ["a stranger, before the version", () => cancel(trip, stranger, 99, "x"), "Company access denied"],
  ["an old version, before the state", () => confirm(trip, office, 1), "Trip version conflict"],
  [
    "an inactive customer",
    () => draft(office, draftInput({ customer: linked("customer-1", { active: false }) })),
    "Linked record unavailable",
  ],
  [
    "another customer's site",
    () => draft(office, draftInput({ site: site({ customerId: "customer-2" }) })),
    "Site belongs to another customer",
  ],
  ["a trip without lines", () => draft(office, draftInput({ lines: [] })), "Use one to fifty material lines"],
  [
    "a line twice",
    () => draft(office, draftInput({ lines: [draftInput().lines[0]!, draftInput().lines[0]!] })),
    "Duplicate material line",
  ],
  [
    "an office user as driver",
    () => assign(trip, office, 2, { ...office, role: "office" }),
    "Driver unavailable",
  ],
  [
    "a report by another driver",
    () => reportDelivery(trip, actor("driver", { userId: "driver-2" }), 2, reportInput(trip)),
    "Only assigned driver may report",
  ],
  [
    "an office report without a reason",
    () => reportDelivery(trip, office, 2, reportInput(trip)),
    "Invalid text",
  ],
  [
    "a missing line",
    () => reportDelivery(trip, driver, 2, reportInput(trip, { actual: [] })),
    "Report every material line",
  ],
  [
    "a line reported twice",
    () =>
      reportDelivery(
        trip,
        driver,
        2,
        reportInput(trip, {
          actual: [
            { lineId: "line-1", quantity: "1" },
            { lineId: "line-1", quantity: "1" },
          ],
        }),
      ),
    "Unknown or duplicate actual line",
  ],
  [
    "another trip's photo",
    () => reportDelivery(trip, driver, 2, reportInput(trip, { photos: [wrongPhoto] })),
    "Invalid report photo",
  ],
  [
    "a report that is neither",
    () => reportDelivery(trip, driver, 2, reportInput(trip, { outcome: "late" })),
    "Invalid report outcome",
  ],
  [
    "a receiver of 161 characters",
    () => reportDelivery(trip, driver, 2, reportInput(trip, { receiver: "x".repeat(161) })),
    "Invalid receiver",
  ],
  [
    "nine photos",
    () =>
      reportDelivery(
        trip,
        driver,
        2,
        reportInput(trip, { photos: Array.from({ length: 9 }, () => wrongPhoto) }),
      ),
    "Too many proof photos",
  ],
  [
    "a second report",
    () => reportDelivery(reportedTrip(), driver, 3, reportInput(trip)),
    "Trip already reported or unavailable",
  ],
  [
    "a failure without a reason",
    () => reportDelivery(trip, driver, 2, reportInput(trip, { outcome: "failed" })),
    "Invalid text",
  ],
  ["confirming what nobody reported", () => confirm(trip, office, 2), "No report to confirm"],
  ["cancelling history", () => cancel(reportedTrip(), office, 3, "x"), "Cannot cancel reported history"],
  ["assigning after the report", () => assign(reportedTrip(), office, 3, null), "Cannot assign after report"],
])("refuses %s", (_name, operation, message) => expect(operation).toThrow(message));

test("an id that is none is refused wherever it stands", () => {
  const bad = "a b";
  const [line] = draftInput().lines;
  // Some of these would fail for another reason as well, such as the remainder of a trip that is
  // not confirmed. The expected message shows that the id is checked before that.
  const operations = [
    () => draft({ ...office, userId: bad }, draftInput()),
    () => draft({ ...office, companyId: bad }, draftInput()),
    () => draft(office, draftInput({ id: bad })),
    () => draft(office, draftInput({ truck: linked(bad) })),
    () => draft(office, draftInput({ lines: [{ ...line!, id: bad }] })),
    () => assign(trip, office, 2, { userId: bad, companyId: "north", active: true, role: "driver" }),
    () => reportDelivery(trip, driver, 2, reportInput(trip, { id: bad })),
    () => reportDelivery(trip, driver, 2, reportInput(trip, { photos: [{ ...wrongPhoto, id: bad }] })),
    () => createRemainder(trip, office, 2, bad),
  ];
  // The source text of the operation serves as the failure message, since a loop would not tell
  // which one failed.
  for (const operation of operations) expect(operation, String(operation)).toThrow("Invalid ID");
});

test("a report without proof needs the owner's exception, once", () => {
  // A receiver of one blank is accepted in the report but trimmed to an empty text, so it does not
  // count as proof.
  const reported = reportedTrip({ receiver: " " });
  expect(() => confirm(reported, office, 3)).toThrow("Missing proof requires owner exception");
  expect(() => approveMissingProof(reported, office, 3, "report-1", "Known site")).toThrow(
    "Owner approval for this report required",
  );
  // Recording the exception is a change of its own and takes the trip from version 3 to 4, so the
  // calls after it pass 4. The reason is stored trimmed.
  const excepted = approveMissingProof(reported, owner, 3, "report-1", " Known site ");
  expect(excepted.exception).toEqual({ reportId: "report-1", ownerId: "owner-1", reason: "Known site" });
  expect(() => approveMissingProof(excepted, owner, 4, "report-1", "again")).toThrow(
    "Exception already recorded",
  );
  expect(confirm(excepted, office, 4).state).toBe("confirmed");
});

test("what was not delivered becomes a trip of its own, once", () => {
  // The plan is 10 on the first line and 5 on the second. So the first is 2 over and the second 2
  // short, and the surplus of one does not make up for the other.
  const actual = [
    { lineId: "line-1", quantity: "12" },
    { lineId: "line-2", quantity: "3" },
  ];
  const done = confirm(reportedTrip({ actual }), office, 3);
  expect(remaining(done)).toEqual([
    { lineId: "line-1", quantity: 0, overDelivered: 2000 },
    { lineId: "line-2", quantity: 2000, overDelivered: 0 },
  ]);
  const { parent, child } = createRemainder(done, office, 4, "trip-2");
  expect(parent).toMatchObject({ version: 5, state: "confirmed", remainderId: "trip-2" });
  expect(child).toMatchObject({ id: "trip-2", version: 1, state: "draft", parentId: "trip-1", report: null });
  // Only the short line moves to the new trip, with the missing 2000 as its plan. It keeps its
  // line id.
  expect(child.lines).toEqual([{ ...done.lines[1], quantity: 2000 }]);
  expect(() => createRemainder(parent, office, 5, "trip-3")).toThrow(
    "Remainder already linked or invalid ID",
  );
  expect(() => createRemainder(confirm(reportedTrip(), office, 3), office, 4, "trip-2")).toThrow(
    "No undelivered remainder",
  );
  // A failed delivery is confirmed into the state `failed`, not `confirmed`, so it has no
  // remainder even though nothing arrived.
  const failed = confirm(reportedTrip({ outcome: "failed", reason: "Gate closed" }), office, 3);
  expect(() => remaining(failed)).toThrow("Only confirmed delivery has a remainder");
});
