/*
 * Builds the home screen from the company's own queue and, below it, the state of the lab on this
 * phone. One overview is read at the top and shared: it decides whether a new trip may be added,
 * which message is shown and whether the lab's work is drawn at all. Below that, the trips are
 * counted by status, the counts become cards that lead to the matching screens, and the next few
 * trips are listed.
 */
import { router } from "expo-router";
import { StyleSheet, Text, View } from "react-native";
import { Icon, TouchableRipple } from "react-native-paper";
import { Card } from "../../../ui/frames/card";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words, Note } from "../../../ui/frames/words";
import { manilaDayInWords } from "../../../ui/kit/manila-time";
import { useScheme } from "../../../ui/theme/scheme";
import { radius, space, type } from "../../../ui/theme/tokens";
import { useManilaToday } from "../../../ui/use-manila-today";
import type { LabTrips } from "../../../workspaces/lab/lab-trips";
import { FieldTodayQueue } from "./field-today-queue";
import { isLoaded, useOverview, type LabOverview } from "./lab-overview";
import { NewLabTrip } from "./new-lab-trip";
import { OfficeShell, openTab } from "./office-shell";
import { OverviewState } from "./overview-state";
import { TripCard } from "./trip-card";

/** How many of the next trips are shown. The others are a tab away. */
const MOST_TRIPS = 3;

/** The home screen of preview builds: the sample company's day, and what people practise with below it. */
export function Today({ openTrips }: { openTrips?: () => LabTrips }) {
  // The day comes from a hook for the date in Manila, not from the phone's own time zone.
  const day = manilaDayInWords(useManilaToday());
  // Read once here and passed down, so the button, the message and the list below can't disagree
  // about the lab.
  const overview = useOverview(openTrips);
  return (
    <OfficeShell active="Today" text={day}>
      <FieldTodayQueue />
      <NewLabTrip overview={overview} />
      <Note>Lab sample queue · Local only · Separate from company field work</Note>
      <OverviewState state={overview} />
      {isLoaded(overview) && <LabWork {...overview} />}
    </OfficeShell>
  );
}

/**
 * Drawn only after the overview has loaded, so zero rows here mean that there are no trips, not
 * that they are still being read. A retained request doesn't prevent it: the warning and this part
 * can be on the screen together.
 */
function LabWork({ rows, retainedRequest }: LabOverview) {
  useScheme();
  const countOf = (wanted: string) => rows.filter(({ status }) => status === wanted).length;
  // A trip with the status "local" is one whose report is saved on this phone, so counting these
  // trips counts the reports.
  const [reports, drafts] = [countOf("local"), countOf("draft")];
  // A retained request adds one, however many trips there are. One report and two drafts give 3,
  // and a retained request on top gives 4; only at 0 does the card that says nothing needs
  // attention appear.
  const attention = reports + drafts + (retainedRequest ? 1 : 0);
  // Keeps the order of the rows and cuts only after filtering, so trips with a saved report don't
  // use up a place. With one such trip followed by four assigned ones, the first three assigned
  // trips are shown. Drafts appear here as well as in the count above.
  const next = rows.filter(({ status }) => status === "assigned" || status === "draft").slice(0, MOST_TRIPS);
  return (
    <>
      <View style={officeStyles.between}>
        <Heading>Lab items needing attention</Heading>
        <Text
          style={[
            type.label,
            styles.count,
            { backgroundColor: officeColors.amberSoft, color: officeColors.amberInk },
          ]}
        >
          {attention}
        </Text>
      </View>
      {reports > 0 && (
        <PressableCard
          isAmber
          icon="file-document-outline"
          label="View locally saved reports"
          title={`${reports} saved delivery reports`}
          text="On this phone only. Not sent for office review."
          action="View saved reports →"
          onPress={() => router.push("/reports")}
        />
      )}
      {drafts > 0 && (
        <PressableCard
          label="View draft trips"
          title={`${drafts} draft trips`}
          text="Check truck and driver before dispatch."
          onPress={() => router.push("/trips?filter=draft")}
        />
      )}
      {attention === 0 && (
        <Card
          title="No local items need attention"
          text="Your sample assignments are below. Cloud activity is unavailable in this preview."
        />
      )}
      <View style={officeStyles.between}>
        <Heading>Assigned & draft trips</Heading>
        <ReceiptAction quiet onPress={() => openTab("Trips")}>
          View all
        </ReceiptAction>
      </View>
      {next.map((trip) => (
        <TripCard key={`${trip.source}/${trip.id}`} trip={trip} />
      ))}
      {next.length === 0 && <Words>No assigned or draft sample trips.</Words>}
      <View style={styles.unsent}>
        <Icon source="cloud-off-outline" size={20} color={officeColors.muted} />
        <Note style={styles.note}>Local samples only · Upload unavailable</Note>
      </View>
    </>
  );
}

/**
 * The label is what a screen reader is given for the whole card, while the title, text and action
 * are drawn inside it. Without an icon or action that part is left out, as on the card for drafts.
 */
interface PressableCardProps {
  label: string;
  title: string;
  text: string;
  action?: string;
  icon?: string;
  isAmber?: boolean;
  onPress(): void;
}

function PressableCard(props: PressableCardProps) {
  useScheme();
  const { label, title, text, action, icon, isAmber = false, onPress } = props;
  // Read at each render, because the stylesheet below is built once when the module loads and
  // would keep the colours of that moment. The background comes last in the style list, so it wins
  // over one set by the shared card style.
  const { amberSoft, amberInk, surface } = officeColors;
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={[officeStyles.card, { backgroundColor: isAmber ? amberSoft : surface }]}
    >
      <View style={styles.row}>
        {icon !== undefined && <Icon source={icon} size={24} color={amberInk} />}
        <View style={styles.words}>
          <Line strong>{title}</Line>
          <Words>{text}</Words>
          {action !== undefined && (
            <Line strong color={amberInk}>
              {action}
            </Line>
          )}
        </View>
      </View>
    </TouchableRipple>
  );
}

/**
 * The text column takes the width that the icon leaves, and the note at the bottom may shrink, so
 * long words wrap instead of running out of the row.
 */
const styles = StyleSheet.create({
  count: { overflow: "hidden", borderRadius: radius.ticket, padding: space.sm },
  row: { flexDirection: "row", gap: space.md },
  words: { flex: 1, gap: space.xs },
  unsent: { flexDirection: "row", alignItems: "center", gap: space.sm },
  note: { flexShrink: 1 },
});
