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
  /** In place of what preview builds say above all money. */
  notice?: ReactNode;
  /** What a screen reader calls the work that is under way; without it, none is. */
  busy?: string | undefined;
  /** Above the status: the way back from a short visit. */
  back?: ReactNode;
  /** Why the form is back. Its message is the status then, unless the entry that it means says it. */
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

/** What comes in place of a form. */
const STEPS: readonly string[] = ["confirmation", "completed"];

interface MoneyStatusProps {
  /** Of the screen's controller. Each change brings the status back into view: buttons stand far below it. */
  phase: string;
  message: string;
  /** Nothing goes on before the user has read it. */
  isAlert: boolean;
  /** All is well. */
  isQuiet?: boolean | undefined;
  /** Says that money was saved. */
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
