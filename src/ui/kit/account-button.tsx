import { StyleSheet } from "react-native";
import { IconButton } from "react-native-paper";
import { useRoles } from "../theme/scheme";
import { touch } from "../theme/tokens";

export interface AccountButtonProps {
  /** What a screen reader calls it. */
  label: string;
  disabled?: boolean;
  onPress(): void;
}

/** Leads out of a workspace to the account, from beside the title of all its screens. */
export function AccountButton({ label, disabled = false, onPress }: AccountButtonProps) {
  const { ink } = useRoles();
  return (
    <IconButton
      icon="account-circle-outline"
      size={28}
      iconColor={ink}
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({ button: { width: touch, height: touch, margin: 0 } });
