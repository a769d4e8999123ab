import { use, useMemo, type ReactNode } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { KnownRecordsContext } from "../../../ui/kit/known-records";
import { useDriverNames } from "./use-driver-names";

/** Names the company's drivers, beside all that is named around it: the records of money have only their ids. */
export function NamedDrivers({ runtime, children }: { runtime: FieldRuntime; children: ReactNode }) {
  const around = use(KnownRecordsContext);
  const names = useDriverNames(runtime, ({ size }) => size === 0);
  const records = useMemo(() => {
    const known = new Map(around);
    for (const [id, name] of names) known.set(id, { name });
    return known;
  }, [around, names]);
  return <KnownRecordsContext value={records}>{children}</KnownRecordsContext>;
}
