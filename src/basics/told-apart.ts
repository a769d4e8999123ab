import { groupedBy } from "./grouped";
import { nameKey } from "./texts";

interface Person {
  readonly label: string;
}

/** Of a phone number. People know a number by its end. */
const SHORTEST_END = 4;

/**
 * Puts behind each name that somebody else in the list has, too, how this one is reached. Whoever was invited again
 * with a new number stands there twice, and money or a trip would go to the wrong one of the two.
 */
export function toldApart<Row extends Person>(
  people: readonly Row[],
  contactOf: (person: Row) => string,
): Row[] {
  const namesakes = groupedBy(people, ({ label }) => nameKey(label));
  return people.map((person) => {
    const others = namesakes.get(nameKey(person.label))!.filter((other) => other !== person);
    if (others.length === 0) return person;
    return { ...person, label: `${person.label} (${shortened(contactOf(person), others.map(contactOf))})` };
  });
}

/** The end of a phone number, as long as it takes to be like none of the others. Anything else stays whole. */
function shortened(contact: string, others: readonly string[]): string {
  if (!/^\+?\d+$/.test(contact)) return contact;
  let length = SHORTEST_END;
  const isShared = () => others.some((other) => other.slice(-length) === contact.slice(-length));
  while (length < contact.length && isShared()) length += 1;
  return length < contact.length ? `…${contact.slice(-length)}` : contact;
}
