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
   * Gives up what was begun: what the user agreed to lose, or, unasked, what they have entered nothing in.
   * It calls `leave` when that is done, and never when it failed.
   */
  discard?(leave: () => void): void;
  /** Something runs that must end first: nobody leaves. */
  busy?: boolean;
  /** Tells what to wait for while busy; without it the screen just stays. */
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
    // A held action that is dispatched again passes: the router knows that it asked this screen.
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
      // The action may leave the route, and must not be held once more.
      hasAgreed.current = true;
      action();
    });
  }

  const pressBack = useEffectEvent(leaveWith);
  const isHeld = isFocused && isHolding;
  useEffect(() => (isHeld ? holdBrowserBack((leave) => pressBack(leave)) : undefined), [isHeld]);
  // Also under another screen: a reload takes that away, too.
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
