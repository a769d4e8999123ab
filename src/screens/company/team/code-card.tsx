/*
 * Shows a freshly issued setup code together with what the owner must do with it. The code and its
 * contact come in through shown, whose isOffice picks the handover words, and the button hands the
 * hiding back to the parent through onHide. The card keeps no copy of the code in state.
 */
import { StyleSheet, Text, View } from "react-native";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useIntoView } from "../../../ui/frames/scrolling-page";
import { Heading, Words } from "../../../ui/frames/words";
import { readAsOne } from "../../../ui/kit/read-as-one";
import { useScheme } from "../../../ui/theme/scheme";
import { fonts } from "../../../ui/theme/tokens";
import type { ShownCode } from "./team-controller";

const CODE_HANDOVER = "Give this code to the Driver in person. It works once and expires in 72 hours.";
/**
 * The screen test looks for the words about the mailbox, so a change of wording there has to be
 * made in both places.
 */
const OFFICE_CODE_HANDOVER =
  "Give this code to the Office member in person. It works once and expires in 72 hours. They sign in with this email, the code and a new password, then set up an authenticator. Check the email address with them first: anyone with that mailbox could reset the password.";

export interface CodeCardProps {
  shown: ShownCode;
  preview: boolean;
  onHide(): void;
}

/** A new setup code, while its owner reads it out. */
export function CodeCard({ shown, preview, onHide }: CodeCardProps) {
  useScheme();
  const { contact, code, isOffice } = shown;
  // The button that asked for the code may be a screen away.
  const find = useIntoView();
  // The code is drawn and spoken differently. DEMO-0010-2468 is drawn as DEMO 0010 2468, while its
  // label is spelled out as D E M O - 0 0 1 0 - 2 4 6 8, so that a screen reader gives single
  // characters and not words.
  return (
    <View style={[officeStyles.card, { borderColor: officeColors.amberInk }]} onLayout={find}>
      <Heading small>{`${preview ? "Sample setup code" : "Setup code"} for ${contact}`}</Heading>
      <View {...readAsOne(`Setup code ${Array.from(code).join(" ")}`)}>
        <Text style={[styles.code, { color: officeColors.amberInk }]}>{code.replaceAll("-", " ")}</Text>
      </View>
      <Words>{isOffice ? OFFICE_CODE_HANDOVER : CODE_HANDOVER}</Words>
      <Words>This code is shown only now. If it is lost, use Replace to get a new one.</Words>
      <ReceiptAction primary onPress={onHide}>
        Done, hide the code
      </ReceiptAction>
    </View>
  );
}

const styles = StyleSheet.create({
  code: { fontFamily: fonts.monoSemi, fontSize: 26, lineHeight: 36 },
});
