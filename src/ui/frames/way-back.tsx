import { use, type ReactNode } from "react";
import { BottomBar } from "./bottom-bar";
import { HomeChrome } from "./detail-screen";
import { ReceiptAction } from "./receipt-action";

export interface WayBackProps {
  label: string;
  /** Missing while the screen shows a way back of its own. */
  onPress: (() => void) | undefined;
  /** A detail screen. */
  children: ReactNode;
}

/** Keeps the way back in sight below a screen that can be long, above the workspace's tabs. */
export function WayBack({ label, onPress, children }: WayBackProps) {
  const { action, footer } = use(HomeChrome);
  const bar = onPress && (
    <BottomBar>
      <ReceiptAction quiet onPress={onPress}>
        {label}
      </ReceiptAction>
    </BottomBar>
  );
  const below = (
    <>
      {bar}
      {footer}
    </>
  );
  return <HomeChrome value={{ action, footer: below }}>{children}</HomeChrome>;
}
