import { useState } from "react";
import { useNewStep } from "../../../ui/frames/held-presses";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { SideBySide } from "../../../ui/frames/side-by-side";
import { Line } from "../../../ui/frames/words";
import type { DispatchView } from "../dispatch/dispatch-view";
import type { NextStep } from "./changed-report-steps";

export interface ChangedReportProps {
  /** The trip's short number. */
  number: string;
  next: NextStep | undefined;
  /** Asked before the user can say that nothing is left to do. */
  question: string;
  /** Leads to the planning of trips, where there is a screen for it. */
  openTrips: ((start: DispatchView) => void) | undefined;
  onSeenTo(): void;
  disabled: boolean;
}

/** What the office can do for a report that can't be approved, since its trip has changed. */
export function ChangedReport(props: ChangedReportProps) {
  const { number, next, question, openTrips, onSeenTo, disabled } = props;
  const [isAsking, setAsking] = useState(false);
  useNewStep(isAsking);
  if (isAsking) {
    return (
      <>
        <Line strong>{question}</Line>
        <SideBySide>
          <ReceiptAction primary disabled={disabled} onPress={onSeenTo}>
            Yes, seen to
          </ReceiptAction>
          <ReceiptAction disabled={disabled} onPress={() => setAsking(false)}>
            Not yet
          </ReceiptAction>
        </SideBySide>
      </>
    );
  }
  const place = next?.place;
  return (
    <>
      {next && <Line>{next.words}</Line>}
      {openTrips && place && (
        <ReceiptAction opens disabled={disabled} onPress={() => openTrips(place)}>
          {`${place.kind === "trip" ? "Open trip" : "Plan again"} · ${number}`}
        </ReceiptAction>
      )}
      <ReceiptAction quiet disabled={disabled} onPress={() => setAsking(true)}>
        {`Mark as seen to · ${number}`}
      </ReceiptAction>
    </>
  );
}
