import { useEffect, useState } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";

const NOBODY: ReadonlyMap<string, string> = new Map();

/** The names of the company's drivers by their ids, read once they are first wanted. */
export function useDriverNames(runtime: FieldRuntime, isWanted: boolean): ReadonlyMap<string, string> {
  const [names, setNames] = useState(NOBODY);
  const isMissing = isWanted && names === NOBODY;
  useEffect(() => {
    if (!isMissing) return undefined;
    let isShown = true;
    runtime.today.directory().then(
      ({ drivers }) => isShown && setNames(new Map(drivers.map(({ id, label }) => [id, label]))),
      // The reports can be told apart without them.
      () => {},
    );
    return () => void (isShown = false);
  }, [runtime, isMissing]);
  return names;
}
