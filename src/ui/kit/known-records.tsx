import { createContext, use, type ReactNode } from "react";
import { Text, type StyleProp, type TextStyle } from "react-native";
import { typeset } from "../frames/typeset";
import { useRoles } from "../theme/scheme";
import { type } from "../theme/tokens";
import { tripNo } from "./trip-words";

/** What people know a record by, whose id alone tells them nothing. */
export interface KnownRecord {
  /** Its number, its reference or its name. */
  name: string;
  /** Whose it is, where that is known. */
  of?: string | undefined;
}

/** By the ids of the records. */
export type KnownRecords = ReadonlyMap<string, KnownRecord>;

/**
 * The records that can be chosen or confirmed on a screen: its lists, fields and summaries name them first,
 * and show their ids in small print. An id that isn't among them stands alone.
 */
export const KnownRecordsContext = createContext<KnownRecords>(new Map());

/** A trip by its number, with whose it is. */
export const knownTrip = (id: string, customer?: string): [id: string, trip: KnownRecord] => [
  id,
  { name: tripNo(id), of: customer },
];

/** Trips as the company's server offers them, such as "LAB-001 · Sample Builders". */
export const knownTrips = (trips: readonly { readonly id: string; readonly label: string }[]) =>
  trips.map(({ id, label }) =>
    knownTrip(id, label.startsWith(id + DOT) ? label.slice(id.length + 3) : label),
  );

export interface KnownWords {
  /** Whether there is a known record among them. */
  isKnown: boolean;
  /** The text, with what each record is known by in place of its id. */
  words: string;
  /** The ids that are not said there, if any. */
  ids: string;
  /** Both, for who hears them. */
  spoken: string;
}

/** Finds the known records in texts such as "LAB-001 · Fuel", whose parts they are. */
export function useKnownWords(): (text: string) => KnownWords {
  const records = use(KnownRecordsContext);
  return (text) => {
    const ids: string[] = [];
    let isKnown = false;
    const parts = text.split(DOT).flatMap((part) => {
      const record = records.get(part);
      if (!record) return [part];
      isKnown = true;
      const { name, of } = record;
      if (name !== part) ids.push(part);
      return of === undefined || text.includes(of) ? [name] : [name, of];
    });
    const words = parts.join(DOT);
    return { isKnown, words, ids: ids.join(DOT), spoken: [words, ...ids].join(DOT) };
  };
}

const DOT = " · ";

export interface KnownLineProps {
  children: string;
  /** Stands before it, in the same line. */
  label?: ReactNode;
  strong?: boolean;
  selectable?: boolean;
  style?: StyleProp<TextStyle>;
}

/** A line about a record: what people know it by stands out, its id follows below. */
export function KnownLine({ children, label, strong = false, selectable, style }: KnownLineProps) {
  const { ink, muted } = useRoles();
  const { isKnown, words, ids } = useKnownWords()(children);
  return (
    <Text
      selectable={selectable}
      style={[strong || isKnown ? type.bodyStrong : type.body, { color: ink }, style]}
    >
      {label}
      {typeset(words)}
      {ids !== "" && <Text style={[type.small, { color: muted }]}>{typeset(`\n${ids}`)}</Text>}
    </Text>
  );
}
