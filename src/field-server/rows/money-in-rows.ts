import type { MoneyStorage } from "../store/server-store";
import { addCompany } from "./add-company";
import { createFieldFinancialRows } from "./financial-rows";

/** How the hosted server stores money books. Phones never do: only the server imports this file. */
export const MONEY_IN_ROWS: MoneyStorage = { create: createFieldFinancialRows, addCompany };
