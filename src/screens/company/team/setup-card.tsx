/*
 * Shows one setup as a card with its person, role and state, and offers to replace or revoke it
 * while isOpenSetup holds. The presses go straight to the team controller; their outcome isn't
 * shown here, and the card changes when it is given a new setup.
 */
import { View } from "react-native";
import type { SetupListingRow } from "../../../team/team-writes";
import { Card } from "../../../ui/frames/card";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Line, Words } from "../../../ui/frames/words";
import { manilaTime } from "../../../ui/kit/manila-time";
import type { TeamController } from "./team-controller";
import { contactOf, isOpenSetup } from "./team-port";

/**
 * The Record type demands a label for every state, so a state added to SetupListingRow won't
 * compile until it has its words here.
 */
const STATE_LABELS: Readonly<Record<SetupListingRow["state"], string>> = {
  pending: "Pending",
  locked: "Locked after wrong tries",
  consumed: "Used",
  expired: "Expired",
  revoked: "Revoked",
};

export interface SetupCardProps {
  setup: SetupListingRow;
  team: Pick<TeamController, "replace" | "revoke">;
  isBusy: boolean;
}

/** One setup code that was handed out. The code itself is never shown again. */
export function SetupCard({ setup, team, isBusy }: SetupCardProps) {
  const { name, phone, state, expiresAt } = setup;
  const contact = contactOf(setup);
  // A setup without a name has its contact as the title, and the contact isn't repeated below. The
  // role is read from the kind of contact: no phone means Office. The expiry time is given for
  // pending setups alone.
  return (
    <Card>
      <Line strong>{name ?? contact}</Line>
      {name !== undefined && <Words>{contact}</Words>}
      <Words>{phone === undefined ? "Office setup" : "Driver setup"}</Words>
      <Words>
        {`${STATE_LABELS[state]}${state === "pending" ? ` · expires ${manilaTime(expiresAt)}` : ""}`}
      </Words>
      {isOpenSetup(setup) && (
        <View style={officeStyles.row}>
          <ReceiptAction
            accessibilityLabel={`Replace setup for ${contact}`}
            disabled={isBusy}
            onPress={() => void team.replace(setup)}
          >
            Replace
          </ReceiptAction>
          <ReceiptAction
            quiet
            accessibilityLabel={`Revoke setup for ${contact}`}
            disabled={isBusy}
            onPress={() => void team.revoke(setup)}
          >
            Revoke
          </ReceiptAction>
        </View>
      )}
    </Card>
  );
}
