import { useEffect, type ReactNode } from "react";
import { ActivityIndicator } from "react-native-paper";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { AlertText } from "../../frames/alert-text";
import { DetailScreen } from "../../frames/detail-screen";
import { LiveText } from "../../frames/live-text";
import { LocalNotice } from "../../frames/local-notice";
import { useScrollToTop } from "../../frames/scrolling-page";
import { useRoles } from "../../theme/scheme";

export interface MoneyScreenProps extends MoneyStatusProps {
  title: string;
  subtitle?: string | undefined;
  /** In place of what preview builds say above all money. */
  notice?: ReactNode;
  /** What a screen reader calls the work that is under way; without it, none is. */
  busy?: string | undefined;
  /** Above the status: the way back from a short visit. */
  back?: ReactNode;
  children: ReactNode;
  isPreview?: boolean;
}

/** The frame of the screens on which the office works with the company's money. */
export function MoneyScreen(props: MoneyScreenProps) {
  const { title, subtitle, notice, busy, back, children, isPreview = isSessionPreview, ...status } = props;
  const { moneyNotice } = fieldCopy(!isPreview);
  return (
    <DetailScreen title={title} subtitle={subtitle} step={STEPS.find((step) => step === status.phase)}>
      {notice ??
        (moneyNotice !== "" && <LocalNotice title="Local integration preview">{moneyNotice}</LocalNotice>)}
      {back}
      <MoneyStatus {...status} />
      {busy !== undefined && <ActivityIndicator accessibilityLabel={busy} />}
      {children}
    </DetailScreen>
  );
}

/** What comes in place of a form. */
const STEPS: readonly string[] = ["confirmation", "completed"];

interface MoneyStatusProps {
  /** Of the screen's controller. Each change brings the status back into view: buttons stand far below it. */
  phase: string;
  message: string;
  /** Nothing goes on before the user has read it. */
  isAlert: boolean;
  /** All is well. */
  isQuiet?: boolean;
  /** Says that money was saved. */
  isSaved?: boolean;
}

function MoneyStatus({ phase, message, isAlert, isQuiet = false, isSaved = false }: MoneyStatusProps) {
  const { muted, liveText, ok } = useRoles();
  const scrollToTop = useScrollToTop();
  useEffect(scrollToTop, [phase, scrollToTop]);
  const color = { color: isSaved ? ok : isQuiet ? muted : liveText };
  return (
    <>
      <LiveText style={color}>{isAlert ? "" : message}</LiveText>
      <AlertText style={color}>{isAlert ? message : ""}</AlertText>
    </>
  );
}
