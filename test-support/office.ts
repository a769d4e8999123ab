import type { DeviceStore } from "../src/field/device-store-port";
import { SETUP } from "./dispatch";
import { fieldState } from "./field";
import { openFieldPhone } from "./field-phone";
import { createFieldStore, createServiceDeps } from "./field-server";
import { COMPANY } from "./money";

/** An office user and their phone, at a company with its setup list and no trip yet. */
export async function openDispatchOffice() {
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
