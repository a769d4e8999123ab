import type { SendMode } from "../../field-protocol/checks";
import type { FieldIntake } from "../../field-protocol/intake";

/** Every call of the company's services goes through one of these. */
export type FieldCall = <Answer>(mode: SendMode, work: () => Promise<Answer>) => Promise<Answer>;

/** Operations that ask no server. */
const OWN_OPERATIONS: ReadonlySet<string> = new Set(["arm", "clearProofReads"]);

/** The same service, each of whose other operations goes through `call`. */
export function throughCalls<Service extends object>(service: Service, call: FieldCall): Service {
  const operations = Object.entries(service).map(([name, operation]) => [
    name,
    OWN_OPERATIONS.has(name)
      ? operation
      : (...values: unknown[]) => call("result", () => operation(...values)),
  ]);
  return Object.fromEntries(operations) as Service;
}

/** Both go through `call`: opening a photo, and telling the server later that it was shown. */
export function openingProof(
  { openProof }: Pick<FieldIntake, "openProof">,
  call: FieldCall,
): FieldIntake["openProof"] {
  return (...photo) =>
    call("result", async () => {
      const { uri, loaded } = await openProof(...photo);
      return { uri, loaded: () => call("result", loaded) };
    });
}
