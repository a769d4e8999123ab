import { groupedBy } from "./grouped";
import { nameKey } from "./texts";

interface Person {
  readonly label: string;
}

/** How many of a phone number's last digits are shown at least. */
const SHORTEST_END = 4;

/**
 * Adds the e-mail address or phone number to names that occur twice in the list. Somebody who was invited
 * again with a new number is in it twice, and money or a trip would go to the wrong one of the two.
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

/** The last digits of a phone number: as many as it takes to differ from the others. An e-mail address stays whole. */
function shortened(contact: string, others: readonly string[]): string {
  if (!/^\+?\d+$/.test(contact)) return contact;
  let length = SHORTEST_END;
  const isShared = () => others.some((other) => other.slice(-length) === contact.slice(-length));
  while (length < contact.length && isShared()) length += 1;
  return length < contact.length ? `…${contact.slice(-length)}` : contact;
}
