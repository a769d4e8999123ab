/** What the root layout draws around a screen. */
export interface RouteFrame {
  /** The header's title; null when the screen draws a header of its own. */
  title: string | null;
  /** What the browser calls a page whose header says nothing. */
  pageTitle?: string;
  /** In preview builds, a line above the header tells what is saved on this phone only. */
  labBanner: boolean;
}

/** One row for each route file. A row may stand here before its screen is built. */
const ROUTES: Readonly<Record<string, RouteFrame>> = {
  index: { title: null, labBanner: false },
  access: { title: "Company access preview", labBanner: true },
  account: { title: "Your account", labBanner: true },
  "cash-review-preview": { title: "Sample driver cash review", labBanner: false },
  catalogue: { title: "Company catalogue", labBanner: true },
  "charge-corrections-preview": { title: "Sample owner charge correction", labBanner: false },
  checks: { title: "Device checks", labBanner: true },
  "collection-review-preview": { title: "Sample collection review", labBanner: false },
  "collections-preview": { title: "Your sample collections", labBanner: false },
  "company-catalogue": { title: "Company records", labBanner: true },
  "company-team": { title: "Team", labBanner: true },
  "company-trips": { title: "Company trips", labBanner: true },
  "company-workspace-preview": { title: "Company workspace", labBanner: false },
  "cost-checklist-preview": { title: "Sample cost checklist", labBanner: false },
  "cost-records-preview": { title: "Current cost records", labBanner: false },
  "customer-receipts-preview": { title: "Sample customer receipts", labBanner: false },
  "customer-statements-preview": { title: "Customer statements", labBanner: true },
  "driver-cash-preview": { title: "Your sample cash", labBanner: false },
  "driver-statements-preview": { title: "Driver statements", labBanner: true },
  "expenses-preview": { title: "Sample trip expenses", labBanner: false },
  "field-deliveries": { title: "Your deliveries", labBanner: false },
  "field-workspace-preview": { title: "Field work", labBanner: false },
  "financial-evaluation-preview": { title: "Local financial evaluation", labBanner: false },
  "financial-followup-preview": { title: "Financial follow-up", labBanner: true },
  "fuel-corrections-preview": { title: "Sample owner correction", labBanner: false },
  "fuel-preview": { title: "Sample fuel allocation", labBanner: false },
  "margin-preview": { title: "Sample trip margin", labBanner: false },
  "money-records-preview": { title: "Current money records", labBanner: false },
  "money-review-preview": { title: "Sample Money review", labBanner: false },
  money: { title: null, pageTitle: "Money", labBanner: false },
  more: { title: null, pageTitle: "More", labBanner: false },
  "opening-balances-preview": { title: "Opening balances", labBanner: true },
  "opening-history-preview": { title: "Opening history", labBanner: true },
  "own-statement-preview": { title: "Your cash statement", labBanner: true },
  "payment-allocation-preview": { title: "Sample payment allocation", labBanner: false },
  "refund-history-preview": { title: "Refund history", labBanner: true },
  "refunds-preview": { title: "Customer refunds", labBanner: true },
  "reimbursements-preview": { title: "Driver reimbursements", labBanner: true },
  report: { title: "Delivery report", labBanner: false },
  reports: { title: "Saved reports", labBanner: false },
  team: { title: "Company & team preview", labBanner: true },
  "trip-charges-preview": { title: "Sample trip charges", labBanner: false },
  "trip-controls-preview": { title: "Trip controls preview", labBanner: true },
  "trip-detail": { title: "Trip details", labBanner: false },
  "trip-dispatch": { title: "Trip dispatch", labBanner: true },
  "trip-editor": { title: "Plan a trip", labBanner: false },
  "trip-walkthrough": { title: "Trip walkthrough", labBanner: true },
  trips: { title: null, pageTitle: "Trips", labBanner: false },
  "writeoff-history-preview": { title: "Write-off history", labBanner: true },
  "writeoffs-preview": { title: "Customer write-offs", labBanner: true },
  "your-reimbursements-preview": { title: "Your reimbursements", labBanner: true },
};

export const routeNames: readonly string[] = Object.keys(ROUTES);

/** A route without a row has its name as title, so that nobody forgets the row. */
export const frameOfRoute = (name: string): RouteFrame => ROUTES[name] ?? { title: name, labBanner: true };

/** The screens lie directly in the route folder: a path is a route's name after the slash. */
export const frameOfPath = (path: string) => frameOfRoute(path === "/" ? "index" : path.slice(1));

/** What tells the page from others in a browser's tabs and history. */
export function pageTitleOf(path: string) {
  const { title, pageTitle = title } = frameOfPath(path);
  return pageTitle === null ? "Pantrova" : `${pageTitle} · Pantrova`;
}
