import type { ApiClientOptions } from "../app-api/api-client";
import { TeamError } from "../app-api/team-error";
import { createTeamHttpClient } from "../team/team-client";
import type { BackupCodePort } from "./session-records";

export interface HostedBackupCodesOptions extends Omit<ApiClientOptions, "getToken"> {
  newRequestId(): string;
}

/** Backup codes from the app API. A call whose answer was lost is never repeated: each has a request id of its own. */
export function createHostedBackupCodes({
  newRequestId,
  ...options
}: HostedBackupCodesOptions): BackupCodePort {
  const clientOf = (token: string) => createTeamHttpClient({ ...options, getToken: async () => token });

  return {
    async issue(token) {
      const issuing = clientOf(token).write("issue_backup_codes", null, { requestId: newRequestId() });
      return (await unlessRefused(issuing))?.codes ?? null;
    },
    async use(token, code) {
      const using = clientOf(token).write("use_backup_code", null, { requestId: newRequestId(), code });
      return (await unlessRefused(using))?.status ?? "refused";
    },
  };
}

/** Null for what the server refused to do. Every other failure passes on. */
async function unlessRefused<Reply>(writing: Promise<Reply>): Promise<Reply | null> {
  try {
    return await writing;
  } catch (failure) {
    const isRefusal =
      failure instanceof TeamError &&
      (failure.reason === "forbidden" || failure.reason === "invalid_request");
    if (isRefusal) return null;
    throw failure;
  }
}
