/**
 * What the screens say where the two builds differ, so that no screen asks which build it runs in.
 * An empty text is not shown at all.
 */
export const fieldCopy = (isConnected: boolean): FieldCopy => (isConnected ? connected : preview);

/**
 * Texts for the connected build. This object sets the shape: its type is inferred, so strings
 * widen to `string` and `labControls: false` to `boolean`, which lets the preview put `true`
 * there; `as const` would pin each literal and stop `preview` from compiling. `refusedCheckBody`
 * reports a refusal whose result is to be looked up, while `refusedBody` and `discardBody` state
 * that nothing was saved, so they fit only once that is known. `cutover` must keep its last space,
 * or the date would touch the colon. The eight hours in `downloaded` are wording; changing them
 * moves no limit.
 */
const connected = {
  banner: "",
  downloaded: "Assignments saved on phone. Offline reporting is available for eight hours.",
  dispatchSaved: "Saved to the company records.",
  setupSubject: 'Your trips use this list. "Company records" in your account is another.',
  dispatchTitle: "No trips yet",
  dispatchBody:
    "Add a customer, site, truck and material in company setup, then plan your first trip and assign a Driver. Deliveries, reviews and billing follow the same trip.",
  dispatchConfirm:
    "This saves the reviewed setup or trip change in the selected company. Financial amounts are unchanged.",
  legacySnapshot: "Original snapshot · Read only. Create a current setup record for new trips.",
  officeTitle: "Office review",
  officeBody:
    "Deliveries, expenses and collections are reviewed one by one. Money decisions ask you to confirm before they are saved.",
  officeEmpty: "No Driver reports yet. Driver reports appear here after a delivery.",
  driverOnline: "Connected. Saved reports send by themselves.",
  driverTotals: "Your current totals",
  moneyRead: "",
  reportNotice: "Enter what happened on this trip. The downloaded assignment stays attached to this report.",
  takePhoto: "Take photo",
  choosePhoto: "Choose photo",
  photoCheckpoint:
    "Your entries are kept if the app closes while the camera is open. A photo that was not finished has to be taken again.",
  financialTitle: "Money records",
  financialBody:
    "Every payment here is a record of money that already changed hands. Pantrova never moves money.",
  billingHomeTitle: "Customer accounts",
  billingCustomerTitle: "Customer account",
  billingActionTitle: "Customer billing",
  billingActionBody: "Enter the agreed rates, and payments that were really received.",
  confirmedQuantity: "Confirmed quantity",
  billingEvidence:
    "This records verified evidence. Saving does not transfer money. Receivables, cash held by Drivers and personal reimbursements remain separate.",
  /** The screen puts the date after this. */
  cutover: "Established cutover: ",
  noCutover:
    "No opening cutover has been recorded. Enter the explicitly agreed date and original balances; do not estimate.",
  moneyDriver: "Your cash, collections and reimbursements are in My cash.",
  moneyOffline: "Offline. Company balances are not shown until the connection is restored.",
  moneyDriverButton: "Your cash",
  moneyNotice: "",
  /** The name for what takes the office's money requests, within sentences. */
  moneyServer: "server",
  checkResult: "Check server result",
  retryBody: "The server checks current access and records before saving.",
  refusedCheckBody: "The company server refused this request. Check its server result.",
  refusedBody: "The company server refused this request and has no saved result for it. Nothing was saved.",
  discardAction: "Discard refused request",
  discardTitle: "Discard this refused request?",
  discardBody:
    "It is removed from this phone so new work can continue. Nothing was saved to the company records, so nothing is undone. Enter the action again from current records if it is still needed.",
  discardKeep: "Keep request",
  /** Shows what only a sample service can do: simulate being offline, lose an answer. */
  labControls: false,
};

/**
 * Derived from `connected`, so there is no separate list of texts to keep up. A text added there
 * does not compile until `preview` has it too, and a key that stands in `preview` alone is refused
 * as well. An empty text passes the type, though, and simply shows nothing. `Readonly` reaches one
 * level deep, which is enough because the fields are strings and one boolean. It holds at compile
 * time only: `fieldCopy` hands out the same object on each call with the same argument, so a write
 * through a cast would change the words for all its callers.
 */
export type FieldCopy = Readonly<typeof connected>;

/**
 * Texts for the build with sample data. The annotation holds this object to the keys of
 * `connected`, so texts that do not differ are repeated: `discardAction`, `discardTitle` and
 * `discardKeep` are the same in both, and a change to one has to be made twice. Empty texts fall
 * on different keys: `setupSubject` is empty only here, while `banner`, `moneyRead` and
 * `moneyNotice` are empty only in `connected`. `moneyServer` goes inside sentences, so it stays
 * lower-case with no article or full stop. `moneyDriver` and `moneyDriverButton` speak of the same
 * place and have to change together.
 */
const preview: FieldCopy = {
  banner: "LOCAL PREVIEW · SAMPLE DATA",
  downloaded: "Assignments saved on phone. Sample offline unlock is available for eight hours.",
  dispatchSaved: "Saved in this local company workspace.",
  setupSubject: "",
  dispatchTitle: "Local company work",
  dispatchBody:
    "Create current setup and draft trips, then assign a Driver. Delivery reports, review and billing use this same synthetic workspace.",
  dispatchConfirm:
    "This saves the reviewed setup or trip change in the selected sample company. Financial amounts are unchanged.",
  legacySnapshot: "Original sample snapshot · Read only. Create a current setup record for new trips.",
  officeTitle: "Local sample review",
  officeBody:
    "Delivery, expense and collection originals are reviewed separately. Financial decisions require explicit confirmation and affect only this synthetic workspace.",
  officeEmpty: "No uploaded sample reports in this company.",
  driverOnline: "Ready to sync with local sample service",
  driverTotals: "Your current sample totals",
  moneyRead: "Current local financial review results.",
  reportNotice:
    "Use synthetic entries and sample photos only. The downloaded assignment stays attached to this report.",
  takePhoto: "Take sample photo",
  choosePhoto: "Choose sample photo",
  photoCheckpoint:
    "Entries are checkpointed before opening the camera or picker. Reopen with sample offline unlock; an unfinished photo must be taken or chosen again.",
  financialTitle: "Local samples only",
  financialBody:
    "These records belong to the selected sample company. Recorded payments describe verified sample evidence; this app does not transfer money.",
  billingHomeTitle: "Local sample accounts",
  billingCustomerTitle: "Local sample account",
  billingActionTitle: "Local sample billing",
  billingActionBody:
    "Use explicit agreed rates and verified original payment records. Live billing and money transfers are not enabled.",
  confirmedQuantity: "Confirmed sample quantity",
  billingEvidence:
    "This records verified sample evidence. Saving does not transfer money. Receivables, cash held by Drivers and personal reimbursements remain separate.",
  cutover: "Established sample cutover: ",
  noCutover:
    "No opening cutover has been recorded. Enter the explicitly agreed sample date and original balances; do not estimate.",
  moneyDriver: "Driver cash and reports are in Field work.",
  moneyOffline: "Offline simulation. Company balances are not shown until the sample connection is restored.",
  moneyDriverButton: "Open your field work",
  moneyNotice: "Synthetic validation only. Live financial access is not enabled in this build.",
  moneyServer: "local evaluation",
  checkResult: "Check local result",
  retryBody: "The local evaluation checks its current sample access and records before saving.",
  refusedCheckBody: "The local sample service refused this request. Check its local result.",
  refusedBody:
    "The local sample service refused this request and has no saved result for it. Nothing was saved.",
  discardAction: "Discard refused request",
  discardTitle: "Discard this refused request?",
  discardBody:
    "It is removed from this phone so new sample work can continue. Nothing was saved, so nothing is undone. Enter the action again from current records if it is still needed.",
  discardKeep: "Keep request",
  labControls: true,
};
