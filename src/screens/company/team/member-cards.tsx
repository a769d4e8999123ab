/*
 * Lists the members as cards and lets the owner rename them or reset an authenticator. Which card
 * is open for either is local state here, while the requests, the busy flag and the outcome of a
 * reset belong to the team controller. NewName and ResetQuestion hold no state: they report
 * presses upwards, and MemberCards decides what is sent or closed. A reset needs two steps, a
 * rename just a name.
 */
import { useState } from "react";
import { View } from "react-native";
import { ROLE_NAMES } from "../../../team/team-names";
import { EntryForm } from "../../../ui/account/entry-form";
import { Card } from "../../../ui/frames/card";
import { useNewStep } from "../../../ui/frames/held-presses";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Line, Words } from "../../../ui/frames/words";
import { useEntered, type HeldEntries } from "../../../ui/held-entries";
import { useSnapshot } from "../../../ui/use-snapshot";
import type { TeamController } from "./team-controller";
import type { TeamMemberRow } from "./team-port";

export interface MemberCardsProps extends HeldEntries {
  members: readonly TeamMemberRow[];
  team: TeamController;
}

/** Everybody in the team. The owner gives one new name at a time, and resets one authenticator. */
export function MemberCards({ members, team, holdEntries }: MemberCardsProps) {
  const { told, isBusy, resetUserId } = useSnapshot(team);
  // Holds the id and the typed text together, so starting on another member drops the first one's
  // unsaved text.
  const [renaming, setRenaming] = useState<{ userId: string; name: string }>();
  const [resettingId, setResettingId] = useState<string>();
  useNewStep(renaming?.userId);
  useNewStep(resettingId);
  // Asks whether the member is still listed, as well as whether the text is more than blanks. If a
  // reload drops the member, the field is gone from the screen, and the leftover text must not
  // count as an open entry.
  useEntered(
    { holdEntries },
    members.some(({ userId }) => userId === renaming?.userId && renaming.name.trim() !== ""),
  );

  async function saveName(userId: string, name: string) {
    // The field closes only on a true answer. A refused name stays where it was typed and can be
    // corrected.
    if (await team.rename(userId, name)) setRenaming(undefined);
  }

  return members.map((member) => {
    const { userId, role, status, label } = member;
    const newName = renaming?.userId === userId ? renaming.name : undefined;
    // Compared with undefined because an empty string is a valid state: it is what a rename starts
    // with, and a plain truth check would hide the field before the first letter.
    const isRenaming = newName !== undefined;
    const mayBeReset = role === "office" && status === "active";
    // Tied to mayBeReset, so an open question vanishes when a reload shows the member as
    // suspended, even though resettingId still holds the id.
    const isResetting = mayBeReset && resettingId === userId;
    // The button row is drawn only if it has a button to hold. For a Driver being renamed neither
    // condition is met, and no empty row is left in the card; an active Office member being
    // renamed still gets the reset button.
    return (
      <Card key={userId}>
        <Line strong>{label}</Line>
        <Words>{`${ROLE_NAMES[role]}${status === "suspended" ? " · Suspended" : ""}`}</Words>
        {resetUserId === userId && <Line>{told.text}</Line>}
        {isRenaming && (
          <NewName
            label={label}
            name={newName}
            isBusy={isBusy}
            onChange={(name) => setRenaming({ userId, name })}
            onSave={() => void saveName(userId, newName)}
            onCancel={() => setRenaming(undefined)}
          />
        )}
        {(!isRenaming || (mayBeReset && !isResetting)) && (
          <View style={officeStyles.row}>
            {!isRenaming && (
              <ReceiptAction
                accessibilityLabel={`Rename ${label}`}
                disabled={isBusy}
                onPress={() => setRenaming({ userId, name: "" })}
              >
                Rename
              </ReceiptAction>
            )}
            {mayBeReset && !isResetting && (
              <ReceiptAction
                quiet
                accessibilityLabel={`Reset authenticator for ${label}`}
                disabled={isBusy}
                onPress={() => setResettingId(userId)}
              >
                Reset authenticator
              </ReceiptAction>
            )}
          </View>
        )}
        {isResetting && (
          <ResetQuestion
            isBusy={isBusy}
            onReset={() => {
              // Closes the question at once, whatever comes of the request. The result is shown in
              // the same card when the controller reports this member's id as resetUserId, and
              // another try starts from the first button.
              setResettingId(undefined);
              void team.resetAuthenticator(member);
            }}
            onCancel={() => setResettingId(undefined)}
          />
        )}
      </Card>
    );
  });
}

interface NewNameProps {
  /** What the member is called so far. */
  label: string;
  /**
   * The text typed so far, owned by MemberCards. It begins empty and not with the present label,
   * which may be made up of a role and a contact.
   */
  name: string;
  isBusy: boolean;
  onChange(name: string): void;
  onSave(): void;
  onCancel(): void;
}

function NewName({ label, name, isBusy, onChange, onSave, onCancel }: NewNameProps) {
  return (
    <>
      <EntryForm
        primary={false}
        disabled={isBusy}
        entries={[
          {
            label: "Name",
            accessibilityLabel: `New name for ${label}`,
            maxLength: 60,
            autoCapitalize: "words",
            autoComplete: "off",
            autoFocus: true,
            value: name,
            onChangeText: onChange,
          },
        ]}
        action="Save name"
        onSubmit={onSave}
      />
      <ReceiptAction quiet disabled={isBusy} onPress={onCancel}>
        Cancel
      </ReceiptAction>
    </>
  );
}

interface ResetQuestionProps {
  isBusy: boolean;
  onReset(): void;
  onCancel(): void;
}

/**
 * The second step of a reset, where the owner is told the consequences. Nothing has been sent by
 * the time it appears, so Cancel has nothing to undo.
 */
function ResetQuestion({ isBusy, onReset, onCancel }: ResetQuestionProps) {
  return (
    <>
      <Words>
        Confirm this person face to face first. Resetting removes their authenticator and signs them out on
        every device. They set up a new authenticator at their next sign-in.
      </Words>
      <ReceiptAction primary disabled={isBusy} onPress={onReset}>
        Reset authenticator now
      </ReceiptAction>
      <ReceiptAction quiet disabled={isBusy} onPress={onCancel}>
        Cancel
      </ReceiptAction>
    </>
  );
}
