import { buildConfiguration } from "./build-configuration";

const session = buildConfiguration.session as { enabled?: boolean; browserLock?: boolean } | undefined;

/**
 * Whether a question of the app stands in for the device's lock, which no page can see or ask for. It
 * does wherever the app is developed or tried out. It protects nothing: a build that people work with has
 * no lock in a browser, unless its session settings ask for this one.
 */
export const hasBrowserLock = __DEV__ || !session?.enabled || session.browserLock === true;
