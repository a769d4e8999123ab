import type { ActorFacts } from "../../src/money-book/model/snapshots";
import { fullCompany, idOf } from "../server/full-company";
import { membership } from "../sign-in/sign-in";
import { createConnectedWorkspace } from "./connected-workspace";

/** Opens the connected build for somebody of a company that has only just begun. */
export async function openNewWorkspace(role: ActorFacts["role"]) {
  const workspace = await createConnectedWorkspace();
  return { workspace, ...(await workspace.enter(role)) };
}

/** Opens the connected build for somebody of a company at the end of its pilot. */
export async function openFullWorkspace(role: ActorFacts["role"]) {
  const workspace = await createConnectedWorkspace();
  const { driverIds, phone, company } = workspace;
  while (driverIds.length < 50) driverIds.push(idOf(`driver ${driverIds.length}`));
  const companyId = String(membership(role).company_id);
  await company.takeOver(
    await fullCompany({ companyId, ownerId: idOf("owner"), driverIds, endsAt: phone.clock.now() }),
  );
  return { workspace, ...(await workspace.enter(role)) };
}
