/*
 * Holds the words of the app tour, as plain data without logic. `AppTour` picks the list of the
 * user's role and hands it to `GuideSheet`, which shows the pages in the order they have here and
 * counts them itself. Each role has pages of its own, followed by the shared ones: 6 + 2 = 8 for
 * the owner and for the office, 5 + 2 = 7 for a driver. The record is keyed by `CompanyRole`, so a
 * role without a list does not compile.
 */
import type { CompanyRole } from "../../team/team-records";
import type { GuidePage } from "./guide-sheet";

/**
 * Spread at the end of each role's list, so its last page is the last of every tour, the one whose
 * button says "Start". The words must therefore suit an owner, office staff and a driver alike. A
 * page added here makes all three tours longer: the driver's would go from 7 to 8, and the sheet's
 * test, which looks for "2 of 7" and presses Next six times, has to change with it. The constant
 * must stay above `TOUR_PAGES`, which reads it as soon as the module loads. Labels quoted in the
 * texts are plain words, so renaming a button elsewhere does not change them.
 */
const SHARED: readonly GuidePage[] = [
  {
    title: "Your sign-in is protected",
    text: "Pantrova may ask for your fingerprint or face when you come back to the app. This keeps company records private if your phone is lost or borrowed.",
  },
  {
    title: "Where to get help",
    text: 'Tap the person icon at the top right, then Help & contact. You will find answers to common questions, the support email, and "Show the app tour again".',
  },
];

/** What each role is shown of the app, once for every company. */
export const TOUR_PAGES: Readonly<Record<CompanyRole, readonly GuidePage[]>> = {
  owner: [
    {
      title: "Welcome to Pantrova",
      text: "Plan trips, see every delivery with its photo, and know who owes you and how much cash your Drivers hold, all on this phone. This short tour shows you around. You can skip it any time.",
    },
    {
      title: "Today",
      text: "Your first tab. It shows what needs you now: deliveries waiting for review, how much customers owe, cash with Drivers, and the Get started list that walks you through setting up the company.",
    },
    {
      title: "Trips",
      text: 'Every company trip in one list, with search. Tap "Plan a trip" to pick the customer, site, truck and load, then assign a Driver. This is also where you add company setup: customers, sites, trucks and materials. Every trip needs one of each.',
    },
    {
      title: "Money",
      text: "Who owes you and how much, and the cash your Drivers hold. Use Customer billing to charge delivered trips, and Money records to look back. Money asks for your authenticator code.",
    },
    {
      title: "Team",
      text: "Add your Drivers (name and mobile number) and Office staff (name and email). Each one gets a one-time setup code to type on their own phone. The code works once and expires.",
    },
    {
      title: "Authenticator code",
      text: "You sign in with your password and the six-digit code from your authenticator app. Keep your backup codes somewhere safe: they let you back in if you lose this phone.",
    },
    ...SHARED,
  ],
  office: [
    {
      title: "Welcome to Pantrova",
      text: "You help run the company's trips from this phone. This short tour shows your four tabs. You can skip it any time.",
    },
    {
      title: "Dispatch",
      text: "Plan trips and assign them to Drivers. Pick the customer, site, truck and load, then choose the Driver. Company setup (customers, sites, trucks, materials) is here too.",
    },
    {
      title: "Review",
      text: "Drivers report each delivery with photos. Open a report, look at the photos, and approve it. Reports that include money, like expenses or collections, need your decision too.",
    },
    {
      title: "Trips",
      text: "Every company trip in one list, with search, so you can check where a trip stands.",
    },
    {
      title: "Money",
      text: "Balances and Customer billing. Money asks for your authenticator code the first time you open it.",
    },
    {
      title: "Authenticator code",
      text: "Daily work needs only your password. Pantrova asks for the six-digit code from your authenticator app when you open Money or other money screens.",
    },
    ...SHARED,
  ],
  driver: [
    {
      title: "Welcome to Pantrova",
      text: "Your trips, delivery reports and cash, all on this phone. This short tour shows you around. You can skip it any time.",
    },
    {
      title: "My trips",
      text: "Your assigned trips. Download them when you have signal. They stay on this phone, so you can still see them where there is none.",
    },
    {
      title: "Report",
      text: "After a delivery, report it with photos. Choose Report delivery, Report expense or Report collection on the trip, take the photos with the camera, and send.",
    },
    {
      title: "Works without signal",
      text: "No signal on the road? Your report waits on this phone and sends by itself when signal returns. Nothing is lost. Keep the app installed until it has sent.",
    },
    {
      title: "My cash",
      text: "The money you hold: cash you collected, expenses you paid yourself, and what was paid back to you.",
    },
    ...SHARED,
  ],
};
