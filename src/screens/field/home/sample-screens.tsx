/*
 * Draws a menu of practice screens from one fixed list, under a heading and a few words on what
 * the samples are not. Each entry becomes a button that pushes its route on top of the screen that
 * is open, so going back returns to the menu. The component holds no state and takes no props.
 */
import { router, type Href } from "expo-router";
import { StyleSheet, View } from "react-native";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Words } from "../../../ui/frames/words";
import { space } from "../../../ui/theme/tokens";

interface SampleScreen {
  /**
   * Drawn on the button, and also passed as its accessibility label unless the entry brings one of
   * its own.
   */
  title: string;
  /**
   * Has to differ from entry to entry, as it is the React key of the button as well as the route
   * to open. The string half of the type is what allows its use as a key.
   */
  path: Href & string;
  /** What a screen reader says, where that isn't the title. */
  accessibilityLabel?: string;
}

/**
 * The order here is the order of the buttons. A new entry needs a route that exists in the app,
 * and nothing else has to change in the menu.
 */
export const SAMPLE_SCREENS: readonly SampleScreen[] = [
  { title: "Company workspace", path: "/company-workspace-preview" },
  { title: "Financial workflow evaluation", path: "/financial-evaluation-preview" },
  { title: "Current cost records", path: "/cost-records-preview" },
  { title: "Current money records", path: "/money-records-preview" },
  { title: "Money review queue", path: "/money-review-preview" },
  {
    title: "Sample trip margin",
    path: "/margin-preview",
    accessibilityLabel: "Explore sample trip margin",
  },
  { title: "Sample expenses", path: "/expenses-preview" },
  { title: "Fuel allocation", path: "/fuel-preview" },
  { title: "Fuel corrections", path: "/fuel-corrections-preview" },
  { title: "Cost checklist", path: "/cost-checklist-preview" },
  { title: "Trip charges", path: "/trip-charges-preview" },
  { title: "Charge corrections", path: "/charge-corrections-preview" },
  { title: "Customer receipts", path: "/customer-receipts-preview" },
  { title: "Payment allocation", path: "/payment-allocation-preview" },
  { title: "Driver cash review", path: "/cash-review-preview" },
  { title: "Your cash (sample driver)", path: "/driver-cash-preview" },
  { title: "Your collections (sample driver)", path: "/collections-preview" },
  { title: "Collection review", path: "/collection-review-preview" },
  { title: "Customer statements", path: "/customer-statements-preview" },
  { title: "Driver statements", path: "/driver-statements-preview" },
  { title: "Your cash statement (sample driver)", path: "/own-statement-preview" },
  { title: "Financial follow-up", path: "/financial-followup-preview" },
  { title: "Customer write-offs (sample owner)", path: "/writeoffs-preview" },
  { title: "Write-off history (sample office)", path: "/writeoff-history-preview" },
  { title: "Opening balances (sample owner)", path: "/opening-balances-preview" },
  { title: "Opening history (sample office)", path: "/opening-history-preview" },
  { title: "Customer refunds (sample owner)", path: "/refunds-preview" },
  { title: "Refund history (sample office)", path: "/refund-history-preview" },
  { title: "Driver reimbursements", path: "/reimbursements-preview" },
  { title: "Your reimbursements (sample driver)", path: "/your-reimbursements-preview" },
];

/** The way to the screens on which people practise with money, kept on this phone alone. */
export function SampleScreens() {
  // The label falls back to the title while an entry is unpacked. "Fuel allocation" has no label
  // and is announced by its title, while "Sample trip margin" is drawn with those words but
  // announced as "Explore sample trip margin".
  return (
    <View style={styles.menu}>
      <Heading>Phone-only lab samples</Heading>
      <Words>
        Review locally saved sample charges, costs and incomplete work. Customer receipts and payment
        applications are local samples. Live financial posting is not connected. A delivery report is not a
        customer payment.
      </Words>
      {SAMPLE_SCREENS.map(({ title, path, accessibilityLabel = title }) => (
        <ReceiptAction
          key={path}
          opens
          accessibilityLabel={accessibilityLabel}
          onPress={() => router.push(path)}
        >
          {title}
        </ReceiptAction>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ menu: { gap: space.md } });
