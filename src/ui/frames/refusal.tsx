import {
  createContext,
  use,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { Text } from "react-native";
import { useRoles } from "../theme/scheme";
import { type } from "../theme/tokens";
import { useReveal } from "./scrolling-page";
import { REACHABLE, takeFocus, UNRINGED } from "./taking-focus";

/** Why what was entered can't go on: a rule's own refusal, or an account's. */
interface Refusal {
  readonly message: string;
  readonly entry?: string | undefined;
}

/**
 * Shows a refusal above the entry that was refused. `unsaid` is the message when no entry on screen has shown it, else
 * empty: the screen shows it in its own line. Each refusal has to be a new object.
 */
export function useRefusal(refusal: Refusal | undefined) {
  const [said, setSaid] = useState<Refusal>();
  const refused = useMemo(() => ({ refusal, setSaid }), [refusal]);
  return { refused, unsaid: refusal && refusal !== said ? refusal.message : "" };
}

interface Refused {
  refusal: Refusal | undefined;
  setSaid(refusal: Refusal | undefined): void;
}

/** Goes around a form, with the `refused` of `useRefusal`. */
export const RefusedContext = createContext<Refused>({ refusal: undefined, setSaid: () => {} });

export interface RefusableProps {
  /** The name by which a `Refusal` refers to this entry. */
  refusedAs?: string | undefined;
}

/**
 * Tells a browser's screen reader that the entry was refused. Phones have no such word: there, `RefusalText` is read
 * before the entry.
 */
export const INVALID = { "aria-invalid": true };

export function useIsRefused({ refusedAs }: RefusableProps): boolean {
  const { refusal } = use(RefusedContext);
  return refusedAs !== undefined && refusal?.entry === refusedAs;
}

export interface RefusalTextProps extends RefusableProps {
  /** What the entry is called on the screen. */
  label?: string;
}

/** Stands above an entry and says why it was refused. It is scrolled into view and read out. */
export function RefusalText({ label = "", ...props }: RefusalTextProps) {
  const isRefused = useIsRefused(props);
  const { refusal, setSaid } = use(RefusedContext);
  return isRefused && refusal ? <Told refusal={refusal} setSaid={setSaid} label={label} /> : null;
}

/** The money book calls every date the incurred one, which only an expense has. People know it by its field. */
function inWordsOf(label: string, message: string): string {
  const [name] = /^\w+ date/.exec(label) ?? [];
  if (name === undefined || name === "Incurred date") return message;
  return message
    .replace("an incurred date", `a ${name.toLowerCase()}`)
    .replace("incurred date", name.toLowerCase())
    .replace("Incurred date", name);
}

function Told({ refusal, setSaid, label }: Refused & { refusal: Refusal; label: string }) {
  const { due } = useRoles();
  const reveal = useReveal();
  const text = useRef<Text>(null);
  useLayoutEffect(() => {
    setSaid(refusal);
    return () => setSaid(undefined);
  }, [refusal, setSaid]);
  const show = useCallback(() => {
    takeFocus(text.current);
    if (text.current) reveal(text.current);
  }, [reveal]);
  useEffect(show, [refusal, show]);
  return (
    <Text ref={text} {...REACHABLE} role="alert" style={[type.bodyStrong, { color: due }, UNRINGED]}>
      {inWordsOf(label, refusal.message)}
    </Text>
  );
}
