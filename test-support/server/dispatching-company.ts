import type { DeviceStore } from "../../src/field/device-store-port";
import { openFieldPhone } from "../phone/field-phone";
import { SETUP } from "../records/dispatch";
import { fieldState } from "../records/field";
import { COMPANY } from "../records/money";
import { createFieldStore, createServiceDeps } from "./field-server";

/** An office user and their phone, at a company with its setup list and no trip yet. */
export async function openDispatchingCompany() {
  const company = await createFieldStore({ state: fieldState([]) });
  await company.store.setup.transaction(
    COMPANY,
    (_tx, state) => ({ result: null, next: { records: SETUP, state: { ...state, revision: 1 } } }),
    () => {},
  );
  const phone = openFieldPhone();
  await phone.store.initialize();

  /** The company's store and the phone's as one, as preview builds have it. */
  const joined = ({ dispatch, pending, admit }: Pick<DeviceStore, "dispatch" | "pending" | "admit">) => ({
    ...company.store,
    dispatch,
    financial: { ...company.store.financial, pending, admit },
  });
  return { company, phone, joined, ...createServiceDeps(company) };
}
