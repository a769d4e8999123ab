import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from "react";
import {
  StyleSheet,
  useWindowDimensions,
  View,
  type LayoutChangeEvent,
  type StyleProp,
  type TextStyle,
} from "react-native";
import type { CommandKind } from "../../money-book/model/commands";
import { AlertText } from "../../ui/frames/alert-text";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { RefusedContext } from "../../ui/frames/refusal";
import { pageStyles, useScrollTo } from "../../ui/frames/scrolling-page";
import { TakesOver } from "../../ui/frames/taking-focus";
import { Words } from "../../ui/frames/words";
import { ExpenseChoices } from "../../ui/kit/choices/expense-choices";
import { FormCard } from "../../ui/kit/form-card";
import { knownTrips, KnownRecordsContext } from "../../ui/kit/known-records";
import { useRoles } from "../../ui/theme/scheme";
import { space } from "../../ui/theme/tokens";
import { useLeaveGuard } from "../../ui/use-leave-guard";
import { collectionTrips } from "../../workspaces/sample-money/fixtures";
import { OriginalWorkspace } from "./original-workspace";
import type { SampleWorkspace } from "./use-sample-workspace";

export interface SampleWords {
  title: string;
  subtitle: string;
  notice: { title: string; text: string };
  reading?: string;
  saving?: string;
  /** Replaces "expense" in the book's messages about its records. */
  records?: string;
  retained: {
    /** Replaces the message while another screen has a retained request to settle. */
    hidden?: string;
    /** Tells which other screen settles the retained request: one sentence for all, or one for each kind. */
    elsewhere: string | ((kind: CommandKind) => string);
    readback?: string;
    continue: string;
  };
  leave: { title: string; text: string; busyText: string };
}

export interface SampleScreenProps {
  workspace: SampleWorkspace;
  words: SampleWords;
  /** What the retained request would save, where this is the screen that settles it. */
  original: ReactNode;
  /** Stands above the message. */
  head?: ReactNode;
  /** The look of the message. By default its colour tells whether something can be entered. */
  messageStyle?: StyleProp<TextStyle>;
  /** Said while the screen's figures can't be worked out; empty while they can. */
  unreadable?: string;
  /** Why the entries were refused, where their form doesn't say it. */
  refusal?: string;
  children: ReactNode;
}

/** The frame of the screens on which the sample company's money is recorded. */
export function SampleScreen(props: SampleScreenProps) {
  const { workspace, words, original, head, unreadable = "", refusal = "", children } = props;
  const { controller, phase, book, retained, reviewed, isOpen, choice, choose } = workspace;
  const { due, liveText, ok } = useRoles();
  useLeaveGuard({ ...words.leave, unsaved: workspace.hasEntries, busy: workspace.isBusy });
  const { elsewhere } = words.retained;
  const { messageStyle = { color: isOpen ? liveText : due } } = props;
  const screen = (
    <DetailScreen
      title={words.title}
      subtitle={words.subtitle}
      step={[phase === "saving", reviewed?.command.requestId].join()}
    >
      <LocalNotice title={words.notice.title}>{words.notice.text}</LocalNotice>
      {head}
      <Status phase={phase}>
        <LiveText style={workspace.isSaved ? { color: ok } : messageStyle}>
          {messageOf(workspace, words)}
        </LiveText>
        {phase === "loading" && words.reading && <Words>{words.reading}</Words>}
        {phase === "saving" && words.saving && <Words>{words.saving}</Words>}
        <AlertText>{unreadable}</AlertText>
        {(phase === "blocked" || phase === "uncertain" || unreadable !== "") && (
          <ReceiptAction primary onPress={() => void controller.read()}>
            Read local records
          </ReceiptAction>
        )}
      </Status>
      {book && retained && (
        <FormCard title="Retained original request">
          {workspace.original ? (
            <>
              <View style={styles.summary}>{original}</View>
              {words.retained.readback && <Words>{words.retained.readback}</Words>}
              <ReceiptAction primary onPress={() => void controller.continueOriginal()}>
                {words.retained.continue}
              </ReceiptAction>
            </>
          ) : (
            <OriginalWorkspace
              retained={retained}
              told={typeof elsewhere === "string" ? elsewhere : elsewhere(retained.command.kind)}
            />
          )}
        </FormCard>
      )}
      {refusal !== "" && (
        <Answer>
          <AlertText>{refusal}</AlertText>
        </Answer>
      )}
      <RefusedContext value={workspace.refused}>{children}</RefusedContext>
      {choice && <ExpenseChoices choice={choice} close={() => choose(null)} />}
    </DetailScreen>
  );
  return <KnownRecordsContext value={SAMPLE_TRIPS}>{screen}</KnownRecordsContext>;
}

const SAMPLE_TRIPS = new Map(knownTrips(collectionTrips));

/** Scrolls back to the message after each step, as the pressed button can stand far below it. */
function Status({ phase, children }: { phase: SampleWorkspace["phase"]; children: ReactNode }) {
  const scrollTo = useScrollTo();
  const { height } = useWindowDimensions();
  const top = useRef(0);
  const hasOpened = useRef(false);
  const show = useEffectEvent(() => scrollTo(top.current < height / 2 ? 0 : top.current));
  useEffect(() => {
    if (phase === "loading") return;
    if (hasOpened.current) show();
    hasOpened.current = true;
  }, [phase]);
  return (
    <View onLayout={({ nativeEvent }) => (top.current = nativeEvent.layout.y)} style={styles.status}>
      {children}
    </View>
  );
}

export interface AnswerProps {
  /** The press that is answered, or its result. Each press needs a new object. */
  to?: object | null;
  children: ReactNode;
}

/**
 * Scrolls to the beginning of an answer, once for each press, as the pressed button can stand far from it. Put it
 * directly into the column of the screen.
 */
export function Answer({ to, children }: AnswerProps) {
  const scrollTo = useScrollTo();
  const [refusal] = useState({});
  const answer = to ?? refusal;

  function show({ nativeEvent }: LayoutChangeEvent) {
    if (!seen.has(answer)) scrollTo(nativeEvent.layout.y);
    seen.add(answer);
  }
  return (
    <View onLayout={show}>
      <TakesOver>{children}</TakesOver>
    </View>
  );
}

/**
 * The answers that were scrolled to already. A reviewed event is drawn again after each reading, when the message at
 * the top matters more.
 */
const seen = new WeakSet<object>();

function messageOf({ message, retained, original }: SampleWorkspace, words: SampleWords): string {
  const {
    records,
    retained: { hidden },
  } = words;
  if (message !== "" && hidden !== undefined && retained && !original) return hidden;
  return records === undefined ? message : message.replace(/^Local expense/, `Local ${records}`);
}

export interface ConfirmationProps {
  workspace: SampleWorkspace;
  words: { title: string; confirm: string; back: string };
  /** Whether the records behind the review have changed. By default, any save since the review counts. */
  isStale?: boolean;
  /** What would be saved. */
  children: ReactNode;
}

/**
 * Shows the reviewed event in place of its form, and asks the user to confirm it. Put it directly into the column of
 * the screen.
 */
export function Confirmation({ workspace, words, isStale = workspace.isStale, children }: ConfirmationProps) {
  const { controller, reviewed, isOpen, back } = workspace;
  return (
    <Answer to={reviewed}>
      <FormCard title={words.title}>
        <View style={styles.summary}>{children}</View>
        <ReceiptAction
          primary
          disabled={!isOpen || isStale}
          onPress={() => reviewed && void controller.submit(reviewed)}
        >
          {words.confirm}
        </ReceiptAction>
        <ReceiptAction quiet disabled={!isOpen} onPress={back}>
          {words.back}
        </ReceiptAction>
      </FormCard>
    </Answer>
  );
}

/** Offered while there is something to clear. */
export function ClearAction({ workspace, children }: { workspace: SampleWorkspace; children: string }) {
  const { hasEntries, isOpen, clear } = workspace;
  return hasEntries ? (
    <ReceiptAction quiet disabled={!isOpen} onPress={clear}>
      {children}
    </ReceiptAction>
  ) : null;
}

const styles = StyleSheet.create({
  status: { gap: pageStyles.column.gap },
  summary: { gap: space.sm },
});
