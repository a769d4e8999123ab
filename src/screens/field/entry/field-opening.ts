import type { FieldRuntimeOwner } from "../../../field/runtime/runtime-owner";
import type { AppEvents } from "../../../platform/ports";
import { createOpening, type Opening } from "../../../ui/opening";

export const NOT_OPENED =
  "This phone’s saved trips and photos could not be opened safely. Keep the app installed and contact support; nothing has been deleted.";

/**
 * Opens the phone's storage and the sign-in, once in an app run, and only while the user looks at the screen.
 * The home screen does so by itself.
 */
export function createFieldOpening(
  owner: FieldRuntimeOwner,
  home: boolean,
  app: Pick<AppEvents, "state" | "onStateChange">,
): Opening {
  const { runtime } = owner;
  const opening = createOpening({
    async open(isStillHere) {
      if (owner.initialized) return true;
      await runtime.initialize();
      if (isStillHere()) await runtime.account.restore();
      if (isStillHere()) owner.initialized = true;
      return owner.initialized;
    },
    failure: NOT_OPENED,
    app,
    startsByItself: home,
    isOpened: owner.initialized,
  });
  return {
    ...opening,
    visit() {
      const leave = opening.visit();
      return () => {
        leave();
        runtime.leaveField();
      };
    },
  };
}
