import { Children, type ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { useRoles } from "../theme/scheme";
import { fonts, radius, space, type } from "../theme/tokens";

export interface BannerProps {
  icon?: string;
  /** Text is shown in the banner's own letters, anything else as it is. */
  children: ReactNode;
  /** What the reader can do about it. */
  action?: ReactNode;
}

/** A notice above the content, read out politely when it comes or changes. */
export function Banner({ icon, children, action }: BannerProps) {
  const { notice, noticeLine, noticeInk } = useRoles();
  return (
    <View aria-live="polite" style={[styles.banner, { backgroundColor: notice, borderColor: noticeLine }]}>
      {icon !== undefined && <Icon source={icon} size={20} color={noticeInk} />}
      <View style={styles.content}>
        {isText(children) ? <Text style={[styles.text, { color: noticeInk }]}>{children}</Text> : children}
        {action}
      </View>
    </View>
  );
}

/**
 * Whether the children are text. "Saved 3" with a value in it comes in several pieces, and phones draw those only
 * within a text.
 */
function isText(children: ReactNode): boolean {
  const pieces = Children.toArray(children);
  return pieces.length > 0 && pieces.every((piece) => typeof piece === "string" || typeof piece === "number");
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: "row",
    gap: space.md,
    borderWidth: 1,
    borderRadius: radius.control,
    padding: space.md,
  },
  content: { flex: 1, gap: space.sm },
  text: { ...type.small, fontFamily: fonts.bodyMedium },
});
