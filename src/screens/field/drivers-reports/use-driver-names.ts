import { createContext, use, useEffect, useState } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";

/** The names of drivers by their ids. */
type DriverNames = ReadonlyMap<string, string>;

/** The names that the office's workspace has read already, for the screens that it opens. */
export const DriverNamesContext = createContext<DriverNames>(new Map());

/**
 * The names of the company's drivers, read as soon as somebody is missing among those that are known. Who has left is
 * named, too: their reports are still there.
 */
export function useDriverNames(
  runtime: { today: Pick<FieldRuntime["today"], "directory"> },
  lacksSomebody: (names: DriverNames) => boolean,
): DriverNames {
  const around = use(DriverNamesContext);
  const [read, setRead] = useState<DriverNames>();
  const names = read ?? around;
  const isMissing = lacksSomebody(names);
  useEffect(() => {
    if (!isMissing) return undefined;
    let isShown = true;
    runtime.today.directory().then(
      (directory) => isShown && setRead(namesIn(directory)),
      // The reports can be told apart without them.
      () => {},
    );
    return () => void (isShown = false);
  }, [runtime, isMissing]);
  return names;
}

const namesIn = ({ drivers, former = [] }: OfficeDirectory): DriverNames =>
  new Map([
    ...former.map(({ id, label }) => [id, `${label} (has left)`] as const),
    ...drivers.map(({ id, label }) => [id, label] as const),
  ]);
