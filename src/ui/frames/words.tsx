/*
 * Draws the words on cards and sheets: a heading, an explanation, a fact and small print. Each
 * component passes its string through `typeset` and puts the caller's style after its own, so that
 * the caller's wins where both set the same thing.
 */
import { Text, type StyleProp, type TextStyle } from "react-native";
import { useRoles, useScheme } from "../theme/scheme";
import { type } from "../theme/tokens";
import { officeStyles } from "./office-styles";
import { UNRINGED, useLeading } from "./taking-focus";
import { typeset } from "./typeset";

interface TextProps {
  /**
   * One string, not any node: a text with a value in it has to come as a template string, since
   * `Page {n}` between the tags would make several children.
   */
  children: string;
  style?: StyleProp<TextStyle>;
}

export interface HeadingProps extends TextProps {
  /** Read out when it changes. */
  announced?: boolean;
  /** For the heading of a part of a card. */
  small?: boolean;
}

export function Heading({ children, style, announced = false, small = false }: HeadingProps) {
  const { ink } = useRoles();
  const leading = useLeading();
  // `leading` may be unset: spreading it then adds no props, and the style list skips the empty
  // entry. The role and level come after the spread, so it can't replace them.
  return (
    <Text
      {...leading}
      role="heading"
      aria-level={2}
      aria-live={announced ? "polite" : "off"}
      style={[small ? [type.bodyStrong, { color: ink }] : officeStyles.section, style, leading && UNRINGED]}
    >
      {typeset(children)}
    </Text>
  );
}

export interface WordsProps extends TextProps {
  selectable?: boolean;
}

/** A text that explains something. */
export function Words({ children, style, selectable }: WordsProps) {
  useScheme();
  return (
    <Text selectable={selectable} style={[officeStyles.body, style]}>
      {typeset(children)}
    </Text>
  );
}

export interface LineProps extends WordsProps {
  strong?: boolean;
  /** Replaces the colour of ink. */
  color?: string | undefined;
}

/** A fact, such as a name or a state. */
export function Line({ children, style, selectable, strong = false, color }: LineProps) {
  // With neither `color` nor a colour in `style` the text has the colour of ink. A colour in
  // `style` beats both, as it comes last.
  const { ink } = useRoles();
  return (
    <Text
      selectable={selectable}
      style={[strong ? type.bodyStrong : type.body, { color: color ?? ink }, style]}
    >
      {typeset(children)}
    </Text>
  );
}

/** Small print. */
export function Note({ children, style, selectable }: WordsProps) {
  const { muted } = useRoles();
  return (
    <Text selectable={selectable} style={[type.small, { color: muted }, style]}>
      {typeset(children)}
    </Text>
  );
}
