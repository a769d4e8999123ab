import { HIGHEST_VERSION } from "../../app-api/api-checks";
import { isWhole } from "../../basics/whole-numbers";
import { ensure } from "../field-error";

const RANDOM_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

export function version(value: unknown, minimum = 1): asserts value is number {
  ensure(isWhole(value, minimum) && value <= HIGHEST_VERSION);
}

/** Whatever dispatch creates has a random id; what it only names may have an older one. */
export function newDispatchId(value: unknown): asserts value is string {
  ensure(typeof value === "string" && RANDOM_UUID.test(value));
}

/** A text that says something, without spaces around it. */
export function dispatchText(value: unknown, maximum = 160): asserts value is string {
  ensure(typeof value === "string" && value !== "" && value.length <= maximum && value === value.trim());
}
