import { useIsFocused, useNavigation } from "expo-router";
import { usePreventRemove } from "expo-router/react-navigation";
import { useEffect, useEffectEvent, useRef } from "react";
import { holdBrowserBack, holdPage } from "../platform/browser-back";
import { dialogs } from "../platform/dialogs";
import { DISCARD_TEXT, DISCARD_TITLE } from "./home-back";

export interface LeaveGuard {
  /** There are entries that leaving would lose: the user is asked first. */
  unsaved: boolean;
  title: string;
  text: string;
  keepLabel?: string;
  leaveLabel?: string;
  /**
   * Gives up what was begun: after the user agreed to lose the entries, or without a question where there are none.
   * Calls `leave` when that is done, and never when it failed.
   */
  discard?(leave: () => void): void;
  /** Something runs that must end first: nobody leaves. */
  busy?: boolean;
  /** What the user has to wait for while busy. Without it the screen stays, and says nothing. */
  busyText?: string;
}

/**
 * Holds every attempt to leave the screen while it has something to lose: the header's Back, the phone's and
 * the browser's, a move to another route, and in a browser a reload. What it returns does the same for a
 * button of the screen's own: `leave(action)` runs the action at once, or when the user agrees.
 */
export function useLeaveGuard(guard: LeaveGuard): (action: () => void) => void {
  const { unsaved, busy = false } = guard;
  const isHolding = unsaved || busy || guard.discard !== undefined;
  const navigation = useNavigation();
  const isFocused = useIsFocused();
  const hasAgreed = useRef(false);

  // Whoever agreed to lose these entries hasn't agreed to lose the next ones.
  useEffect(() => {
    if (!unsaved) hasAgreed.current = false;
  }, [unsaved]);

  usePreventRemove(isHolding, ({ data }) => {
    // The held action passes when it is dispatched again: the router has marked that this screen was asked.
    const leave = () => navigation.dispatch(data.action);
    if (hasAgreed.current) leave();
    else ask(guard, leave);
  });

  function leaveWith(action: () => void) {
    if (!isHolding) {
      action();
      return;
    }
    ask(guard, () => {
      // The user was asked already: if the action leaves the route, the router must not ask again.
      hasAgreed.current = true;
      action();
    });
  }

  const pressBack = useEffectEvent(leaveWith);
  const isHeld = isFocused && isHolding;
  useEffect(() => (isHeld ? holdBrowserBack((leave) => pressBack(leave)) : undefined), [isHeld]);
  // Holds also while another screen covers this one: a reload would lose these entries, too.
  useEffect(() => (unsaved ? holdPage() : undefined), [unsaved]);

  return leaveWith;
}

/** For a form whose entries are gone with its screen. */
export const useEntriesGuard = (unsaved: boolean) =>
  useLeaveGuard({ unsaved, title: DISCARD_TITLE, text: DISCARD_TEXT, leaveLabel: "Discard" });

function ask(guard: LeaveGuard, leave: () => void) {
  const { title, text, keepLabel = "Keep editing", leaveLabel = "Leave workspace", busy, busyText } = guard;
  const { unsaved, discard = leaveAtOnce } = guard;
  if (!busy && !unsaved) {
    discard(leave);
  } else if (!busy) {
    dialogs.show(title, text, [
      { label: keepLabel },
      { label: leaveLabel, onPress: () => discard(leave), destructive: true },
    ]);
  } else if (busyText !== undefined) {
    dialogs.show("Please wait", busyText);
  }
}

const leaveAtOnce = (leave: () => void) => leave();
