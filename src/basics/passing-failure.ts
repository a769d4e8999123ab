/** The phone can't do it at the moment, and nothing was changed: the same may be asked again. */
export class PassingFailure extends Error {}
