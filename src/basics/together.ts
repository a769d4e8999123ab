/**
 * Waits for pieces of work that were begun at once. The first failure is thrown, but only when all have
 * ended: none goes on behind the back of whoever hears of it.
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
