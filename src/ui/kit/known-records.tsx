import { createContext, Fragment, use, type ReactNode } from "react";
import { StyleSheet, Text } from "react-native";
import { typeset } from "../frames/typeset";
import { useRoles } from "../theme/scheme";
import { fonts, type } from "../theme/tokens";
import { tripNo } from "./trip-words";

/** The words by which people know a record: its id tells them nothing. */
export interface KnownRecord {
  /** Its number, its reference or its name. */
  name: string;
  /** The customer or the trip that the record belongs to, or what a trip delivered, where that is known. */
  of?: string | undefined;
}

/** Each record under its id. */
export type KnownRecords = ReadonlyMap<string, KnownRecord>;

/**
 * The records that can be chosen or confirmed on a screen: its lists, fields and summaries name them first,
 * and show their ids in small print. An id that isn't among them stands alone.
 */
export const KnownRecordsContext = createContext<KnownRecords>(new Map());

/** A trip, known by its number, and by its customer or what it delivered. */
export const knownTrip = (id: string, of?: string): [id: string, trip: KnownRecord] => [
  id,
  { name: tripNo(id), of },
];

/** Trips as the company's server offers them, such as "LAB-001 · Sample Builders". */
export const knownTrips = (trips: readonly { readonly id: string; readonly label: string }[]) =>
  trips.map(({ id, label }) => {
    const start = id + DOT;
    return knownTrip(id, label.startsWith(start) ? label.slice(start.length) : label);
  });

const DOT = " · ";

export interface KnownWords {
  /** The text with names in place of the ids of known records. */
  words: string;
  /** The names that were put in. */
  names: readonly string[];
  /** The ids that were replaced. A record whose id is its name has none here. */
  ids: readonly string[];
  /** The words and the ids together, for screen readers. */
  spoken: string;
}

/** Finds the known records in a text such as "LAB-001 · Fuel", where an id is one of the parts between the dots. */
export function useKnownWords(): (text: string) => KnownWords {
  const records = use(KnownRecordsContext);
  return (text) => {
    const names: string[] = [];
    const ids: string[] = [];
    const parts = text.split(DOT).flatMap((part) => {
      const record = records.get(part);
      if (!record) return [part];
      const { name, of } = record;
      names.push(name);
      if (name !== part) ids.push(part);
      return of === undefined || text.includes(of) ? [name] : [name, of];
    });
    const words = parts.join(DOT);
    return { words, names, ids, spoken: [words, ...ids].join(DOT) };
  };
}

export interface KnownLineProps {
  children: string;
  /** Stands before the text, in the same line. */
  label?: ReactNode;
  /** Whether the whole line stands out, and not only the names. */
  strong?: boolean;
  /** Whether the text is an amount. */
  figure?: boolean;
  selectable?: boolean;
}

/** A line about a record: what people know it by stands out, its id follows below. */
export function KnownLine(props: KnownLineProps) {
  const { children, label, strong = false, figure = false, selectable } = props;
  const { ink } = useRoles();
  const { words, names, ids } = useKnownWords()(children);
  return (
    <Text
      selectable={selectable}
      style={[strong ? type.bodyStrong : type.body, figure && type.figure, { color: ink }]}
    >
      {label}
      {strong || names.length === 0
        ? typeset(words)
        : words.split(DOT).map((part, place) => (
            <Fragment key={place}>
              {place > 0 && DOT}
              {names.includes(part) ? <Text style={type.bodyStrong}>{part}</Text> : typeset(part)}
            </Fragment>
          ))}
      {ids.length > 0 && "\n"}
      <KnownIds names={names} ids={ids} />
    </Text>
  );
}

/** The ids in small print, below the names. Of a trip's id the end stands out, as it is the trip's number. */
export function KnownIds({ names, ids }: Pick<KnownWords, "names" | "ids">) {
  const { muted } = useRoles();
  return ids.map((id, place) => (
    <Text key={id} style={[styles.id, { color: muted }]}>
      {place > 0 && DOT}
      {names.includes(tripNo(id)) ? typeset(id) : id}
    </Text>
  ));
}

const styles = StyleSheet.create({ id: { fontFamily: fonts.mono, fontSize: 12, lineHeight: 18 } });
