/** The same work, with a call of `happen` right before it, and another before its answer is given. */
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
