import { AccessibilityInfo } from "react-native";
import { createObservable } from "../basics/observable";
import { useSnapshot } from "./use-snapshot";

const { get, set, subscribe } = createObservable(false);
const wish = { getSnapshot: get, subscribe };

/** Whether the user has asked the phone, or the browser, for less motion: nothing slides then. */
export const useLessMotion = () => useSnapshot(wish);

/** Keeps up with that wish, until the returned function is called. */
export function followMotionWish() {
  void AccessibilityInfo.isReduceMotionEnabled().then(set);
  const subscription = AccessibilityInfo.addEventListener("reduceMotionChanged", set);
  return () => subscription.remove();
}
