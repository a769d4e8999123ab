/*
 * Draws one quiet button that turns into a card with the support address, a mail button, the
 * answers from FAQ, the tour button and the installed version. The card has nothing that closes
 * it, so it stays until the panel is unmounted. The caller's company goes into the mail's subject,
 * and its lease goes on to TourAgain, which decides by it whether there is a tour to offer.
 */
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Card } from "../frames/card";
import { LiveText } from "../frames/live-text";
import { officeStyles } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { Words } from "../frames/words";
import { replayTour } from "../guide/guide";
import { useScheme } from "../theme/scheme";
import { space } from "../theme/tokens";
import { installedVersion } from "../updates/app-update";
import { SUPPORT_EMAIL, writeToSupport } from "./support";

/** Whose tour is shown again. */
type TourLease = { readonly userId: string; readonly companyId: string } | null | undefined;

export interface HelpPanelProps {
  /**
   * Without a lease, the card has no tour button.
   */
  lease?: TourLease;
  /** The company's name, for the subject of the user's mail. */
  company?: string | undefined;
}

/** A button that opens into answers, the way to support, and the tour once more. */
export function HelpPanel({ lease, company }: HelpPanelProps) {
  useScheme();
  const [isOpen, setOpen] = useState(false);
  // This return comes after the hooks, because React needs the same hooks in the same order at
  // each render.
  if (!isOpen)
    return (
      <ReceiptAction quiet onPress={() => setOpen(true)}>
        Help & contact
      </ReceiptAction>
    );

  // A version code of zero or an empty one is shown as "unknown" too, since the text below tests
  // for any falsy value.
  const { versionName, versionCode } = installedVersion;
  // An empty company name counts as none, so the subject never ends in a bare dash.
  return (
    <Card title="Help & contact" style={styles.card}>
      <Text style={officeStyles.body}>Questions or problems? Email Pantrova support at {SUPPORT_EMAIL}.</Text>
      <ReceiptAction onPress={() => writeToSupport(company ? `Pantrova help — ${company}` : "Pantrova help")}>
        {`Email ${SUPPORT_EMAIL}`}
      </ReceiptAction>
      {FAQ.map(({ question, answer }) => (
        <View
          key={question}
          accessible
          role="group"
          accessibilityLabel={`${question} ${answer}`}
          style={styles.answer}
        >
          <Text style={officeStyles.section}>{question}</Text>
          <Words>{answer}</Words>
        </View>
      ))}
      <TourAgain lease={lease} />
      <Text style={officeStyles.body}>
        Pantrova version {versionName} (build {versionCode || "unknown"})
      </Text>
    </Card>
  );
}

/** Shows the app tour once more to the user who works here now, or nothing where nobody does. */
export function TourAgain({ lease }: { lease: TourLease }) {
  const [isAsked, setAsked] = useState(false);
  // The hook above has to run first: the lease may come or go between renders.
  if (!lease) return null;

  // The lease is passed in because TypeScript doesn't carry the null check above into a hoisted
  // function declaration.
  function showAgain({ userId, companyId }: NonNullable<TourLease>) {
    replayTour(userId, companyId);
    setAsked(true);
  }
  // The live text is mounted empty and filled by the press, so the message arrives as a change to
  // a text that is already there.
  return (
    <>
      <ReceiptAction quiet onPress={() => showAgain(lease)}>
        Show the app tour again
      </ReceiptAction>
      <LiveText>{isAsked ? "The tour shows again when you open your home." : ""}</LiveText>
    </>
  );
}

/**
 * Each question is also the React key of its answer, so no two may be alike. Question and answer
 * are joined by a space into one accessibility label, so both should read well as full sentences.
 */
export const FAQ = [
  {
    question: "What is a setup code?",
    answer:
      "A one-time code from your Owner (or Office) to add you to the company on your phone. It works once and expires. If it does not work, ask for a new one.",
  },
  {
    question: "What if I have no signal?",
    answer:
      "Drivers can still see downloaded trips and report deliveries with photos. Reports are saved on the phone and send by themselves when signal returns.",
  },
  {
    question: "I forgot my password.",
    answer:
      "Contact Pantrova support; we will give you a one-time reset code. Drivers who sign in with a phone number get a new password instead.",
  },
] as const;

const styles = StyleSheet.create({ card: { gap: space.lg }, answer: { gap: space.xs } });
