import { useEffect } from "react";
import { Divider } from "react-native-paper";
import { useNewStep } from "../../../ui/frames/held-presses";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useScrollToTop } from "../../../ui/frames/scrolling-page";
import { Heading, Words } from "../../../ui/frames/words";
import { useHeldEntries } from "../../../ui/held-entries";
import { useHomeFlag } from "../../../ui/home-back";
import { useEntriesGuard } from "../../../ui/use-leave-guard";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { AddMember, NEW_DRIVER, NEW_OFFICE_MEMBER } from "./add-member";
import { CodeCard } from "./code-card";
import { MemberCards } from "./member-cards";
import { SetupCard } from "./setup-card";
import { createTeamController } from "./team-controller";
import { isOpenSetup, type TeamPort } from "./team-port";

export interface TeamManagementProps {
  /** Hand in the same object for as long as the team is the same. */
  port: TeamPort;
  /** Says that the team is made up. */
  preview: boolean;
}

/**
 * The team of a company, as its owner adds people to it and helps them back in. Put it directly into a screen's frame:
 * a new code is scrolled to by its place in the page's column.
 */
export function TeamManagement({ port, preview }: TeamManagementProps) {
  const team = useOwned(() => createTeamController(port), port);
  const { listing, isUnread, told, isBusy, code, resetUserId } = useSnapshot(team);
  const { isUnsaved, holdEntries } = useHeldEntries();
  useHomeFlag("busy", isBusy);
  useHomeFlag("unsaved", isUnsaved);
  useEntriesGuard(isUnsaved);
  // A second tap must not hide a new code unread, nor hit a card that has moved up in the list.
  useNewStep(code);
  useNewStep(listing);
  useEffect(() => void team.load(), [team]);

  const setups = listing?.setups ?? [];
  const openSetups = setups.filter(isOpenSetup);
  // Ended setups add up over the years, so they stand below the team.
  const endedSetups = setups.filter((setup) => !isOpenSetup(setup));
  const cardOf = (setup: (typeof setups)[number]) => (
    <SetupCard key={setup.id} setup={setup} team={team} isBusy={isBusy} />
  );

  const scrollToTop = useScrollToTop();
  const refusal = told.isRefusal && resetUserId === undefined ? told : undefined;
  useEffect(() => {
    // A result is shown beside the button that was pressed, a refusal at the top, perhaps a whole screen above it.
    if (refusal) scrollToTop();
  }, [refusal, scrollToTop]);

  return (
    <>
      <LiveText>{told.text}</LiveText>
      {isUnread && (
        <ReceiptAction disabled={isBusy} onPress={() => void team.loadAgain()}>
          Try again
        </ReceiptAction>
      )}
      <AddMember kind={NEW_DRIVER} add={team.addDriver} {...{ preview, isBusy, holdEntries }} />
      <AddMember kind={NEW_OFFICE_MEMBER} add={team.addOffice} {...{ preview, isBusy, holdEntries }} />
      {code && <CodeCard key={code.code} shown={code} preview={preview} onHide={team.hideCode} />}
      <Heading>Setups</Heading>
      {!listing && !isUnread && <Words>Loading…</Words>}
      {listing && setups.length === 0 && <Words>No Driver or Office setups yet.</Words>}
      {endedSetups.length > 0 && openSetups.length === 0 && <Words>No setup code is open now.</Words>}
      {openSetups.map(cardOf)}
      <Divider />
      <Heading>Team</Heading>
      {listing && <MemberCards members={listing.members} team={team} holdEntries={holdEntries} />}
      {endedSetups.length > 0 && <Heading>Earlier setups</Heading>}
      {endedSetups.map(cardOf)}
    </>
  );
}
