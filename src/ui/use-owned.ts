import { useEffect, useState } from "react";

export interface Disposable {
  dispose(): void;
}

/**
 * Makes a controller in the first render of a screen, and disposes it when the screen goes. A new `key` disposes the
 * controller and makes a new one.
 */
export function useOwned<Controller extends Disposable>(make: () => Controller, key?: unknown): Controller {
  const [owner] = useState(createOwner<Controller>);
  const controller = owner.controllerOf(key, make);
  useEffect(() => owner.hold(controller), [owner, controller]);
  return controller;
}

function createOwner<Controller extends Disposable>() {
  let made: { controller: Controller; key: unknown } | undefined;
  const held = new Set<Controller>();
  return {
    controllerOf(key: unknown, make: () => Controller): Controller {
      if (!made || made.key !== key) made = { controller: make(), key };
      return made.controller;
    },
    hold(controller: Controller) {
      held.add(controller);
      return () => {
        held.delete(controller);
        // In strict mode React takes every screen away once and puts it back at once: nothing has ended then.
        queueMicrotask(() => {
          if (!held.has(controller)) controller.dispose();
        });
      };
    },
  };
}
