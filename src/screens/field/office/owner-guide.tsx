import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { AppTour } from "../../../ui/guide/app-tour";
import { useGuide } from "../../../ui/guide/guide";
import { DashedRule } from "../../../ui/kit/dashed-rule";
import { readAsOne } from "../../../ui/kit/read-as-one";
import { Ticket } from "../../../ui/kit/ticket";
import { brand, paperTone, space, type } from "../../../ui/theme/tokens";
import { companyApi } from "../../company/company-api";
import type { TeamListing } from "../../company/team/team-port";
import type { FieldTodayState } from "../dispatch/company-today";
import { firstSteps, type CompanyProgress, type FirstStep, type StepPlace } from "./first-steps";
import { teamPort, type TeamTabProps } from "./team-tab";

export interface OwnerGuideProps extends TeamTabProps {
  userId: string;
  today: FieldTodayState<CompanyProgress>;
  /** Something else must be dealt with first. */
  urgent: boolean;
  /** The page reads its records anew: nobody goes anywhere. */
  busy: boolean;
  /** A place that isn't there yet is not offered. */
  go: Readonly<Record<StepPlace | "billing", (() => void) | undefined>>;
}

/** Shows a new owner around, and then what the company still needs before its first delivery. */
export function OwnerGuide(props: OwnerGuideProps) {
  const { userId, companyId, today, urgent, busy, go, api = companyApi } = props;
  const guide = useGuide(userId, companyId);
  const { flags = {} } = guide;
  const isOpen = flags.welcome === true && flags.checklist !== true;
  const team = useTeamRead(isOpen, props);
  const steps = today?.kind === "ready" ? firstSteps(today, team, flags) : undefined;
  const isReady = steps?.every(({ isDone, isOptional }) => isDone || isOptional) === true;
  const isFinished = isOpen && isReady && api !== undefined;

  const putAway = useEffectEvent(() => guide.set({ checklist: true }));
  useEffect(() => {
    if (isFinished) putAway();
  }, [isFinished]);

  if (!guide.flags || urgent) return null;
  if (!flags.welcome)
    return <AppTour role="owner" onClose={() => guide.set({ welcome: true, tour: true })} />;
  if (!isOpen || !steps || isFinished) return null;

  const next = steps.find(({ isDone, isOptional }) => !isDone && !isOptional);
  const doneCount = steps.filter(({ isDone }) => isDone).length;
  return (
    <Ticket label="Get started" right={`${doneCount} of ${steps.length} done`}>
      {steps.map((step, place) => (
        <View key={step.title}>
          <Step
            step={step}
            number={place + 1}
            isNext={step === next}
            busy={busy}
            go={go[step.place]}
            skip={step.isOptional ? () => guide.set({ office: true }) : undefined}
          />
          <DashedRule />
        </View>
      ))}
      {today?.kind === "ready" && today.kinds.includes("customer") && go.billing && (
        <View style={styles.step}>
          <Text style={[type.small, styles.muted]}>
            Does a customer owe you already? Enter it before you bill them.
          </Text>
          <ReceiptAction onPaper disabled={busy} onPress={go.billing}>
            Enter what they owe
          </ReceiptAction>
        </View>
      )}
      {isReady && (
        <Text style={[styles.step, type.bodyStrong, styles.ink]}>
          All set. Your company is ready for its first deliveries.
        </Text>
      )}
      <ReceiptAction onPaper quiet onPress={() => guide.set({ checklist: true })}>
        Hide checklist
      </ReceiptAction>
    </Ticket>
  );
}

interface StepProps {
  step: FirstStep;
  number: number;
  /** The one to do now. */
  isNext: boolean;
  busy: boolean;
  go: (() => void) | undefined;
  skip: (() => void) | undefined;
}

function Step({ step, number, isNext, busy, go, skip }: StepProps) {
  const { title, detail, action, isDone, isOptional } = step;
  const state = isDone ? "Done" : isOptional ? "Optional, not done" : "Not done";
  return (
    <View style={styles.step}>
      <View {...readAsOne(`Step ${number}: ${title}. ${state}`)} style={styles.title}>
        <Icon
          source={isDone ? "check-circle" : "checkbox-blank-circle-outline"}
          size={22}
          color={isDone ? paperTone.ok : brand.paperMute}
        />
        <Text style={[type.bodyStrong, styles.ink, styles.words]}>{title}</Text>
      </View>
      {!isDone && (
        <>
          <Text style={[type.small, styles.muted]}>{detail}</Text>
          {go && (
            <ReceiptAction onPaper primary={isNext} disabled={busy} onPress={go}>
              {action}
            </ReceiptAction>
          )}
          {skip && (
            <ReceiptAction onPaper quiet accessibilityLabel="Skip adding Office staff" onPress={skip}>
              Skip
            </ReceiptAction>
          )}
        </>
      )}
    </View>
  );
}

/** Reads the team once each time the checklist opens. If that fails, the guide goes on without it. */
function useTeamRead(isOpen: boolean, { runtime, companyId, api }: TeamTabProps): TeamListing | undefined {
  const [team, setTeam] = useState<TeamListing>();
  useEffect(() => {
    if (!isOpen) return undefined;
    let isCurrent = true;
    async function read() {
      const listing = await teamPort(runtime, companyId, api)?.load();
      if (isCurrent) setTeam(listing);
    }
    read().catch(() => {});
    return () => {
      isCurrent = false;
      setTeam(undefined);
    };
  }, [isOpen, runtime, companyId, api]);
  return team;
}

const styles = StyleSheet.create({
  step: { gap: space.sm, paddingVertical: space.md },
  title: { flexDirection: "row", alignItems: "center", gap: space.md },
  words: { flex: 1 },
  ink: { color: brand.paperInk },
  muted: { color: brand.paperMute },
});
