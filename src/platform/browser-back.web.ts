type OnBack = (leave: () => void) => void;

const holders: OnBack[] = [];

/**
 * The browser's Back would remove a screen before the router hears of it. Until the returned function is
 * called, each press is stopped and `onBack` gets a function that does what the press would have done. Of
 * several listeners the latest is called. Older browsers can't stop the press, and no browser stops two in a
 * row without a press on the page in between.
 */
export function holdBrowserBack(onBack: OnBack): () => void {
  if (!("navigation" in window)) return () => {};
  if (holders.push(onBack) === 1) window.navigation.addEventListener("navigate", hold);
  return () => {
    holders.splice(holders.indexOf(onBack), 1);
    if (holders.length === 0) window.navigation.removeEventListener("navigate", hold);
  };
}

function hold(event: NavigateEvent) {
  const { navigation } = window;
  const here = navigation.currentEntry;
  // When the router leaves a screen it goes back in the history, too: that is no press of the user's.
  if (!here || event.navigationType !== "traverse" || !event.userInitiated || !event.cancelable) return;
  const steps = event.destination.index - here.index;
  if (steps >= 0) return;
  event.preventDefault();
  holders.at(-1)?.(() => {
    if (navigation.currentEntry === here) window.history.go(steps);
  });
}

/**
 * Until the returned function is called, the browser asks, in words of its own, before it closes or reloads
 * the page.
 */
export function holdPage(): () => void {
  window.addEventListener("beforeunload", askFirst);
  return () => window.removeEventListener("beforeunload", askFirst);
}

const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
