import { expect, test } from "vitest";
import { createTrip, dispatch, dispatchReceipt } from "../../../test-support/records/dispatch";
import { reviewOf, uuid } from "../../../test-support/records/field";
import { at, cashDriver, office, owner } from "../../../test-support/records/money";
import { openDispatchingCompany } from "../../../test-support/server/dispatching-company";
import { json } from "../../field-protocol/checks";
import { createPreviewDispatchService } from "./preview-dispatch-service";

const TOO_LATE_MS = 400 * 86_400_000;
const plan = dispatch(createTrip(1, { workDate: "2027-03-02" }));
const other = dispatch(createTrip(2, { workDate: "2027-03-02" }), { requestId: uuid(901) });

async function openOffice() {
  const { phone, joined, deps, desk } = await openDispatchingCompany();
  const phoneRead = { begins: () => {} };
  const pending: typeof phone.store.pending = (...asked) => {
    phoneRead.begins();
    return phone.store.pending(...asked);
  };
  const clock = { now: Date.parse(at(0)) };
  const store = joined({ ...phone.store, pending });
  const service = createPreviewDispatchService({ ...deps, store, now: () => clock.now });
  return { service, phone: phone.store, phoneRead, desk, clock };
}

test("what the phone doesn't admit is posted only when the server has committed it already", async () => {
  const { service, phone, clock } = await openOffice();
  const review = json(reviewOf());
  const committed = await service.send(plan, "post");
  await phone.retainReview(office, review, () => {});
  expect(await service.directory()).toMatchObject({ pending: { review } });
  for (const refused of [
    service.send(other, "post"),
    service.preview(other),
    service.retain(other),
    service.retain(plan),
  ]) {
    await expect(refused).rejects.toThrow("conflict");
  }
  expect(await service.send(plan, "post")).toEqual(committed);
  expect(await service.send(other, "result")).toEqual({ status: "not_found" });

  await phone.discardReview(office, review, () => {});
  clock.now += TOO_LATE_MS;
  await expect(service.send(other, "post")).rejects.toThrow("invalid");
  expect(await service.send(plan, "post")).toEqual(committed);
  expect(await service.send(other, "result")).toEqual({ status: "not_found" });
});

test("a kept request may be sent also after its day has passed, and is kept until its own receipt", async () => {
  const { service, phone, clock } = await openOffice();
  await service.retain(plan);
  expect(await service.original()).toEqual(plan);
  clock.now += TOO_LATE_MS;
  await expect(service.send(other, "post")).rejects.toThrow("conflict");
  expect(await service.send(plan, "post")).toMatchObject({ status: "committed" });

  for (const foreign of [dispatchReceipt(other), dispatchReceipt(plan, owner)]) {
    await expect(service.complete(plan, foreign)).rejects.toThrow("invalid");
  }
  await expect(service.complete(other, dispatchReceipt(other))).rejects.toThrow("conflict");
  await expect(service.discard(other)).rejects.toThrow("conflict");
  expect(await service.original()).toEqual(plan);
  await service.complete(plan, dispatchReceipt(plan));
  expect(await phone.pending(office)).toMatchObject({ dispatch: null });
});

test("a list whose drivers changed while the phone was read is not shown", async () => {
  const { service, desk, phoneRead } = await openOffice();
  expect((await service.directory()).drivers).toEqual([cashDriver()]);
  phoneRead.begins = () => {
    desk.drivers = [cashDriver({ label: "R. Cruz" })];
  };
  await expect(service.directory()).rejects.toThrow("forbidden");
  desk.lease = null;
  await expect(service.original()).rejects.toThrow("forbidden");
});
