import type { NativeStackNavigationOptions } from "expo-router";

/** The phone's header has a back arrow of its own. */
export const backArrow: NativeStackNavigationOptions = {};
