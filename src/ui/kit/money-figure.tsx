import { Text, type StyleProp, type TextStyle } from "react-native";
import { useRoles } from "../theme/scheme";
import { type } from "../theme/tokens";

export interface MoneyFigureProps {
  /** The amount as `formatPesos` writes it. */
  children: string;
  size?: number | undefined;
  color?: string | undefined;
  style?: StyleProp<TextStyle>;
}

/** Millions of pesos still fit on one line of a small phone: a broken amount reads like a smaller one. */
const LARGEST = 32;

export function MoneyFigure({ children, size = 16, color, style }: MoneyFigureProps) {
  const { ink } = useRoles();
  const figure = { fontSize: size, lineHeight: Math.round(size * 1.25), color: color ?? ink };
  return (
    <Text maxFontSizeMultiplier={Math.max(1, LARGEST / size)} style={[type.figure, figure, style]}>
      {children}
    </Text>
  );
}
