import { useEffect, useState } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { Line } from "../../../ui/frames/words";
import { useSnapshot } from "../../../ui/use-snapshot";

/** Tells a user who signs out how many reports have not reached the company. They stay on the phone, and wait. */
export function WaitingReports({ runtime }: { runtime: FieldRuntime }) {
  const { account, field, session } = runtime;
  useSnapshot(account);
  const userId = useSnapshot(session)?.userId ?? account.openedUserId();
  const [waiting, setWaiting] = useState(0);
  useEffect(() => {
    let isLeft = false;
    field.countUnsent(userId).then(
      (count) => isLeft || setWaiting(count),
      // If the reports can't be read, the driver's work says so.
      () => {},
    );
    return () => void (isLeft = true);
  }, [field, userId]);
  if (waiting === 0) return null;
  return (
    <Line strong>
      {waiting === 1
        ? "1 report waits on this phone. If you sign out, it goes out after your next sign-in here."
        : `${waiting} reports wait on this phone. If you sign out, they go out after your next sign-in here.`}
    </Line>
  );
}
