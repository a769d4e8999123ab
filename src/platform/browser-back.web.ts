type OnBack = (leave: () => void) => void;

const holders: OnBack[] = [];

/**
 * The browser's Back takes a screen away before the router hears of it. Until the returned function is called
 * the press comes here instead, with what it would have done; the latest to ask for it gets it. Older browsers
 * hold nothing back, and no browser does so twice without a press on the page in between.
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
  // The router goes back in the history too, once it has left a screen: nobody pressed anything then.
  if (!here || event.navigationType !== "traverse" || !event.userInitiated || !event.cancelable) return;
  const steps = event.destination.index - here.index;
  if (steps >= 0) return;
  event.preventDefault();
  holders.at(-1)?.(() => {
    if (navigation.currentEntry === here) window.history.go(steps);
  });
}

/** Until the returned function is called, the browser asks before it closes or reloads the page. The words are its own. */
export function holdPage(): () => void {
  window.addEventListener("beforeunload", askFirst);
  return () => window.removeEventListener("beforeunload", askFirst);
}

const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
