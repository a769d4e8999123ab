import type { CompanyRole } from "../../../team/team-records";
import type { NavTab } from "../../../ui/kit/nav-bar";
import type { OfficeScreens } from "./office-screens";

export interface OfficeTab extends NavTab {
  /** What it shows: a page of the workspace's own, or one of its screens. */
  page: "Today" | "Review" | keyof OfficeScreens;
}

const OWNER_TABS: readonly OfficeTab[] = [
  { label: "Today", icon: "home-outline", page: "Today" },
  { label: "Trips", icon: "truck-outline", page: "Dispatch" },
  { label: "Money", icon: "wallet-outline", page: "money" },
  { label: "Team", icon: "account-group-outline", page: "Team" },
];
const OFFICE_TABS: readonly OfficeTab[] = [
  { label: "Dispatch", icon: "truck-fast-outline", page: "Dispatch" },
  { label: "Review", icon: "clipboard-check-outline", page: "Review" },
  { label: "Trips", icon: "truck-outline", page: "CompanyTrips" },
  { label: "Money", icon: "wallet-outline", page: "money" },
];

/** The tabs of a role, without those whose screen is missing. The workspace starts at the first. */
export function officeTabs(role: CompanyRole, screens: OfficeScreens): readonly OfficeTab[] {
  const tabs = role === "owner" ? OWNER_TABS : OFFICE_TABS;
  return tabs.filter(({ page }) => page === "Today" || page === "Review" || screens[page] !== undefined);
}
