import type { ReactNode } from "react";
import { View } from "react-native";
import { counted } from "../../../basics/texts";
import { MOST_PHOTOS_BY_KIND } from "../../../field-protocol/claim";
import { contentOf, type FieldDraft } from "../../../field/draft";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { Card } from "../../../ui/frames/card";
import { LocalNotice, type LocalNoticeProps } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useIntoView } from "../../../ui/frames/scrolling-page";
import { TakesOver } from "../../../ui/frames/taking-focus";
import { Line, Note } from "../../../ui/frames/words";
import { OtherQuantityLines } from "../../../ui/kit/other-quantity-lines";
import { tripNo } from "../../../ui/kit/trip-words";
import { useRoles } from "../../../ui/theme/scheme";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import { moneyChoices, reportedWords, whoseMoney } from "../drivers-reports/report-words";
import { isReferenceUsed } from "./saved-reports";
import { workDay } from "./work-day";

/** The last look at a report: what it says stands together, however large the phone's letters are. */
export function Confirmation({ draft, runtime }: { draft: FieldDraft; runtime: FieldRuntime }) {
  const { kind, download, photos, paymentClaim, reference } = draft;
  const { due } = useRoles();
  const queue = useSnapshotPart(runtime.field, (snapshot) => snapshot.queue);
  const outcomes = useSnapshot(runtime.financialStatus).value;
  const content = contentOf(draft);
  const day = workDay(download, useManilaToday([download]));
  const choices = moneyChoices(draft);
  const missingProof = kind === "delivery" ? missingProofOf(draft) : "";
  return (
    <InView>
      <Card title="Confirm your report">
        <Line strong>{`${day} · Trip ${tripNo(download.tripId)}`}</Line>
        {/* The list may have moved since the driver's last report: this trip may be another customer's. */}
        <Line strong>{download.customerName}</Line>
        {reportedWords(content, download).map((words, place) => (
          <Line key={place}>{words}</Line>
        ))}
        {content.kind === "delivery" && <OtherQuantityLines payload={content.payload} download={download} />}
        {choices !== undefined && <Line>{choices}</Line>}
        {kind === "expense" && <Line strong>{whoseMoney[paymentClaim]}</Line>}
        {kind === "collection" && isReferenceUsed(reference, queue, outcomes) && (
          <Line strong color={due}>
            {`“${reference}” stands on an earlier report. The Office can't approve it for a second payment.`}
          </Line>
        )}
        {MOST_PHOTOS_BY_KIND[kind] > 0 && <Line>{counted(photos.length, "photo")}</Line>}
        {missingProof !== "" && (
          <Line strong>{`Without ${missingProof}, only the Owner can approve it.`}</Line>
        )}
        <Note>
          Check these entries. The report is saved on this phone and sends by itself when there is signal.
          Sending does not approve it or record money.
        </Note>
      </Card>
    </InView>
  );
}

const missingProofOf = ({ photos, receiver }: FieldDraft) =>
  [photos.length === 0 && "a photo", receiver.trim() === "" && "a receiver"].filter(Boolean).join(" and ");

export interface NextStepProps extends LocalNoticeProps {
  action: string;
  disabled: boolean;
  onPress(): void;
}

/** The one step that leads on from here, and why it is needed. */
export function NextStep({ title, children, action, disabled, onPress }: NextStepProps) {
  return (
    <>
      <InView>
        <LocalNotice title={title}>{children}</LocalNotice>
      </InView>
      <ReceiptAction primary disabled={disabled} onPress={onPress}>
        {action}
      </ReceiptAction>
    </>
  );
}

/** Comes into view by itself: the button that led to it stands at the other end of the form. */
function InView({ children }: { children: ReactNode }) {
  return (
    <View onLayout={useIntoView()}>
      <TakesOver>{children}</TakesOver>
    </View>
  );
}
