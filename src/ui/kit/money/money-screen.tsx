import { useEffect, type ReactNode } from "react";
import { ActivityIndicator } from "react-native-paper";
import type { Refusal } from "../../../money-book/cost-error";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { AlertText } from "../../frames/alert-text";
import { DetailScreen } from "../../frames/detail-screen";
import { LiveText } from "../../frames/live-text";
import { LocalNotice } from "../../frames/local-notice";
import { RefusedContext, useRefusal } from "../../frames/refusal";
import { useScrollToTop } from "../../frames/scrolling-page";
import { useRoles } from "../../theme/scheme";

export interface MoneyScreenProps extends MoneyStatusProps {
  title: string;
  subtitle?: string | undefined;
  /** Replaces the notice that preview builds show on all money screens. */
  notice?: ReactNode;
  /** What a screen reader calls the work that is under way; undefined while there is none. */
  busy?: string | undefined;
  /** The button that leads back to the screen from which this one was opened. It stands above the status. */
  back?: ReactNode;
  /** Why the form is shown again. The message stands above the refused entry, or else in the status. */
  refusal?: Refusal | undefined;
  children: ReactNode;
  isPreview?: boolean;
}

/** The frame of the screens on which the office works with the company's money. */
export function MoneyScreen(props: MoneyScreenProps) {
  const { title, subtitle, notice, busy, back, refusal, children } = props;
  const { isPreview = isSessionPreview, phase, message, isAlert, isQuiet, isSaved } = props;
  const { refused, unsaid } = useRefusal(refusal);
  const { moneyNotice } = fieldCopy(!isPreview);
  return (
    <DetailScreen title={title} subtitle={subtitle} step={STEPS.find((step) => step === phase)}>
      {notice ??
        (moneyNotice !== "" && <LocalNotice title="Local integration preview">{moneyNotice}</LocalNotice>)}
      {back}
      <MoneyStatus
        {...{ phase, isQuiet, isSaved }}
        message={refusal ? unsaid : message}
        isAlert={isAlert || refusal !== undefined}
      />
      {busy !== undefined && <ActivityIndicator accessibilityLabel={busy} />}
      <RefusedContext value={refused}>{children}</RefusedContext>
    </DetailScreen>
  );
}

/** The phases that replace the form with something else. */
const STEPS: readonly string[] = ["confirmation", "completed"];

interface MoneyStatusProps {
  /** The phase of the screen's controller. Each new one scrolls up to the status, as buttons stand far below it. */
  phase: string;
  message: string;
  /** Whether the user has to read the message before going on. */
  isAlert: boolean;
  /** Whether the message only says that all is well: it is shown in pale letters. */
  isQuiet?: boolean | undefined;
  /** Whether the message says that money was saved. */
  isSaved?: boolean | undefined;
}

function MoneyStatus({ phase, message, isAlert, isQuiet = false, isSaved = false }: MoneyStatusProps) {
  const { muted, liveText, ok } = useRoles();
  const scrollToTop = useScrollToTop();
  useEffect(scrollToTop, [phase, scrollToTop]);
  const color = { color: isSaved ? ok : isQuiet ? muted : liveText };
  return (
    <>
      <LiveText style={color}>{isAlert ? "" : message}</LiveText>
      <AlertText>{isAlert ? message : ""}</AlertText>
    </>
  );
}
