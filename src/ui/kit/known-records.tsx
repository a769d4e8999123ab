import { createContext, Fragment, use, type ReactNode } from "react";
import { StyleSheet, Text } from "react-native";
import { typeset } from "../frames/typeset";
import { useRoles } from "../theme/scheme";
import { fonts, type } from "../theme/tokens";
import { tripNo } from "./trip-words";

/** What people know a record by, whose id alone tells them nothing. */
export interface KnownRecord {
  /** Its number, its reference or its name. */
  name: string;
  /** Whose it is, or what else tells it apart, where that is known. */
  of?: string | undefined;
}

/** By the ids of the records. */
export type KnownRecords = ReadonlyMap<string, KnownRecord>;

/**
 * The records that can be chosen or confirmed on a screen: its lists, fields and summaries name them first,
 * and show their ids in small print. An id that isn't among them stands alone.
 */
export const KnownRecordsContext = createContext<KnownRecords>(new Map());

/** A trip by its number, with whose it is or what it brought. */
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
  /** The text, with what each record is known by in place of its id. */
  words: string;
  /** The names among them. */
  names: readonly string[];
  /** The ids that they stand for, where that is another text. */
  ids: readonly string[];
  /** All of it, for who hears it. */
  spoken: string;
}

/** Finds the known records in texts such as "LAB-001 · Fuel", whose parts they are. */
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
  /** Stands before it, in the same line. */
  label?: ReactNode;
  /** All of it stands out, and not the names alone. */
  strong?: boolean;
  /** It is an amount. */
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

/** Small print below the names. Only of a trip, whose number it is, the end of an id means anything to people. */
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
