import type { FieldState } from "../../field-protocol/state";

/** A company's field work, with the digest and the length of its stored text. */
export interface ProvenState {
  readonly state: FieldState;
  readonly sha256: string;
  readonly length: number;
}

/** The field work of companies that one server process has read and proven, so that it need not be read again. */
export interface ProvenStates {
  find(companyId: string): ProvenState | undefined;
  keep(proven: ProvenState): void;
}

/** Records take about as much memory as their text. A company at its limits has some six million characters. */
const MOST_CHARACTERS = 40_000_000;

/**
 * Keeps the companies that were asked for last. An entry can be outdated, or was never committed: whoever uses it
 * has the database compare it with the stored text.
 */
export function createProvenStates(most = MOST_CHARACTERS): ProvenStates {
  /** The one asked for last comes last. */
  const byCompany = new Map<string, ProvenState>();
  let characters = 0;

  function forget(companyId: string) {
    characters -= byCompany.get(companyId)?.length ?? 0;
    byCompany.delete(companyId);
  }

  function keep(proven: ProvenState) {
    const { companyId } = proven.state;
    forget(companyId);
    byCompany.set(companyId, proven);
    characters += proven.length;
    for (const oldest of byCompany.keys()) {
      if (characters <= most) return;
      forget(oldest);
    }
  }

  return {
    keep,
    find(companyId) {
      const proven = byCompany.get(companyId);
      if (proven) keep(proven);
      return proven;
    },
  };
}
