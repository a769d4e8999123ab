import { useEffect } from "react";
import { secureStore } from "../../platform/secure-store";
import { useSnapshot } from "../use-snapshot";
import { createGuideFlags, guideItem, type GuideFlags } from "./guide-flags";

const guide = createGuideFlags(secureStore);

export interface Guide {
  /** Undefined until they are loaded, and while there is no user or no company. */
  flags: GuideFlags | undefined;
  /** Changes the flags that it names, and keeps them. */
  set(change: GuideFlags): void;
}

/** What the user has seen of the app in this company. */
export function useGuide(userId: string | undefined, companyId: string | undefined): Guide {
  const item = userId && companyId ? guideItem(userId, companyId) : undefined;
  const flags = useSnapshot({
    subscribe: guide.subscribe,
    getSnapshot: () => (item ? guide.flagsOf(item) : undefined),
  });
  useEffect(() => {
    if (item) void guide.load(item);
  }, [item]);
  return { flags, set: (change) => item && guide.set(item, change) };
}

/** The tour shows again the next time this user opens this company. */
export function replayTour(userId: string, companyId: string): void {
  guide.set(guideItem(userId, companyId), { welcome: false, tour: false });
}

/** Forgets everything that this user has seen in this company. */
export function resetGuide(userId: string, companyId: string): void {
  guide.reset(guideItem(userId, companyId));
}
