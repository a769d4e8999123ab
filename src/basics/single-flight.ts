export interface SingleFlight {
  busy(): boolean;
  /** Runs the operation, or answers undefined at once while another one runs. */
  run<Result>(operation: () => Promise<Result>): Promise<Result> | undefined;
}

/** One operation at a time: what is asked meanwhile is refused, never queued. */
export function createSingleFlight(): SingleFlight {
  let busy = false;

  async function runAlone<Result>(operation: () => Promise<Result>): Promise<Result> {
    busy = true;
    try {
      return await operation();
    } finally {
      busy = false;
    }
  }

  return {
    busy: () => busy,
    run: (operation) => (busy ? undefined : runAlone(operation)),
  };
}
