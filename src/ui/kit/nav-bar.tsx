import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { pressedBySpace } from "../frames/pressed-by-space";
import { TouchableRipple } from "../frames/touchable-ripple";
import { useRoles } from "../theme/scheme";
import { fonts, space } from "../theme/tokens";

export interface NavTab {
  /** Tells the tab from the others of its bar. */
  label: string;
  icon: string;
}

export interface NavBarProps {
  tabs: readonly NavTab[];
  /** The label of the selected tab; one that no tab has selects none. */
  active: string;
  /** Also called with the selected tab's own label. */
  onChange(label: string): void;
  disabled?: boolean;
}

/** The tabs of a workspace, at the bottom of the screen. */
export function NavBar({ tabs, active, onChange, disabled = false }: NavBarProps) {
  const roles = useRoles();
  return (
    <View role="tablist" style={[styles.bar, { backgroundColor: roles.surface, borderColor: roles.line }]}>
      {tabs.map(({ label, icon }) => {
        const isActive = label === active;
        const choose = () => onChange(label);
        return (
          <TouchableRipple
            key={label}
            role="tab"
            accessibilityLabel={label}
            aria-selected={isActive}
            disabled={disabled}
            onPress={choose}
            {...pressedBySpace(choose, disabled)}
            style={[styles.tab, disabled && !isActive && styles.faded]}
          >
            <View style={styles.content}>
              <View style={[styles.pill, isActive && { backgroundColor: roles.liveSoft }]}>
                <Icon source={icon} size={24} color={isActive ? roles.liveText : roles.muted} />
              </View>
              <Text
                // A quarter of a small phone has no room for more.
                maxFontSizeMultiplier={1.4}
                style={[
                  styles.label,
                  isActive ? styles.activeLabel : undefined,
                  { color: isActive ? roles.ink : roles.muted },
                ]}
              >
                {label}
              </Text>
            </View>
          </TouchableRipple>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: "row", borderTopWidth: 1 },
  tab: { flex: 1, minHeight: 72, justifyContent: "center" },
  faded: { opacity: 0.45 },
  content: { alignItems: "center", gap: space.xs, paddingVertical: space.sm },
  pill: { borderRadius: 16, paddingVertical: space.xs, paddingHorizontal: space.lg },
  label: { fontFamily: fonts.bodyMedium, fontSize: 12, lineHeight: 16, textAlign: "center" },
  activeLabel: { fontFamily: fonts.bodySemi },
});
