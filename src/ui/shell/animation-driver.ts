/** Phones animate with a driver of their own: nothing to do. */
export function installAnimationDriver() {}
