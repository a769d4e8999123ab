import { useSnapshot } from "../../../ui/use-snapshot";
import { DriverFieldWorkspace } from "../driver/driver-field-workspace";
import { FieldFinancialRecords } from "../money/field-financial-records";
import { OfficeFieldWorkspace } from "../office/office-field-workspace";
import type { AccountScreenProps } from "./account-screens";

export interface OpenedWorkspaceProps extends AccountScreenProps {
  of: "driver" | "office";
}

/** The workspace of the driver or office member whom the entry has let in. */
export function OpenedWorkspace({ of, runtime, entry }: OpenedWorkspaceProps) {
  if (of === "office") return <OpenedOffice runtime={runtime} entry={entry} />;
  return <DriverFieldWorkspace runtime={runtime} onAccount={entry.leave} history={FieldFinancialRecords} />;
}

function OpenedOffice({ runtime, entry }: AccountScreenProps) {
  const lease = useSnapshot(runtime.session);
  const { target } = useSnapshot(entry);
  return (
    <OfficeFieldWorkspace
      key={lease?.leaseId}
      runtime={runtime}
      initial={target}
      onStepUp={entry.stepUp}
      onAccount={entry.leave}
    />
  );
}
