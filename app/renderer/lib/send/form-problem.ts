/** A problem in the Send form that the user has to fix. */
export class FormProblem extends Error {
  constructor(
    message: string,
    readonly fieldId: string,
  ) {
    super(message);
  }
}
