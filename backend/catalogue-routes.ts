import { randomUUID } from "node:crypto";
import { requireTeam } from "../src/app-api/team-error";
import {
  isSameSave,
  catalogueList,
  catalogueWrite,
  type CatalogueSaveRequest,
} from "../src/catalogue/catalogue-records";
import { applyCatalogueSave } from "../src/catalogue/catalogue-rules";
import { companyOf, type ApiContext, type CompanyApi } from "./company-access";
import { bodyOf, pageOf, parametersOf } from "./requests";

const MOST_RECORDS = 5000;

/** Customers, sites, trucks and materials. Each save is applied once, and its result can be asked for ever after. */
export function addCatalogueRoutes(api: CompanyApi): void {
  const { routes } = api;

  async function askedSave(context: ApiContext) {
    const { company, actor } = companyOf(context, api, ["owner", "office"]);
    const input: unknown = await bodyOf(context);
    const write = catalogueWrite(company.id, input);
    const stored = company.catalogueResults.get(write.request);
    requireTeam(!stored || isSameSave(catalogueWrite(company.id, stored.input), write), "conflict");
    return { company, actor, input: input as CatalogueSaveRequest, write, stored };
  }

  routes.get("/companies/:company/catalogue", (context) => {
    const { company } = companyOf(context, api, ["owner", "office"]);
    const query = catalogueList(company.id, parametersOf(context));
    const records = Array.from(company.catalogue.values()).filter(({ kind }) => kind === query.kind);
    return context.json(pageOf(records, query));
  });

  routes.post("/companies/:company/catalogue", async (context) => {
    const { company, actor, input, write, stored } = await askedSave(context);
    if (stored) return context.json(stored.result);
    const records = Array.from(company.catalogue.values());
    const record = applyCatalogueSave(write, records, randomUUID, { mostRecords: MOST_RECORDS });
    company.catalogue.set(record.id, record);
    const result = { recordId: record.id, version: record.version };
    const { userId, companyId } = actor;
    company.catalogueResults.set(write.request, { userId, companyId, input, result });
    return context.json(result);
  });

  routes.post("/companies/:company/catalogue/result", async (context) =>
    context.json((await askedSave(context)).stored ?? null),
  );
}
