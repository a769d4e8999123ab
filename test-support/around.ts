/** Work around which something may happen: it is called right before, and right after with the answer not yet given. */
export function around<Given extends unknown[], Answer>(
  happen: () => void,
  work: (...given: Given) => Promise<Answer>,
) {
  return async (...given: Given): Promise<Answer> => {
    happen();
    const answer = await work(...given);
    happen();
    return answer;
  };
}
