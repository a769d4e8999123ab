import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { officeStyles } from "../../frames/office-styles";
import { ReceiptAction } from "../../frames/receipt-action";
import { pageStyles } from "../../frames/scrolling-page";
import { TouchableRipple } from "../../frames/touchable-ripple";
import { Heading } from "../../frames/words";
import { useScheme } from "../../theme/scheme";
import { space, touch } from "../../theme/tokens";
import { SlidingPage } from "./sliding-page";

export interface ChoicesPageProps {
  title: string;
  close(): void;
  children: ReactNode;
}

/** The whole screen as one list to choose from. */
export function ChoicesPage({ title, close, children }: ChoicesPageProps) {
  return (
    <SlidingPage title={title} onClose={close}>
      <View style={pageStyles.column}>
        <View style={officeStyles.between}>
          <Heading style={styles.title}>{title}</Heading>
          <ReceiptAction quiet onPress={close}>
            Close choices
          </ReceiptAction>
        </View>
        {children}
      </View>
    </SlidingPage>
  );
}

export interface ChoiceCardProps {
  /** What a screen reader says of it. */
  label: string;
  disabled?: boolean;
  onPress(): void;
  children: ReactNode;
}

export function ChoiceCard({ label, disabled = false, onPress, children }: ChoiceCardProps) {
  useScheme();
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={[officeStyles.card, styles.choice]}
    >
      {children}
    </TouchableRipple>
  );
}

const styles = StyleSheet.create({
  // The title stands beside the button that closes the page, on two lines if need be. In large letters the button goes
  // below.
  title: { flexGrow: 1, flexShrink: 1, flexBasis: "40%" },
  choice: { minHeight: touch, justifyContent: "center", paddingVertical: space.md },
});
