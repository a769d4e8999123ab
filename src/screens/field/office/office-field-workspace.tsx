import { usePreventRemove } from "expo-router/react-navigation";
import { useLayoutEffect, useMemo, useState } from "react";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CompanySessionLease } from "../../../session/company-session";
import { HomeChrome } from "../../../ui/frames/detail-screen";
import { HeldPresses } from "../../../ui/frames/held-presses";
import { AppTour } from "../../../ui/guide/app-tour";
import { useGuide } from "../../../ui/guide/guide";
import { useHomeBusy, useHomeFlag, useHomeGuard } from "../../../ui/home-back";
import { AccountButton } from "../../../ui/kit/account-button";
import { NavBar } from "../../../ui/kit/nav-bar";
import { setSchemeRole } from "../../../ui/theme/scheme";
import { useCurrentStep } from "../../../ui/use-current-step";
import { useSettledSnapshot, useSnapshot } from "../../../ui/use-snapshot";
import type { MoneyPlace } from "../../money/next-steps/next-step";
import { MoneyWaysContext } from "../../money/next-steps/saved-step";
import type { DispatchView } from "../dispatch/dispatch-view";
import { DriverNamesContext, useDriverNames } from "../drivers-reports/use-driver-names";
import { useMoneyDecisions } from "../drivers-reports/use-money-decisions";
import { sentTwice, SentTwiceContext } from "../entered-twice/sent-twice";
import { WaysToWorkContext } from "../open-requests/other-work";
import { DeliveryReview } from "./delivery-review";
import { FirstPayment } from "./first-payment";
import { OfficeHead, OfficePage } from "./office-page";
import { officeScreens, type OfficeScreens, type OfficeTarget } from "./office-screens";
import { officeTabs } from "./office-tabs";
import { OpenedMoney } from "./opened-money";
import { isUnread, ReviewPage } from "./review-page";
import { TodayTab } from "./today-tab";
import { useOfficePlace } from "./use-office-place";
import { usePreparation } from "./use-preparation";

export interface OfficeFieldWorkspaceProps {
  runtime: FieldRuntime;
  /** Leads to the account. */
  onAccount(): void;
  /** Asks for the authenticator. The workspace of the new lease then starts at the target. */
  onStepUp?: ((target: OfficeTarget) => void) | undefined;
  initial?: OfficeTarget | null | undefined;
  screens?: OfficeScreens;
}

/** The owner's and the office's work. Every lease has a fresh one: give it the lease's id as its key. */
export function OfficeFieldWorkspace(props: OfficeFieldWorkspaceProps) {
  const lease = useSnapshot(props.runtime.session);
  return lease && <OfficeOfLease {...props} lease={lease} />;
}

function OfficeOfLease(props: OfficeFieldWorkspaceProps & { lease: CompanySessionLease }) {
  const { runtime, lease, onAccount, onStepUp, initial = null, screens = officeScreens } = props;
  const { Dispatch, CompanyTrips, Team, money } = screens;
  const { companyId } = lease;
  const isOwner = lease.role === "owner";
  const tabs = officeTabs(lease.role, screens);
  const reviews = useSettledSnapshot(runtime.review);
  const { rows, original } = reviews;
  const decisions = useMoneyDecisions(runtime, rows);
  const warnings = useMemo(() => sentTwice(rows, decisions), [rows, decisions]);
  const preparation = usePreparation(runtime, lease);
  const whileCurrent = useCurrentStep({ session: runtime.session, lease });

  const isBusy = reviews.busy || preparation.isPreparing;
  const isHomeBusy = useHomeBusy();
  const guardEntries = useHomeGuard();
  const isDisabled = isBusy || isHomeBusy;
  useHomeFlag("busy", isBusy);
  // Leaving hides the office's work, which must not happen in the middle of a step.
  usePreventRemove(isBusy, () => {});
  useLayoutEffect(() => setSchemeRole("office"), []);

  const place = useOfficePlace({
    firstPage: tabs[0]!.label,
    initial: money ? initial : null,
    isDisabled,
    refresh() {
      preparation.forgetFailure();
      void runtime.review.refresh();
    },
  });
  const { opened, goTo } = place;
  const page = tabs.find(({ label }) => label === place.page)?.page ?? "Review";
  const driverNames = useDriverNames(
    runtime,
    (names) => page === "Review" && rows.some(({ authorId }) => !names.has(authorId)),
  );

  // An approval that has to be checked goes before all planning.
  const [lastOriginal, setLastOriginal] = useState<typeof original>(null);
  if (original !== lastOriginal) {
    setLastOriginal(original);
    if (original && !isOwner && page === "Dispatch") place.setPage("Review");
  }
  // The report that is open, as it is now. Once nothing is left to approve, the list is shown again.
  const isOpenDelivery = ({ claim, receipt }: FieldInboxRow) =>
    opened?.kind === "delivery" && opened.sourceId === claim.sourceId && receipt.review === "needs_review";
  const delivery = original ? undefined : rows.find(isOpenDelivery);
  if (opened?.kind === "delivery" && !delivery) place.open(null);

  function openDecision(row: FieldInboxRow, isAsked = false) {
    if (!isBusy) void preparation.prepare({ row, rows, decisions, isAsked, open: place.open });
  }

  /** Without their authenticator, office staff see no money: they are asked for it on the way there. */
  const stepUp = lease.aal === "aal1" && !isOwner ? onStepUp : undefined;
  const opener = (kind: "billing" | "history" | "recovery") => () =>
    stepUp ? stepUp(kind) : place.open({ kind });
  const openers = { billing: opener("billing"), history: opener("history"), recovery: opener("recovery") };
  const moneyWays = money && {
    runtime,
    review: () => goTo("Review"),
    open: whileCurrent((to: MoneyPlace, after: string) =>
      guardEntries(() =>
        stepUp ? stepUp(to.kind === "billing" ? "billing" : "review") : place.open({ ...to, after }),
      ),
    ),
  };
  const dispatchPage = isOwner ? "Trips" : "Dispatch";
  const openTrips = Dispatch && ((view?: DispatchView) => goTo(dispatchPage, view));
  const waysToWork = {
    review: () => goTo("Review"),
    recovery: money && (() => guardEntries(openers.recovery)),
    dispatch: Dispatch && (() => goTo(dispatchPage)),
    dispatchPage,
  };

  function openPage() {
    if (page === "Dispatch" && Dispatch)
      return (
        <Dispatch runtime={runtime} title={place.page} initial={place.dispatchStart} open={waysToWork} />
      );
    if (page === "CompanyTrips" && CompanyTrips)
      return (
        <CompanyTrips
          runtime={runtime}
          onPlan={() => goTo("Dispatch", { kind: "new-trip" })}
          Frame={OfficePage}
        />
      );
    if (page === "Today")
      return (
        <OfficePage>
          <TodayTab
            {...{ runtime, rows, decisions }}
            hasOriginal={original !== null}
            isUnread={isUnread(reviews)}
            busy={isBusy}
            open={{
              review: () => goTo("Review"),
              changedReports: () => goTo("Review", "changed-reports"),
              trips: Dispatch && (() => goTo("Trips")),
              oneTrip: openTrips && ((id) => openTrips({ kind: "trip", id })),
              money: money && (() => goTo("Money")),
              recovery: money && openers.recovery,
              billing: money && openers.billing,
              setup: Dispatch && (() => goTo("Trips", { kind: "catalogue" })),
              team: Team && (() => goTo("Team")),
              trip: Dispatch && (() => goTo("Trips", { kind: "new-trip" })),
            }}
          />
        </OfficePage>
      );
    if (page === "Team" && Team)
      return (
        <OfficePage>
          <Team runtime={runtime} companyId={companyId} />
        </OfficePage>
      );
    if (page === "money" && money)
      return (
        <OfficePage>
          <money.Tab
            runtime={runtime}
            busy={isBusy}
            verify={stepUp && (() => stepUp("money"))}
            reverify={onStepUp && (() => onStepUp("money"))}
            open={openers}
          />
        </OfficePage>
      );
    return (
      <ReviewPage
        {...{ runtime, lease, reviews, decisions, driverNames, isBusy }}
        openDelivery={({ claim }) => place.open({ kind: "delivery", sourceId: claim.sourceId })}
        openTrips={openTrips}
        openMoney={money && ((row) => openDecision(row))}
        refresh={place.close}
        startsWithChanged={place.startsWithChanged}
        toToday={isOwner ? () => goTo("Today") : undefined}
        verify={money && stepUp && (() => stepUp("review"))}
      />
    );
  }

  function openScreen() {
    if (delivery)
      return (
        <DeliveryReview key={delivery.claim.sourceId} runtime={runtime} row={delivery} onBack={place.close} />
      );
    if (opened?.kind === "first-payment") {
      const { row } = opened;
      return (
        <FirstPayment
          row={row}
          role={isOwner ? "owner" : "office"}
          busy={isBusy}
          goOn={() => openDecision(row, true)}
          onBack={place.close}
        />
      );
    }
    if (money && opened && opened.kind !== "delivery")
      return <OpenedMoney {...{ opened, runtime }} screens={money} onBack={place.close} />;
    return openPage();
  }

  const unread = decisions.hasFailed ? "Money decisions could not be read. Refresh before deciding." : "";
  const role = isOwner ? "Owner" : "Office";
  return (
    <HomeChrome
      value={{
        action: (
          <AccountButton
            label="Account and company"
            disabled={isDisabled}
            onPress={() => guardEntries(onAccount)}
          />
        ),
        footer: (
          <NavBar tabs={tabs} active={place.page} onChange={(label) => goTo(label)} disabled={isDisabled} />
        ),
      }}
    >
      <OfficeHead
        value={{
          title: place.page,
          subtitle: companyLabel(runtime, companyId, role),
          failure: preparation.failure || unread,
        }}
      >
        <WaysToWorkContext value={waysToWork}>
          <MoneyWaysContext value={moneyWays ?? null}>
            <SentTwiceContext value={warnings}>
              <DriverNamesContext value={driverNames}>
                <HeldPresses step={delivery?.claim.sourceId}>{openScreen()}</HeldPresses>
              </DriverNamesContext>
            </SentTwiceContext>
          </MoneyWaysContext>
        </WaysToWorkContext>
      </OfficeHead>
      {!isOwner && !original && initial === null && <OfficeTour lease={lease} />}
    </HomeChrome>
  );
}

/** Shows new office staff around. The owner's first steps stand on their first page. */
function OfficeTour({ lease: { userId, companyId } }: { lease: CompanySessionLease }) {
  const { flags, set } = useGuide(userId, companyId);
  if (!flags || flags.welcome) return null;
  return <AppTour role="office" onClose={() => set({ welcome: true, tour: true })} />;
}
