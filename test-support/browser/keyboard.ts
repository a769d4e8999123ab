import type { Page } from "playwright-core";
import { expect } from "vitest";

/** More than any screen has places to stop at. */
const MOST_STOPS = 40;

type Role = "button" | "checkbox" | "radio" | "tab" | "textbox";

/** Uses the app with real keys alone, as somebody without a mouse does. Waits for controls that aren't there yet. */
export function createKeyboard(page: Page) {
  const { keyboard } = page;

  /**
   * Goes to the control with the Tab key. Every control on the way must be in sight, and show that it has the
   * focus.
   */
  async function goTo(role: Role, name: string | RegExp) {
    const control = page.getByRole(role, { name, exact: true, disabled: false });
    await control.waitFor();
    for (let stops = 0; stops <= MOST_STOPS; stops += 1) {
      if (await control.evaluate((element) => element === document.activeElement)) return;
      await keyboard.press("Tab");
      // A page may still be sliding or scrolling to it.
      await expect
        .poll(() => page.evaluate(faultOfFocus), { message: `On the way to "${name}"` })
        .toBeUndefined();
    }
    throw new Error(`The Tab key does not lead to "${name}"`);
  }

  return {
    async press(name: string | RegExp, role: Role = "button") {
      await goTo(role, name);
      await keyboard.press(role === "checkbox" || role === "radio" ? "Space" : "Enter");
    },
    async fill(label: string, text: string) {
      await goTo("textbox", label);
      await keyboard.type(text);
    },
  };
}

async function faultOfFocus(): Promise<string | undefined> {
  const element = document.activeElement!;
  const name = element.ariaLabel ?? element.textContent;
  const isInSight = () => {
    const { top, bottom } = element.getBoundingClientRect();
    // Browsers stop scrolling when no more than two pixels are cut off.
    return top >= -2 && bottom <= innerHeight + 2;
  };
  // A page that slides in may still be on its way.
  const slidUntil = performance.now() + 2000;
  while (!isInSight() && performance.now() < slidUntil) await new Promise(requestAnimationFrame);
  if (!isInSight()) return `"${name}" is out of sight.`;
  const isPressed = element.matches("button, a, [role]:not([role=none])");
  return isPressed && getComputedStyle(element).outlineStyle === "none"
    ? `"${name}" has no ring.`
    : undefined;
}
