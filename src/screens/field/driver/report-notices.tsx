import type { ReactNode } from "react";
import { View } from "react-native";
import { counted } from "../../../basics/texts";
import { MOST_PHOTOS_BY_KIND } from "../../../field-protocol/claim";
import { contentOf, type FieldDraft } from "../../../field/draft";
import { Card } from "../../../ui/frames/card";
import { LocalNotice, type LocalNoticeProps } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useIntoView } from "../../../ui/frames/scrolling-page";
import { TakesOver } from "../../../ui/frames/taking-focus";
import { Line, Note } from "../../../ui/frames/words";
import { tripNo } from "../../../ui/kit/trip-words";
import { useManilaToday } from "../../../ui/use-manila-today";
import { moneyChoices, reportedWords } from "./report-words";
import { workDay } from "./work-day";

/** The last look at a report: what it says stands together, however large the phone's letters are. */
export function Confirmation({ draft }: { draft: FieldDraft }) {
  const { kind, download, photos } = draft;
  const day = workDay(download, useManilaToday([download]));
  const choices = moneyChoices(draft);
  return (
    <InView>
      <Card title="Confirm your report">
        <Line strong>{`${day} · Trip ${tripNo(download.tripId)}`}</Line>
        {reportedWords(contentOf(draft), download).map((words, place) => (
          <Line key={place}>{words}</Line>
        ))}
        {choices !== undefined && <Line>{choices}</Line>}
        {MOST_PHOTOS_BY_KIND[kind] > 0 && <Line>{counted(photos.length, "photo")}</Line>}
        <Note>
          Check these entries. The report is saved on this phone and sends by itself when there is signal.
          Sending does not approve it or record money.
        </Note>
      </Card>
    </InView>
  );
}

export interface NextStepProps extends LocalNoticeProps {
  action: string;
  disabled: boolean;
  onPress(): void;
}

/** The one thing that leads on. */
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
