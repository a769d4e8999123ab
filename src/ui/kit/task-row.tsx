import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { TouchableRipple } from "../frames/touchable-ripple";
import { Line, Note } from "../frames/words";
import { useRoles } from "../theme/scheme";
import { radius, space, type } from "../theme/tokens";
import { taskIcons, type Tone } from "./tone";

export interface TaskRowProps {
  tone: Tone;
  title: string;
  detail?: string | undefined;
  /** What a press does, in a word. */
  action?: string;
  /** Without it the row can't be pressed, and only informs. */
  onPress?: (() => void) | undefined;
  disabled?: boolean;
}

/** Something that waits for the reader. The whole row is its button. */
export function TaskRow(props: TaskRowProps) {
  const { tone, title, detail, action = "Open", onPress, disabled = false } = props;
  const roles = useRoles();
  const card = [styles.card, { backgroundColor: roles.surface, borderColor: roles.line }];
  const content = (
    <View style={styles.row}>
      <Icon source={taskIcons[tone]} size={22} color={roles[tone]} />
      <View style={styles.content}>
        <View style={styles.words}>
          <Line strong>{title}</Line>
          {detail !== undefined && <Note>{detail}</Note>}
        </View>
        {onPress && (
          <Text style={[type.label, styles.action, { color: disabled ? roles.muted : roles.liveText }]}>
            {action}
          </Text>
        )}
      </View>
    </View>
  );
  if (!onPress) return <View style={card}>{content}</View>;
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={`${title}. ${action}`}
      disabled={disabled}
      onPress={onPress}
      style={card}
    >
      {content}
    </TouchableRipple>
  );
}

const styles = StyleSheet.create({
  card: { minHeight: 64, justifyContent: "center", borderWidth: 1, borderRadius: radius.card },
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: space.md,
    paddingVertical: space.md,
    paddingHorizontal: space.lg,
  },
  // Large letters leave the title too little room beside the action, which then goes below it.
  content: {
    flex: 1,
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    columnGap: space.md,
    rowGap: space.xs,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: "70%", gap: 2 },
  action: { marginLeft: "auto", letterSpacing: 0.6 },
});
