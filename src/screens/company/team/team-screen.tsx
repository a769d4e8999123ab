/*
 * Shows a made-up company whose name and team can be tried out. The screen owns the name, the
 * sample port and a count of resets; the form passes a typed name up to be saved, while the team
 * part works on the port by itself. A reset replaces all of these together, so that no part shows
 * what was left from before.
 */
import { useState } from "react";
import { Text } from "react-native";
import { Divider } from "react-native-paper";
import { TeamError } from "../../../app-api/team-error";
import { companyName } from "../../../team/team-names";
import { EntryForm, useEntries } from "../../../ui/account/entry-form";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Screen } from "../../../ui/frames/screen";
import { Words } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";
import { previewTeamPort } from "./preview-team-port";
import { TeamManagement } from "./team-management";

interface SampleCompany {
  readonly name: string;
  readonly version: number;
}

const initialTeam: SampleCompany = { name: "North Hauling · Sample", version: 1 };

/**
 * A refused name makes companyName throw, so no new record is made; otherwise the version goes up
 * by one, from 1 to 2 at the first save.
 */
const renamePreview = ({ version }: SampleCompany, typedName: string): SampleCompany => ({
  name: companyName(typedName),
  version: version + 1,
});

/** A made-up company to try things out on, forgotten as soon as the screen is left. */
export function TeamScreen() {
  useScheme();
  const [company, setCompany] = useState(initialTeam);
  // Passed as a function, so React keeps one port across renders, as TeamManagement needs.
  const [port, setPort] = useState(previewTeamPort);
  const [resets, setResets] = useState(0);
  const [message, setMessage] = useState("Local preview only. No company or account is created online.");

  // The name is checked before anything is set, so a refusal changes the message and leaves the
  // company as it was.
  function save(typedName: string) {
    try {
      setCompany(renamePreview(company, typedName));
      setMessage("Sample company name saved.");
    } catch (failure) {
      setMessage(failureText(failure));
    }
  }
  function reset() {
    setCompany(initialTeam);
    setPort(previewTeamPort());
    // The count is part of both keys below, so a new one mounts the form and the team again and
    // drops their state, such as typed text.
    setResets(resets + 1);
    setMessage("Preview reset. Saved delivery reports are unchanged.");
  }

  return (
    <Screen title="Company & team">
      <Words>
        Explore how a company is set up, with made-up examples. A real company and its first Owner are
        verified before they can start.
      </Words>
      <Text role="heading" aria-level={2} style={officeStyles.title}>
        {company.name}
      </Text>
      <LiveText>{message}</LiveText>
      <CompanyForm key={`company-${resets}`} initialName={company.name} save={save} />
      <Divider />
      <TeamManagement key={`team-${resets}`} port={port} preview />
      <ReceiptAction onPress={reset}>Reset team preview</ReceiptAction>
      <Words>
        Preview actions are not real identity checks or permission changes. Samples reset when you leave this
        screen.
      </Words>
    </Screen>
  );
}

function CompanyForm({ initialName, save }: { initialName: string; save(typedName: string): void }) {
  const { texts, entry } = useEntries({ name: initialName });
  return (
    <EntryForm
      entries={[{ label: "Company display name", maxLength: 120, autoCapitalize: "words", ...entry("name") }]}
      primary={false}
      // The button can be pressed without a name, and then says what is missing.
      isComplete
      action="Save sample company name"
      onSubmit={() => save(texts.name)}
    />
  );
}

function failureText(failure: unknown): string {
  // Comes before the general case, so a refused name gets this sentence and not the error's own
  // message.
  if (failure instanceof TeamError) return "Check the company name. Your entries are kept.";
  return failure instanceof Error ? failure.message : "Unable to update this sample.";
}
