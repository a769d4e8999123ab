import { PATIENCE_MS } from "./patience";

interface Source {
  subscribe(listener: () => void): () => void;
}

/** Waits until `look` finds something, with a look after each change of the source. Fails when it takes too long. */
export function until<Result>(source: Source, look: () => Result): Promise<NonNullable<Result>> {
  const inVain = new Error(`Waited in vain until ${look.toString()}`);
  return new Promise((resolve, reject) => {
    let stop = () => {};
    const timer = setTimeout(() => {
      stop();
      reject(inVain);
    }, PATIENCE_MS);
    const check = () => {
      const found = look();
      if (!found) return;
      clearTimeout(timer);
      stop();
      resolve(found);
    };
    stop = source.subscribe(check);
    check();
  });
}
