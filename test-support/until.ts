interface Source {
  subscribe(listener: () => void): () => void;
}

/** Waits for what the source tells of, and gives it. A test that waits in vain hangs, and ends by time. */
export function until<Result>(source: Source, look: () => Result): Promise<NonNullable<Result>> {
  return new Promise((resolve) => {
    let stop = () => {};
    const check = () => {
      const found = look();
      if (!found) return;
      stop();
      resolve(found);
    };
    stop = source.subscribe(check);
    check();
  });
}
