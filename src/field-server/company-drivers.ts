import { frozenCopy } from "../basics/records";
import { ensure } from "../field-protocol/field-error";
import { requireFinancial } from "../money-book/financial-error";
import { MOST_DRIVERS, type DriverFacts } from "../money-book/model/snapshots";
import type { FieldServiceDeps } from "./ports";

const LONGEST_LABEL = 160;

/** Whether the directory's answer is an active driver of this company, with this id. */
export function isDriverOf(found: DriverFacts | null, companyId: string, id: string): found is DriverFacts {
  return (
    found?.id === id && found.companyId === companyId && found.active === true && found.role === "driver"
  );
}

/** Checks the list of the company's drivers: with one entry that cannot be right, none of it is used. */
export function requireDrivers(drivers: readonly DriverFacts[], companyId: string): readonly DriverFacts[] {
  const ids = new Set(drivers.map(({ id }) => id));
  ensure(drivers.length <= MOST_DRIVERS && ids.size === drivers.length, "unavailable");
  for (const found of drivers) {
    const { id, label } = found;
    ensure(isText(id) && isDriverOf(found, companyId, id), "unavailable");
    ensure(isText(label) && label.length <= LONGEST_LABEL, "unavailable");
  }
  return frozenCopy(drivers);
}

/**
 * Looks up the drivers that one operation relies on; `check` looks again whether they still drive. For a driver who
 * has left, the answer is "conflict": phones would take "forbidden" for the end of their own access.
 */
export function createDriverLookup(find: FieldServiceDeps["driver"], companyId: string) {
  const ids = new Set<string>();

  function driver(id: string): DriverFacts {
    const found = find(companyId, id);
    requireFinancial(isDriverOf(found, companyId, id), "conflict");
    ids.add(id);
    return found;
  }

  return {
    driver,
    check() {
      for (const id of ids) driver(id);
    },
  };
}

function isText(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "";
}
