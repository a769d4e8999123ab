/**
 * Waits for pieces of work that were begun at once. If one fails, its failure is thrown only when all have
 * ended, so that none goes on after the caller has dealt with it.
 */
export async function together<Works extends readonly unknown[] | []>(
  works: Works,
): Promise<{ -readonly [Place in keyof Works]: Awaited<Works[Place]> }> {
  try {
    return await Promise.all(works);
  } finally {
    await Promise.allSettled(works);
  }
}
