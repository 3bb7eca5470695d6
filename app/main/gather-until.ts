// Endpoints are asked all at once, and a silent one shouldn't hold up what the others have already decided.

/** Returns all answers, or those that have arrived once one of them decides. No promise may reject. */
export function gatherUntil<Answer>(
  asked: readonly Promise<Answer>[],
  decides: (answer: Answer, soFar: readonly Answer[]) => boolean,
): Promise<Answer[]> {
  return new Promise((resolve) => {
    const answers: Answer[] = [];
    if (asked.length === 0) resolve(answers);
    for (const each of asked) {
      void each.then((answer) => {
        answers.push(answer);
        if (answers.length === asked.length || decides(answer, answers)) resolve([...answers]);
      });
    }
  });
}
