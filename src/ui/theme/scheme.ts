import { secureStore } from "../../platform/secure-store";
import { useSnapshot } from "../use-snapshot";
import { createColourScheme } from "./colour-scheme";
import { roles } from "./tokens";

/** The colour scheme of this app run. */
const scheme = createColourScheme(secureStore);

export const currentScheme = scheme.current;
export const currentRoles = () => roles[scheme.current()];
export const schemePreference = scheme.preference;
export const subscribeScheme = scheme.subscribe;
export const setSchemeRole = scheme.setRole;
export const setSchemePreference = scheme.setPreference;
export const loadSchemePreference = scheme.load;

const watchedScheme = { getSnapshot: currentScheme, subscribe: subscribeScheme };

/** Draws the component again when the scheme changes. Needed in each that reads `officeColors` or `officeStyles`. */
export const useScheme = () => useSnapshot(watchedScheme);

/** The colours of the current scheme. The component is drawn again when it changes. */
export const useRoles = () => roles[useScheme()];
