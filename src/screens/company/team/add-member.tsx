/*
 * Draws the form that adds one person to the team, for Drivers and Office members alike. What
 * differs between the two lies in NEW_DRIVER and NEW_OFFICE_MEMBER, one of which comes in as kind.
 * The typed texts live in this component and go unchanged to the add callback, whose answer
 * decides whether the form is emptied.
 */
import { EntryForm, useEntries, type Entry } from "../../../ui/account/entry-form";
import { Heading, Words } from "../../../ui/frames/words";
import { useEntered, type HeldEntries } from "../../../ui/held-entries";
import { SAMPLE_EMAIL, SAMPLE_MOBILE } from "./team-words";

/**
 * The fixed part of an entry. The value and its change handler are missing here because entry()
 * supplies them at render.
 */
type Field = Omit<Entry, "value" | "onChangeText">;

interface NewMember {
  title: string;
  text: string;
  name: Field;
  contact: Field;
  action: string;
}

/** The browser would offer the owner's own name and address. */
const OF_SOMEBODY_ELSE = { autoComplete: "off" } as const;
const NAME = {
  ...OF_SOMEBODY_ELSE,
  maxLength: 60,
  autoCapitalize: "words",
  placeholder: "Full name",
} as const;

export const NEW_DRIVER: NewMember = {
  title: "Add a Driver",
  text: "Enter the Driver’s name and mobile number. You get a one-time setup code to give them in person. No SMS is sent.",
  name: { ...NAME, label: "Driver name" },
  contact: {
    ...OF_SOMEBODY_ELSE,
    label: "Driver mobile number",
    maxLength: 20,
    keyboardType: "phone-pad",
    placeholder: SAMPLE_MOBILE,
  },
  action: "Add Driver",
};

export const NEW_OFFICE_MEMBER: NewMember = {
  title: "Add an Office member",
  text: "Enter the Office member’s name and email address. You get a one-time setup code to give them in person. No email is sent.",
  name: { ...NAME, label: "Office member name" },
  contact: {
    ...OF_SOMEBODY_ELSE,
    label: "Office member email",
    maxLength: 254,
    keyboardType: "email-address",
    placeholder: SAMPLE_EMAIL,
  },
  action: "Add Office member",
};

/**
 * Serves both as the starting texts and as what the form returns to after a success. Its keys are
 * the names that entry() is called with.
 */
const NOTHING = { name: "", contact: "" };

export interface AddMemberProps extends HeldEntries {
  kind: NewMember;
  preview: boolean;
  isBusy: boolean;
  /** Yields whether the member was added. */
  add(name: string, contact: string): Promise<boolean>;
}

export function AddMember({ kind, preview, isBusy, add, ...screen }: AddMemberProps) {
  const { texts, change, entry } = useEntries(NOTHING);
  // Blanks alone don't count as something entered: three spaces in both fields leave this false,
  // one letter in either makes it true.
  useEntered(screen, texts.name.trim() !== "" || texts.contact.trim() !== "");

  async function submit() {
    // The fields are emptied only on a true answer. After a refusal or a lost reply the texts
    // stay, so the owner can correct them or send them again.
    if (await add(texts.name, texts.contact)) change(NOTHING);
  }
  return (
    <>
      <Heading>{kind.title}</Heading>
      <Words>{preview ? "Sample only. No account is created and nothing is sent." : kind.text}</Words>
      <EntryForm
        disabled={isBusy}
        entries={[
          { ...kind.name, ...entry("name") },
          { ...kind.contact, ...entry("contact") },
        ]}
        action={kind.action}
        onSubmit={() => void submit()}
      />
    </>
  );
}
