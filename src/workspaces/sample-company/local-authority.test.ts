/*
 * Takes every workspace account through password and authenticator against the local authority,
 * and checks what each may then see. Other tests go through refused sign-ins and the ways in which
 * a token ends. Each authority made here has a clock and a list of sign-outs of its own, so a
 * token can be shown to one that knows nothing of the other's sign-outs.
 */
import { expect, test } from "vitest";
import { createClock } from "../../../test-support/clock";
import { sessionFromToken } from "../../session/session-token";
import { workspaceAccounts, workspaceCompanies, type WorkspaceAccount } from "./accounts";
import { createLocalCompanyAuthority } from "./local-authority";

const settings = { workspacePassword: "plain-fern", workspaceAuthenticatorCode: "482905" };
/**
 * The third account is skipped. The added record type tells the compiler that all six places are
 * filled.
 */
const [owner, office, , driver, revoked, secondDriver] = workspaceAccounts as WorkspaceAccount[] &
  Record<0 | 1 | 2 | 3 | 4 | 5, WorkspaceAccount>;
const [first, second] = workspaceCompanies.map(({ id }) => id) as [string, string];

function createAuthority(audience?: string) {
  const clock = createClock();
  const authority = createLocalCompanyAuthority({ settings, now: clock.now, ...(audience && { audience }) });
  const { port } = authority;
  const signin = ({ email }: WorkspaceAccount, password = "plain-fern") =>
    port.signin({ kind: "email", value: email, password });
  return {
    clock,
    authority,
    signin,
    // Goes the whole way to a session of level aal2: password, factor, challenge, code. The
    // password alone gives only aal1.
    async proven(account: WorkspaceAccount, code = "482905") {
      const session = await signin(account);
      const [factor] = await port.inspect(session);
      return port.verify(session, factor!.id, await port.challenge(session, factor!.id), code);
    },
  };
}

test("each account lists its own companies, and acts in no other", async () => {
  const { authority, proven } = createAuthority();
  for (const account of workspaceAccounts) {
    const { token, userId } = await proven(account);
    const listed = authority.companies(token).map(({ company_id: id, role }) => [id, role]);
    expect(listed).toEqual(account.companies.map((place) => [workspaceCompanies[place]!.id, account.role]));
    // No company has the id "north", so it must be refused to every account. The revoked account
    // has an empty list and is refused all three.
    for (const companyId of [first, second, "north"]) {
      const authorize = () => authority.authorize(token, companyId);
      if (listed.some(([id]) => id === companyId))
        expect(authorize()).toEqual({ companyId, userId, role: account.role, active: true, aal: "aal2" });
      else expect(authorize).toThrow("forbidden");
    }
  }
  expect(revoked.companies).toEqual([]);
  expect(authority.drivers(first).map(({ id }) => id)).toEqual([driver.id, secondDriver.id]);
  expect(authority.driver(second, driver.id)).toMatchObject({ label: "Sample Driver", companyId: second });
  // The second driver works for the first company alone, and the office account is a driver
  // nowhere. Both give null.
  expect(authority.driver(second, secondDriver.id)).toBeNull();
  expect(authority.driver(first, office.id)).toBeNull();
});

test("without the right password, and then the right code, nobody gets anywhere", async () => {
  const { authority, signin, proven } = createAuthority();
  await expect(signin(owner, "quorbelin")).rejects.toThrow("rejected");
  // An unknown address with the right password is refused in the same words as a wrong password.
  await expect(signin({ ...owner, email: "nobody@one.ph" })).rejects.toThrow("rejected");
  await expect(proven(owner, "482906")).rejects.toThrow("rejected");
  const session = await signin(owner);
  await expect(authority.port.challenge(session, "another")).rejects.toThrow("rejected");
  // The token is valid after the password, but both calls ask for the authenticator first.
  expect(() => authority.companies(session.token)).toThrow("mfa_required");
  expect(() => authority.authorize(session.token, first)).toThrow("mfa_required");
});

test("a token holds for an hour, until its sign-out, and in its own workspace alone", async () => {
  const here = createAuthority();
  const elsewhere = createAuthority("another workspace");
  const session = await here.proven(owner);
  const other = await here.proven(owner);
  // Both were made in the same millisecond.
  expect(session.token).not.toBe(other.token);
  // Only the audience differs here, and that is enough to refuse the token.
  expect(() => elsewhere.authority.companies(session.token)).toThrow("expired");

  // The token still holds after the app was started anew.
  expect(createAuthority().authority.companies(session.token)).toHaveLength(2);

  await here.authority.port.logout(session);
  expect(() => here.authority.companies(session.token)).toThrow("expired");
  // A sign-out checks its token like any other call, so a second one finds it already ended.
  await expect(here.authority.port.logout(session)).rejects.toThrow("expired");

  // One millisecond before the hour the other token still holds, although the first was signed
  // out. The end is counted in whole seconds, so this exact limit needs a clock that starts on a
  // full second.
  here.clock.advance(3_599_999);
  expect(here.authority.companies(other.token)).toHaveLength(2);
  here.clock.advance(1);
  expect(() => here.authority.companies(other.token)).toThrow("expired");

  const [header, payload] = other.token.split(".");
  const foreign = sessionFromToken([header, payload, "signature"].join("."));
  // The new authority has seen no sign-out and its clock has not moved on. Only the changed last
  // part can be the reason for the refusal.
  await expect(createAuthority().authority.port.inspect(foreign)).rejects.toThrow("expired");
  // Text that can't be read as a token fails while it is parsed, before any check of its end.
  expect(() => here.authority.companies("no token")).toThrow("unknown");
});
