import { useEffect, useState } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";

const NOBODY: ReadonlyMap<string, string> = new Map();

/**
 * The names of the company's drivers by their ids, read once they are first wanted. Who has left is named, too: their
 * reports are still there.
 */
export function useDriverNames(runtime: FieldRuntime, isWanted: boolean): ReadonlyMap<string, string> {
  const [names, setNames] = useState(NOBODY);
  const isMissing = isWanted && names === NOBODY;
  useEffect(() => {
    if (!isMissing) return undefined;
    let isShown = true;
    runtime.today.directory().then(
      (directory) => isShown && setNames(namesIn(directory)),
      // The reports can be told apart without them.
      () => {},
    );
    return () => void (isShown = false);
  }, [runtime, isMissing]);
  return names;
}

const namesIn = ({ drivers, former = [] }: OfficeDirectory): ReadonlyMap<string, string> =>
  new Map([
    ...former.map(({ id, label }) => [id, `${label} (has left)`] as const),
    ...drivers.map(({ id, label }) => [id, label] as const),
  ]);
