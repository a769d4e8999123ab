import { json, type Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { DispatchOriginals } from "../device-store-port";
import { readDispatchOriginal } from "../journals/dispatch-original";
import { requireFieldWorkAdmission } from "../journals/work-admission";
import type { DeviceDatabase } from "./device-database";

export function createDispatchOriginals({ read, write }: DeviceDatabase, digest: Digest): DispatchOriginals {
  /** Deletes the kept request, which must be exactly this one. */
  const release: DispatchOriginals["complete"] = async (owner, bytes, check) => {
    await write(async (connection) => {
      check();
      const original = await readDispatchOriginal(connection, owner, digest);
      ensure(original && json(original) === bytes, "conflict");
      await connection.execute("DELETE FROM field_dispatch_originals WHERE company_id = ? AND user_id = ?", [
        owner.companyId,
        owner.userId,
      ]);
      check();
    });
    check();
  };

  return {
    original: (owner, check) => read((connection) => readDispatchOriginal(connection, owner, digest), check),

    async retain(owner, bytes, check) {
      await write(async (connection) => {
        check();
        await requireFieldWorkAdmission(connection, owner, digest, { protocol: "dispatch", bytes });
        await connection.execute(
          "INSERT INTO field_dispatch_originals (company_id, user_id, bytes, sha256) VALUES (?, ?, ?, ?)",
          [owner.companyId, owner.userId, bytes, await digest(bytes)],
        );
        // If the request couldn't be read again, its user could never settle it, nor do any other work.
        await readDispatchOriginal(connection, owner, digest);
        check();
      });
      check();
    },

    complete: release,
    discard: release,
  };
}
