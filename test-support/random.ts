export interface Random {
  /** From 0 up to, but not including, 1. */
  (): number;
  below(limit: number): number;
  chance(probability: number): boolean;
  pick<Item>(items: readonly Item[]): Item;
}

/** The same numbers for the same seed, on every machine. */
export function seeded(seed: number): Random {
  let state = seed;
  const random = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
  const below = (limit: number) => Math.floor(random() * limit);
  return Object.assign(random, {
    below,
    chance: (probability: number) => random() < probability,
    pick: <Item>(items: readonly Item[]) => items[below(items.length)]!,
  });
}

/**
 * Runs the body for many seeds, or for as many as `SEEDS=…` says. A failure names its seed: run that one
 * alone with `SEED=…`.
 */
export async function forSeeds(count: number, body: (random: Random, seed: number) => Promise<void> | void) {
  const only = process.env["SEED"];
  const length = Number(process.env["SEEDS"] ?? count);
  const seeds = only ? [Number(only)] : Array.from({ length }, (_, index) => index + 1);
  for (const seed of seeds) {
    try {
      await body(seeded(seed), seed);
    } catch (error) {
      throw new Error(`Fails with SEED=${seed}`, { cause: error });
    }
  }
}
