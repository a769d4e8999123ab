/** A phone's back button goes through the router, which asks the screen by itself. */
export const holdBrowserBack = (_onBack: (leave: () => void) => void) => () => {};

/** No phone reloads a screen. */
export const holdPage = () => () => {};
