import type { Fetcher } from "../src/app-api/http-request";
import { createFieldFront } from "../src/field-server/hosted/field-front";
import type { Accounts } from "./accounts";
import { openFieldServer } from "./open-field-server";
import { createPhotoStorage } from "./photo-storage";
import type { PostgresDatabase } from "./postgres";
import { newSecret } from "./secrets";
import session from "./session.json";

/** Gives companies their place on the field server, as this software's makers do for a hosted one. */
const OPERATOR = "operator@pantrova.example";

export interface FieldServicesOptions {
  database: PostgresDatabase;
  accounts: Accounts;
  /** Reaches this backend under the names of the hosted sign-in service and storage. */
  fetch: Fetcher;
  now(): number;
}

/** The companies' field server and the storage of their photos, as they are hosted. */
export function createFieldServices({ database, accounts, fetch, now }: FieldServicesOptions) {
  const { authUrl: url, publishableKey } = session;
  const server = openFieldServer({ database, provider: { url, publishableKey }, fetch, now });

  return {
    front: createFieldFront(server),
    photos: createPhotoStorage({ database, accounts, publishableKey, now }),

    async onboard(companyId: string) {
      const operator = accounts.byContact(OPERATOR) ?? (await accounts.create(OPERATOR, newSecret()));
      await database.begin((query) =>
        query("INSERT INTO company_private.operators (user_id) VALUES ($1) ON CONFLICT DO NOTHING", [
          operator.id,
        ]),
      );
      const signIn = Object.assign(accounts.signIn(operator), { aal: "aal2" as const });
      const { access_token: token } = await accounts.grant(signIn);
      await server.onboard(token, companyId);
      accounts.end(signIn);
    },
  };
}
