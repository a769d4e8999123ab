/** The phone can't do something at the moment. Nothing was changed, so it can be tried again. */
export class PassingFailure extends Error {}
