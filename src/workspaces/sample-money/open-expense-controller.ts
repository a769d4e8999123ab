import { database, withEncryptedTransaction } from "../../storage/lab-database";
import { createExpenseController } from "./expense-controller";
import { verifyExpensePhotos } from "./expense-photos";
import { expenseCompany } from "./fixtures";
import { sqlExpensePort } from "./sql-expense-port";

/** Opens the sample company's book on this phone, for one screen. */
export const openExpenseController = () =>
  createExpenseController(
    sqlExpensePort(
      expenseCompany,
      async () => (await database()).db,
      withEncryptedTransaction,
      verifyExpensePhotos,
    ),
  );
