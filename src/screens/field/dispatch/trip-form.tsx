/*
 * Collects the entries for a new trip and passes a create-trip command to onPreview once they are
 * complete. The form starts empty or from an earlier trip and keeps record ids and raw text in its
 * state. On each render plan() looks those ids up in the current records, and its result both
 * enables the review button and becomes the command. The material lines are memoized, so the
 * callbacks and the list they share must keep their identity between renders.
 */
import { memo, useCallback, useMemo, useState } from "react";
import type { SetupRecord } from "../../../field-protocol/dispatch/setup-records";
import { LONGEST_QUANTITY } from "../../../trips/checks";
import { quantityLabel } from "../../../trips/quantity-label";
import { MOST_LINES } from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";
import { Card } from "../../../ui/frames/card";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Words } from "../../../ui/frames/words";
import { useEntered } from "../../../ui/held-entries";
import { recordOptions } from "../../../ui/kit/choices/options";
import { uiManilaToday } from "../../../ui/kit/work-dates";
import { usableRecords, type DispatchFormProps } from "./dispatch-form";
import { FormChoice } from "./form-choice";
import { WORK_DATE_FORMAT, WorkDateInput } from "./work-date-input";

export interface TripFormProps extends DispatchFormProps {
  records: readonly SetupRecord[];
  /** The trip whose entries the new one begins with. */
  like?: Trip | undefined;
  /** The day that the form proposes. */
  day?: string | undefined;
}

/**
 * One material line as it stands in the form. The id ties state, React key and callbacks together,
 * and goes into the command as the id of the planned line.
 */
interface MaterialEntry {
  id: string;
  materialId: string | null;
  /**
   * Text as typed, which may be empty or unfinished; plan() trims it and checks just that
   * something is left.
   */
  quantity: string;
}

const emptyLine = (id: string): MaterialEntry => ({ id, materialId: null, quantity: "" });
/**
 * A command names a record by id and version, so it states which version of the record the plan
 * was made with.
 */
const reference = ({ id, version }: SetupRecord) => ({ id, version });

interface FirstEntries {
  customerId: string | null;
  siteId: string | null;
  truckId: string | null;
  lines: readonly MaterialEntry[];
}

/**
 * Copied lines get new ids, since they belong to another trip, and their quantities are turned
 * back into text for the input. The work date isn't copied: the form takes it from day or from
 * today.
 */
function firstEntries(like: Trip | undefined, id: () => string): FirstEntries {
  // Starts with one empty line, because the lines are what the user fills in and the last one
  // can't be removed.
  if (!like) return { customerId: null, siteId: null, truckId: null, lines: [emptyLine(id())] };
  const { customer, site, truck, lines } = like;
  return {
    customerId: customer.id,
    siteId: site.id,
    truckId: truck.id,
    lines: lines.map(({ materialId, quantity }) => ({
      id: id(),
      materialId,
      quantity: quantityLabel(quantity),
    })),
  };
}

/** What is entered in the lines, as one text. Empty ones are no entry. */
const loadOf = (lines: readonly MaterialEntry[]) =>
  JSON.stringify(
    lines
      .map(({ materialId, quantity }) => [materialId, quantity])
      .filter(([materialId, quantity]) => materialId !== null || quantity !== ""),
  );

/** A new trip: for whom, where to, with which truck, what and when. */
export function TripForm(props: TripFormProps) {
  const { records, like, day, busy, id, onPreview, onBack, holdEntries } = props;
  // The id is made only once: a second preview is of the same new trip.
  const [tripId] = useState(id);
  // Serves as the starting state and as the base for telling whether something was entered, so it
  // must not be computed again: that would also make new line ids.
  const [first] = useState(() => firstEntries(like, id));
  const [customerId, setCustomerId] = useState(first.customerId);
  const [siteId, setSiteId] = useState(first.siteId);
  const [truckId, setTruckId] = useState(first.truckId);
  const [lines, setLines] = useState(first.lines);
  // Each line that comes or goes puts another one's button below the finger.
  useMovedButtons(lines.length);
  // Kept from the first render, so that the untouched date doesn't turn into an entry when the day
  // changes.
  const [proposed] = useState(() => day ?? uiManilaToday(Date.now()));
  const [workDate, setWorkDate] = useState(proposed);
  // Line ids are left out of the comparison. Adding an empty line is no change, while a copied
  // line that is removed or gets another quantity is one.
  const isLoaded = loadOf(lines) !== loadOf(first.lines);
  const isChosen = customerId !== first.customerId || siteId !== first.siteId || truckId !== first.truckId;
  useEntered({ holdEntries }, isLoaded || isChosen || workDate !== proposed);

  const customers = usableRecords(records, "customer");
  // Narrowed to the chosen customer. plan() searches this same list, so a site of another customer
  // can't get into the command.
  const sites = usableRecords(records, "site").filter(({ parentId }) => parentId === customerId);
  const trucks = usableRecords(records, "truck");
  // Memoized for the sake of the lines: a new array on each render would make memo useless and
  // draw them all again at each keystroke.
  const materials = useMemo(() => usableRecords(records, "material"), [records]);

  // Works from the state that React passes in, not from the lines of this render. That allows the
  // empty dependency list, and with it one lasting function for the memoized lines.
  const changeLine = useCallback((lineId: string, changes: Partial<MaterialEntry>) => {
    setLines((now) => now.map((line) => (line.id === lineId ? { ...line, ...changes } : line)));
  }, []);
  const removeLine = useCallback((lineId: string) => {
    setLines((now) => now.filter((line) => line.id !== lineId));
  }, []);

  /** The plan as entered, with the chosen records as the company has them now; undefined while something is missing. */
  function plan() {
    // Searches the usable records, not the whole list. An id copied from an earlier trip may find
    // nothing here, and then the plan stays incomplete until another record is chosen.
    const chosen = (from: readonly SetupRecord[], chosenId: string | null) =>
      from.find((record) => record.id === chosenId);
    const customer = chosen(customers, customerId);
    const site = chosen(sites, siteId);
    const truck = chosen(trucks, truckId);
    // Leaves out a line that lacks its material or quantity; the length check below then rejects
    // the whole plan, so no line is dropped unnoticed. With two lines, of which one has an empty
    // quantity, planned has length 1, and 1 < 2 gives undefined.
    const planned = lines.flatMap((line) => {
      const material = chosen(materials, line.materialId);
      const quantity = line.quantity.trim();
      return material && quantity !== "" ? [{ id: line.id, material: reference(material), quantity }] : [];
    });
    const date = workDate.trim();
    // A trip may go without a date: empty text passes and is sent as null. Other text must match
    // the format, so a half-typed date holds the review back.
    const isDated = date === "" || WORK_DATE_FORMAT.test(date);
    if (!customer || !site || !truck || planned.length < lines.length || !isDated) return undefined;
    return {
      customer: reference(customer),
      site: reference(site),
      truck: reference(truck),
      lines: planned,
      workDate: date === "" ? null : date,
    };
  }
  // Computed during render, so the button's state and the command it sends come from the same
  // entries.
  const ready = plan();

  return (
    <>
      <Heading>New draft trip</Heading>
      <Words>
        Choose current setup records. This draft becomes available to its Driver after assignment and
        download.
      </Words>
      <FormChoice
        title="Trip customer"
        none="Create an active customer in company setup first."
        options={recordOptions(customers)}
        value={customerId}
        onChange={(chosen) => {
          setCustomerId(chosen);
          // A site belongs to one customer, so the earlier choice would no longer be among the
          // sites offered.
          setSiteId(null);
        }}
        disabled={busy}
      />
      <FormChoice
        title="Trip site"
        none="Choose a customer with an active site."
        options={recordOptions(sites)}
        value={siteId}
        onChange={setSiteId}
        disabled={busy}
      />
      <FormChoice
        title="Trip truck"
        none="Create an active truck in company setup first."
        options={recordOptions(trucks)}
        value={truckId}
        onChange={setTruckId}
        disabled={busy}
      />
      {lines.map((line, place) => (
        <MaterialLine
          key={line.id}
          line={line}
          number={place + 1}
          materials={materials}
          busy={busy}
          onChange={changeLine}
          onRemove={lines.length > 1 ? removeLine : undefined}
        />
      ))}
      <WorkDateInput value={workDate} onChange={setWorkDate} busy={busy} />
      <ReceiptAction
        disabled={busy || lines.length >= MOST_LINES}
        onPress={() => setLines([...lines, emptyLine(id())])}
      >
        Add material line
      </ReceiptAction>
      <ReceiptAction
        primary
        disabled={busy || !ready}
        onPress={() => ready && onPreview({ kind: "create-trip", tripId, ...ready })}
      >
        Review draft trip
      </ReceiptAction>
      <ReceiptAction quiet disabled={busy} onPress={onBack}>
        Discard unsaved form
      </ReceiptAction>
    </>
  );
}

interface MaterialLineProps {
  line: MaterialEntry;
  /**
   * The position on screen, counted from 1. It shifts when an earlier line is removed: the third
   * line becomes number 2. Changes are therefore addressed by the line's id.
   */
  number: number;
  materials: readonly SetupRecord[];
  busy: boolean;
  onChange(lineId: string, changes: Partial<MaterialEntry>): void;
  /** Undefined for the only line: a trip has at least one. */
  onRemove: ((lineId: string) => void) | undefined;
}

/** One load of the trip. Drawn again only when it changes itself: a trip may have fifty. */
const MaterialLine = memo(function MaterialLine(props: MaterialLineProps) {
  const { line, number, materials, busy, onChange, onRemove } = props;
  // Undefined until a material is chosen, or if the chosen one isn't among the usable materials.
  // The visible label then goes without a unit; the accessibility label leaves it out in either
  // case.
  const unit = materials.find(({ id }) => id === line.materialId)?.unit;
  const quantityName = `Line ${number} planned quantity`;
  return (
    <Card>
      <FormChoice
        title={`Material line ${number}`}
        name={`Line ${number} material`}
        none="Create an active material first."
        options={materials.map((material) => ({
          value: material.id,
          label: `${material.label} (${material.unit})`,
        }))}
        value={line.materialId}
        onChange={(materialId) => onChange(line.id, { materialId })}
        disabled={busy}
      />
      <TextField
        label={unit ? `${quantityName} (${unit})` : quantityName}
        accessibilityLabel={quantityName}
        keyboardType="decimal-pad"
        maxLength={LONGEST_QUANTITY}
        editable={!busy}
        value={line.quantity}
        onChangeText={(quantity) => onChange(line.id, { quantity })}
      />
      {onRemove && (
        <ReceiptAction quiet disabled={busy} onPress={() => onRemove(line.id)}>
          {`Remove material line ${number}`}
        </ReceiptAction>
      )}
    </Card>
  );
});
