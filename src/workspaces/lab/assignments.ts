import { deepFreeze } from "../../basics/records";

/** A delivery to practise on, which nobody has ordered. */
export interface SampleAssignment {
  readonly id: string;
  readonly customer: string;
  readonly site: string;
  readonly material: string;
  /** The planned load in cubic metres, as it is shown. */
  readonly quantity: string;
  readonly truck: string;
}

export const assignments: readonly SampleAssignment[] = deepFreeze([
  {
    id: "LAB-001",
    customer: "Sample Builders",
    site: "Demo site · North gate",
    material: "Washed sand",
    quantity: "6",
    truck: "DEMO 01",
  },
  {
    id: "LAB-002",
    customer: "Example Construction",
    site: "Demo site · Warehouse",
    material: "Gravel",
    quantity: "4",
    truck: "DEMO 02",
  },
  {
    id: "LAB-003",
    customer: "Practice Hardware",
    site: "Demo site · Yard",
    material: "Washed sand",
    quantity: "8",
    truck: "DEMO 03",
  },
]);

/** Undefined for an id that no sample assignment has. */
export const assignmentOf = (id: unknown): SampleAssignment | undefined =>
  assignments.find((assignment) => assignment.id === id);
