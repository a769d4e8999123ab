export interface Generation {
  /** Starts a new generation, and returns a function that tells whether it is still the current one. */
  next(): () => boolean;
}

/** Tells an answer that comes late from one that is still wanted. */
export function createGeneration(): Generation {
  let current = 0;
  return {
    next() {
      current += 1;
      const mine = current;
      return () => mine === current;
    },
  };
}
