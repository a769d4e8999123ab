import type { CompanyRole } from "../../team/team-records";
import { GuideSheet } from "./guide-sheet";
import { TOUR_PAGES } from "./tour-pages";

/** Shows a new user around. It is closed at the last page, by Skip or by the phone's back button. */
export function AppTour({ role, onClose }: { role: CompanyRole; onClose(): void }) {
  return <GuideSheet pages={TOUR_PAGES[role]} lastLabel="Start" onClose={onClose} />;
}
