import { expect, test } from "vitest";
import { COMPANY, owner, setCoverage } from "../../../test-support/records/money";
import { ENTRIES } from "../../../test-support/server/billed-company";
import { openBillingPhone } from "../../../test-support/server/billing-phone";
import { json, type SendMode } from "../../field-protocol/checks";
import { FieldError } from "../../field-protocol/field-error";
import { FinancialError } from "../../money-book/financial-error";
import type { RetainedSender } from "../../requests/retained-journal";
import { PendingFieldFinancialRequest } from "./billing-service";
import { createFieldFinancialService } from "./financial-service";
import { createPreviewBillingService } from "./preview-money-services";

function coverage(requestId: string): string {
  const command = setCoverage({ requestId, category: "toll", state: "not_applicable" });
  return json({ protocol: 1, companyId: COMPANY, command });
}
const send = (service: RetainedSender, bytes: string, mode: SendMode = "post") =>
  service.send(bytes, owner.userId, owner.userId, mode);

test("a money request is posted while no other is open, or if it was committed before", async () => {
  const { company, finance, billing, keep } = await openBillingPhone();
  await send(finance, coverage("coverage-1"));
  const receipt = json(await company.request("receipt"));
  await keep("billing", receipt);

  expect(await send(finance, coverage("coverage-1"))).toMatchObject({ status: "committed" });
  await expect(send(finance, coverage("coverage-2"))).rejects.toThrow("conflict");
  expect(await send(finance, coverage("coverage-2"), "result")).toEqual({ status: "not_found" });
  expect(await send(billing, receipt)).toMatchObject({ status: "committed" });
});

test.each(["operation", "billing"] as const)(
  "nothing new is prepared while a request of the %s journal is open",
  async (protocol) => {
    const { company, deps, reads, readers, keep } = await openBillingPhone();
    const receipt = await company.request("receipt");
    const admits: boolean[] = [];
    const intent = { view: "expense", sourceId: "expense-1", action: "review" };
    const finance = createFieldFinancialService({
      ...deps,
      server: {
        send: async () => ({ status: "not_found" }),
        async prepare(_sourceId, admit) {
          admits.push(admit);
          return intent;
        },
      },
    });
    expect(await finance.prepare("report-2")).toEqual(intent);
    expect(await readers.companyMoney()).toMatchObject({ pending: false, companyId: COMPANY });
    expect(await reads.directory()).toMatchObject({ pending: null, trips: [{ id: "trip-1" }] });
    expect((await reads.preview(receipt)).bytes).toBe(json(receipt));

    await keep(protocol, protocol === "billing" ? json(receipt) : coverage("coverage-1"));
    await finance.prepare("report-2");
    expect(admits).toEqual([true, false]);
    expect(await readers.companyMoney()).toEqual({ pending: true });
    expect(await reads.directory()).toMatchObject({ pending: protocol, trips: [{ id: "trip-1" }] });
    const refusal = new PendingFieldFinancialRequest(protocol);
    await expect(reads.context(ENTRIES.receipt.intent)).rejects.toEqual(refusal);
    await expect(reads.preview(receipt)).rejects.toEqual(refusal);
  },
);

test("a refusal has the same form on this phone as from the hosted server", async () => {
  const { company, deps, reads } = await openBillingPhone();
  const verify = () => Promise.reject(new FieldError("conflict"));
  const charge = json(await company.request("charge"));
  const refused = send(createPreviewBillingService({ ...deps, verify }), charge);
  await expect(refused).rejects.toEqual(new FinancialError("conflict"));
  company.desk.lease = null;
  await expect(reads.directory()).rejects.toEqual(new FinancialError("forbidden"));
});
