import { json } from "../../field-protocol/checks";
import type { DispatchRequest } from "../../field-protocol/dispatch/dispatch-messages";
import { ensure } from "../../field-protocol/field-error";
import {
  createFieldDispatchService as createServerDispatchService,
  type DispatchServiceDeps,
} from "../../field-server/dispatch-service";
import type { SyntheticFault } from "../../field-server/ports";
import {
  createFieldDispatchService,
  type DispatchServicePorts,
  type OfficeDispatchService,
} from "./dispatch-service";

export interface PreviewDispatchService extends OfficeDispatchService {
  /** Has the next post meet this fault. */
  arm(fault: SyntheticFault): void;
}

/** The dispatch of preview builds: the company's server is on this phone, in the same store. */
export function createPreviewDispatchService(
  deps: DispatchServiceDeps & Pick<DispatchServicePorts, "store">,
): PreviewDispatchService {
  const { store, now, driver } = deps;
  const server = createServerDispatchService(deps);
  const lease: DispatchServicePorts["lease"] = {
    capture: server.current,
    check(held, request, drivers = []) {
      server.check(held, request);
      for (const known of drivers) {
        ensure(json(driver(held.companyId, known.id)) === json(known), "forbidden");
      }
    },
  };
  const dispatchServer = {
    ...server,
    preview: (request: DispatchRequest) => server.preview(request, ["alike", "alikeTruck", "openMoney"]),
  };
  return { ...createFieldDispatchService({ store, server: dispatchServer, lease, now }), arm: server.arm };
}
