import { refuseAsMoney } from "../../field-protocol/money-refusal";
import {
  createFieldBillingReads as createServerBillingReads,
  type BillingReadsDeps,
} from "../../field-server/money/billing-reads";
import {
  createFieldBillingService as createServerBillingService,
  type BillingServiceDeps,
} from "../../field-server/money/billing-service";
import type { FinancialHistoryDeps } from "../../field-server/money/financial-history";
import { createFieldFinancialReaders as createServerReaders } from "../../field-server/money/financial-readers";
import {
  createFieldFinancialService as createServerFinancialService,
  type FinancialServiceDeps,
} from "../../field-server/money/financial-service";
import type { RetainedSender } from "../../requests/retained-journal";
import { createFieldBillingReads, createFieldBillingService } from "./billing-service";
import { createFieldFinancialReaders, createFieldFinancialService } from "./financial-service";
import type { MoneyPorts } from "./money-work";

/** In preview builds the company's server is on this phone, and uses the same store as the phone's own requests. */
type Shared<Deps> = Deps & Pick<MoneyPorts<unknown>, "store">;

export function createPreviewFinancialService(deps: Shared<FinancialServiceDeps>) {
  const server = refusingAsHosted(createServerFinancialService(deps));
  return createFieldFinancialService({ ...deps, server });
}

export function createPreviewFinancialReaders(deps: Shared<FinancialHistoryDeps>) {
  return createFieldFinancialReaders({ ...deps, server: createServerReaders(deps) });
}

export function createPreviewBillingService(deps: Shared<BillingServiceDeps>) {
  return createFieldBillingService({ ...deps, server: refusingAsHosted(createServerBillingService(deps)) });
}

export function createPreviewBillingReads(deps: Shared<BillingReadsDeps>) {
  return createFieldBillingReads({ ...deps, server: createServerBillingReads(deps) });
}

/** Turns the server's refusals into those of the money protocol: only after these can a request be given up. */
function refusingAsHosted<Service extends RetainedSender>(service: Service): Service {
  return { ...service, send: (...message) => service.send(...message).catch(refuseAsMoney) };
}
