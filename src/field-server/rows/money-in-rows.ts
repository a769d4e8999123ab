import type { MoneyStorage } from "../store/server-store";
import { addCompany } from "./add-company";
import { createFieldFinancialRows } from "./financial-rows";

/** The hosted server's way, which phones have no use for: their builds leave it out. */
export const MONEY_IN_ROWS: MoneyStorage = { create: createFieldFinancialRows, addCompany };
