/*
 * Puts requests and changes that must be refused to the hosted field server and its database, and
 * checks both the answer and what is left behind. Many tests take company.rows() before and after,
 * since a right status alone would not show that nothing was stored. Handwritten HTTP requests
 * carry malformed ids, tokens and bodies just as they are, while phones, servers without HTTP and
 * plain SQL reach the cases in which timing or stored data matters. Spies on the console separate
 * ordinary refusals from failures of the server.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import session from "../backend/session.json";
import { json } from "../src/field-protocol/checks";
import type { FieldDownload } from "../src/field-protocol/download";
import type { PostgresBegin } from "../src/field-server/postgres/postgres-sql";
import { dispatch } from "../test-support/records/dispatch";
import { deliveryClaim, expenseClaim, reviewOf, sealed, uuid } from "../test-support/records/field";
import { firstPlans, TRIP } from "../test-support/records/first-plans";
import { recordDriverCash, recordReceipt } from "../test-support/records/money";
import { copyTemplate } from "./databases";
import { downloadTrips, openHostedCompany, photoFile, type HostedPhone } from "./hosted-company";

test("what nobody may ask is refused for good, writes nothing, and leaves the server at work", async () => {
  const company = await openHostedCompany();
  const { backend, companyId, clock } = company;
  // The spy still prints, so an unexpected error can be read as well as counted.
  const log = vi.spyOn(console, "error");
  const office = await company.phoneOf(company.office);
  const driver = await company.phoneOf(company.driver);
  const ended = await company.phoneOf(company.office);
  // This token was properly granted. Only its sign-in is over.
  backend.accounts.end(ended.signIn);
  const own = json({ protocol: 1, companyId });
  // JSON allows spaces after a value, so a body with these added stays valid and can be refused
  // for its size alone.
  const long = " ".repeat(300_000);
  const before = await company.rows();

  // Left alone, the defaults make a request that is answered with 200, so a refusal comes from
  // what its row changes. An empty token stays empty, because a default replaces only undefined.
  async function statusOf(
    { operation = "inbox", id = companyId, token = office.token as string | undefined, method = "POST" },
    body: BodyInit = own,
  ) {
    // The id and the operation go in unescaped, so that rows can send an encoded slash, NUL or
    // line break.
    const address = `${session.apiOrigin}/functions/v1/field/v1/companies/${id}/field/${operation}`;
    // An empty token leaves the authorization header out altogether.
    const headers = {
      "content-type": "application/json",
      ...(token && { authorization: `Bearer ${token}` }),
    };
    // A GET request may not have a body, and fetch wants `duplex` for a body that is a stream.
    const init = { method, headers, ...(method === "POST" && { body, duplex: "half" }) };
    return (await backend.fetcher(address, init)).status;
  }
  expect(await statusOf({})).toBe(200);
  // An unknown operation gets 400 even without a token, while a known one without a token gets
  // 403, so the operation is judged first. The bytes 34, 255, 34 are a quoted string that is not
  // UTF-8. The streamed body has no length known beforehand, yet must meet the same limit as the
  // string.
  const refusals: [status: number, ...Parameters<typeof statusOf>][] = [
    [403, { token: "" }],
    [403, { token: "a.b.c" }],
    [403, { token: `${office.token}x` }],
    [403, { token: ended.token }],
    [403, { id: uuid(1) }],
    [403, { id: "north" }],
    [403, { id: `..%2F${companyId}` }],
    [403, { id: "%00" }],
    [400, { operation: "everything" }],
    [400, { operation: "constructor" }],
    [400, { operation: "%0Aa line of its own", token: "" }],
    [400, { operation: "inbox/all" }],
    [400, { method: "GET" }],
    [400, {}, ""],
    [400, {}, "{"],
    [400, {}, "[]"],
    [400, {}, Uint8Array.of(34, 255, 34)],
    [413, {}, own + long],
    [413, {}, new Blob([own, long]).stream()],
    [400, { operation: "proof" }],
    [400, { operation: "financial-prepare" }],
    [400, { operation: "error-report" }],
    [400, { operation: "cost-read" }],
    [
      400,
      { operation: "intake", token: driver.token },
      json({ protocol: 1, companyId, bytes: "{", sha256: "" }),
    ],
  ];
  // The request stands on both sides of the comparison, so that a failure shows which row it was.
  for (const [status, ...asked] of refusals)
    expect([asked, await statusOf(...asked)]).toEqual([asked, status]);
  expect(await company.rows()).toEqual(before);
  // The request that was answered at the start is answered again, so no refusal has harmed the
  // server.
  expect(await statusOf({})).toBe(200);
  // One hour later, the very token that has just been answered with 200 is refused.
  clock.advance(3_600_000);
  expect(await statusOf({})).toBe(403);
  expect(log).not.toHaveBeenCalled();
  log.mockRestore();
});

test("whatever stands in place of an id or a reference, no operation fails over it or writes anything", async () => {
  const company = await openHostedCompany();
  const { backend, companyId } = company;
  const log = vi.spyOn(console, "error");
  // Warnings are muted and not counted here. Only console.error would mean a failure.
  const refusals = vi.spyOn(console, "warn").mockImplementation(() => {});
  const office = await company.phoneOf(company.owner);
  // The plans are stored first, so that requests naming TRIP find a real trip and get as far as
  // the odd value beside it.
  for (const plan of firstPlans(company)) await office.dispatch.send(plan, "post");
  const before = await company.rows();

  const own = { protocol: 1, companyId };
  const page = { page: 0, snapshot: null, from: null, to: null };
  // The parameter is typed `never` so that it fits any field, whatever type that field wants. The
  // other fields are filled in as usual, so that the odd value is what each operation has to deal
  // with.
  const requestsWith = (id: never): Record<string, object> => ({
    proof: { sourceId: id, photoId: id },
    "delivery-review": reviewOf({ companyId, requestId: id, claimId: id }),
    "delivery-result": reviewOf({ companyId, requestId: id }),
    "dispatch-preview": dispatch(
      { kind: "assign-trip", tripId: id, expectedVersion: 1, driverId: id },
      { companyId },
    ),
    "dispatch-send": dispatch(
      { kind: "assign-trip", tripId: TRIP, expectedVersion: 2, driverId: id },
      { companyId },
    ),
    "dispatch-result": { ...firstPlans(company)[0], requestId: id },
    "financial-prepare": { sourceId: id, admit: true },
    "financial-send": {
      ...own,
      command: recordDriverCash({ driverId: company.driver.id, reference: id }),
    },
    "financial-result": { ...own, command: recordDriverCash({ requestId: id }) },
    "cost-read": { ...own, view: "trip", sourceId: id },
    "money-read": { ...own, view: "driver-cash", sourceId: id },
    "context-read": { ...own, view: "expense", sourceId: id, action: "review" },
    "history-read": { ...own, ...page, view: "customer", subjectId: id },
    "billing-context": { ...own, intent: { kind: "record-charges", sourceId: id } },
    "billing-preview": { ...own, command: recordReceipt({ customerId: id }) },
    "billing-send": { ...own, command: recordReceipt({ customerId: id }) },
    "billing-result": { ...own, command: recordReceipt({ requestId: id }) },
  });
  const failed: unknown[] = [];
  // These are text that Postgres can't store (NUL), half of a surrogate pair, a path, a piece of
  // SQL, a name found on every ordinary object, a very long string, and values that aren't strings
  // at all.
  const hostile = [
    "a\0b",
    "\ud800",
    "../../etc/passwd",
    "' OR 1=1 --",
    "__proto__",
    "x".repeat(1e5),
    {},
    [[]],
    -1,
  ];
  for (const id of hostile) {
    // Nine values for seventeen operations make 153 requests.
    for (const [operation, request] of Object.entries(requestsWith(id as never))) {
      const address = `${session.apiOrigin}/functions/v1/field/v1/companies/${companyId}/field/${operation}`;
      const headers = { authorization: `Bearer ${office.token}` };
      // JSON.stringify writes a lone surrogate as an escape, so it arrives in a body that is
      // itself valid UTF-8.
      const body = JSON.stringify(request);
      const { status } = await backend.fetcher(address, { method: "POST", headers, body });
      // Any status below 500 will do, for some of these values may be answered as simply not
      // found. Failures are collected, so one run shows them all, and the value is cut to 20
      // characters because one of them has 100,000.
      if (status >= 500) failed.push([operation, json(id).slice(0, 20), status]);
    }
  }
  expect(failed).toEqual([]);
  expect(await company.rows()).toEqual(before);
  expect(log).not.toHaveBeenCalled();
  log.mockRestore();
  refusals.mockRestore();
});

test("a member of one company reaches nothing of another", async () => {
  const company = await openHostedCompany();
  const office = await company.phoneOf(company.office);
  const other = uuid(7);
  // The other company has its place on the server, so the refusals below can't be put down to its
  // absence. The snapshot comes afterwards and includes whatever this stored.
  await company.backend.onboard(other);
  const before = await company.rows();
  const [plan] = firstPlans(company);
  const request = json({ protocol: 1, companyId: other, command: recordReceipt() });
  const review = { protocol: 1, companyId: other, requestId: uuid(1), claimId: "report-1" };
  const asked: [operation: string, body: string][] = [
    ["dispatch-send", json({ ...plan, companyId: other })],
    ["billing-send", request],
    [
      "delivery-review",
      json({ ...review, expectedVersion: 1, viewedPhotoIds: [], exceptionReason: "No photo" }),
    ],
    ["cost-read", json({ protocol: 1, companyId: other, view: "trip", sourceId: "trip-1" })],
  ];
  for (const [operation, body] of asked) {
    // The address names the member's own company, where the token is good, and only the body names
    // the other. The two must be compared for the request to be refused.
    const address = `${session.apiOrigin}/functions/v1/field/v1/companies/${company.companyId}/field/${operation}`;
    const headers = { authorization: `Bearer ${office.token}` };
    const reply = await company.backend.fetcher(address, { method: "POST", headers, body });
    expect([operation, reply.status]).toEqual([operation, 403]);
  }
  expect(await company.rows()).toEqual(before);
});

test("who leaves while a request is under way leaves nothing written", async () => {
  const company = await openHostedCompany();
  const { backend, companyId, database } = company;
  const office = await company.phoneOf(company.office);
  const plans = firstPlans(company);
  // The last plan is held back, to be the request during which somebody leaves.
  const last = plans.pop()!;
  for (const plan of plans) await office.dispatch.send(plan, "post");

  /** Suspends somebody as soon as the server has written what was asked. */
  const suspending =
    (userId: string): PostgresBegin =>
    (body) =>
      database.begin((query) =>
        body(async (text, parameters) => {
          // The suspension runs in a transaction of its own and commits while the server's is
          // still open. The member had every right when the request began, so the server has to
          // look again before it commits.
          const result = await query(text, parameters);
          // This hangs on how the server words its statement. If the text began otherwise, nobody
          // would be suspended and the test would fail at the first expectation.
          if (text.startsWith("UPDATE field_server ")) await suspend(userId);
          return result;
        }),
      );
  const suspend = (userId: string) =>
    database.begin((query) =>
      query("UPDATE company_private.members SET status = 'suspended' WHERE user_id = $1", [userId]),
    );

  const before = await company.rows();
  const suspended = await company
    .createServer({ begin: suspending(company.office.id) })
    .request(office.token, companyId);
  // The state had already been updated inside the transaction, so the equal rows below show that
  // it was rolled back.
  await expect(suspended.dispatch.send(last, "post")).rejects.toThrow("forbidden");
  expect(await company.rows()).toEqual(before);
  // Asking only for the result is refused too, because the suspension itself was committed.
  await expect(office.dispatch.send(last, "result")).rejects.toThrow("forbidden");

  const owner = await company.phoneOf(company.owner);
  // This request is opened before the driver is suspended, and so starts from members that are out
  // of date by the time it sends.
  const early = await company.createServer().request(owner.token, companyId);
  await suspend(company.driver.id);
  // Only a driver was suspended. The owner has lost no right, and must not be told so.
  await expect(early.dispatch.send(last, "post")).rejects.toThrow("unavailable");
  // A request opened after the suspension meets a plan that no longer fits the company, which is a
  // conflict and not a passing fault.
  await expect(owner.dispatch.send(last, "post")).rejects.toThrow("conflict");
  expect(await company.rows()).toEqual(before);
  // Somebody who is suspended remains a member, so there are still three.
  expect(backend.companies.get(companyId)!.members.size).toBe(3);
});

test("whatever makes the server unavailable is named in its log, and nothing of the company", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warnings.mockRestore());
  const company = await openHostedCompany();
  const { backend, database } = company;
  const office = await company.phoneOf(company.office);
  for (const plan of firstPlans(company)) await office.dispatch.send(plan, "post");

  // Each key is the name that the log line must contain, and its function brings the fault about.
  // The faults are not undone: the altered payload is still there when the drivers are added, and
  // the line must name driversOf all the same. Fifty more beside the sample company's one driver
  // make 51.
  const faults: Record<string, () => unknown> = {
    authority: () => backend.failNext("unavailable", "/auth/v1/user"),
    readFieldState: () =>
      database.run("UPDATE field_private.field_server SET payload = replace(payload, 'Sand', 'Gold')"),
    // Adds more drivers than a company may have, as was possible before the database refused them.
    driversOf: () =>
      database.run(`ALTER TABLE company_private.members DISABLE TRIGGER USER;
        INSERT INTO company_private.members (company_id, user_id, role, status)
        SELECT company_id, gen_random_uuid(), 'driver', 'active'
        FROM company_private.members, generate_series(1, 50) WHERE role = 'owner'`),
  };
  for (const [place, disturb] of Object.entries(faults)) {
    // Clearing first makes sure that the line read below belongs to this fault.
    warnings.mockClear();
    await disturb();
    // The request is expected to fail. Its error is dropped because the log is what counts here.
    await office.dispatch.directory().catch(() => {});
    const [line] = warnings.mock.calls.map((said) => said.join(" "));
    expect(line).toMatch(new RegExp(`^field request unavailable dispatch-directory at .*${place}`));
    // The line must stay a single line and show no stored text, company id or token. 'Gold' is the
    // word that the second fault writes into the payload.
    expect(line).not.toMatch(new RegExp(`\\n|Gold|Taguig|${company.companyId}|${office.token}`));
  }
});

test("nothing makes a 51st active driver, who would shut out the whole company", async () => {
  // No backend is started, so the limit has to be kept by the database itself.
  const database = await copyTemplate();
  onTestFinished(database.end);
  // The user's id is made from n alone, so the same number gives the same person again. The upsert
  // of 60 and the replacement of driver 1 below depend on that.
  const add = (from: number, to: number, role = "driver", status = "active", company = uuid(1)) =>
    `INSERT INTO company_private.members SELECT '${company}', uuid_in(md5(n::text)::cstring), '${role}', '${status}'
     FROM generate_series(${from}, ${to}) n`;
  const update = (change: string, where: string) =>
    `UPDATE company_private.members SET ${change} WHERE ${where}`;
  const refusal = `Company ${uuid(1)} can't have more than 50 active drivers.`;

  // The statement fails as a whole and leaves no rows, so the next one starts from none and can
  // add 49.
  await expect(database.run(add(1, 51))).rejects.toThrow(refusal);
  await database.run(add(1, 49));
  // Two are added at once, and neither transaction sees the other's driver. Only one place is left.
  const atOnce = await Promise.allSettled(
    [50, 51].map((n) =>
      database.begin(async (query) => {
        await query(add(n, n), []);
        // The pause keeps the first transaction open after its insert, so that the second starts
        // its own insert before the first has committed.
        await query("SELECT pg_sleep(0.2)", []);
      }),
    ),
  );
  // Either one may win, so the outcomes are sorted before they are compared.
  expect(atOnce.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);

  // The company now has its 50. Somebody suspended, somebody in the office and a driver of another
  // company are still let in, since none of them counts.
  await database.run(add(60, 60, "driver", "suspended"));
  await database.run(add(61, 61, "office"));
  await database.run(add(62, 62, "driver", "active", uuid(5)));
  // These are the four ways in which a row that didn't count could start to: by its status, its
  // role, its company, or an insert that turns into an update.
  for (const change of [
    update("status = 'active'", "status = 'suspended'"),
    update("role = 'driver'", "role = 'office'"),
    update(`company_id = '${uuid(1)}'`, `company_id = '${uuid(5)}'`),
    `${add(60, 60)} ON CONFLICT (company_id, user_id) DO UPDATE SET status = 'active'`,
  ]) {
    await expect(database.run(change)).rejects.toThrow(refusal);
  }
  // Whoever is there can be renamed, and replaced.
  await database.run(update("name = 'Ben'", "role = 'driver'"));
  // Suspending one driver frees the place that the new one takes, 50 - 1 + 1 = 50, so both pass in
  // one run.
  await database.run(
    `${update("status = 'suspended'", "user_id = uuid_in(md5('1')::cstring)")}; ${add(70, 70)}`,
  );
});

test("a driver whose name was left empty has none, and closes nothing", async () => {
  const company = await openHostedCompany();
  const owner = await company.phoneOf(company.owner);
  // A name of blanks alone counts as empty too.
  for (const name of ["", " \t"]) {
    await company.database.begin((query) =>
      query("UPDATE company_private.members SET name = $1 WHERE role = 'driver'", [name]),
    );
    // Without a name, the label falls back to the role and the phone number, and both directories
    // must give the same one.
    const drivers = [{ id: company.driver.id, label: "Driver · +639000000002" }];
    expect(await owner.dispatch.directory()).toMatchObject({ drivers });
    expect(await owner.readers.directory()).toMatchObject({ drivers });
  }
});

test("whoever was invited again with a new number is told from their earlier account, for trips and money", async () => {
  const company = await openHostedCompany();
  const { members } = company.company;
  const again = await company.backend.accounts.create("+639000000009", "password");
  // Both accounts get the same name, so only the last four digits of their numbers can tell them
  // apart.
  for (const { id } of [company.driver, again])
    members.set(id, { role: "driver", status: "active", name: "Ben Reyes" });
  // The sign-in comes after the change of members, because signInPhone also saves the backend.
  const owner = await company.phoneOf(company.owner);
  for (const { drivers } of [await owner.dispatch.directory(), await owner.readers.directory()] as {
    drivers: { label: string }[];
  }[]) {
    expect(drivers.map(({ label }) => label).sort()).toEqual(["Ben Reyes (…0002)", "Ben Reyes (…0009)"]);
  }
});

test("companies are given their place by operators alone, once, whatever the letters of their id", async () => {
  const company = await openHostedCompany();
  const { backend, database } = company;
  const owner = await company.phoneOf(company.owner);
  // The id contains letters, since one of digits alone would be the same in capitals.
  const id = "abcdef00-0000-4000-8000-000000000001";
  const onboard = async (companyId: string) => {
    const address = `${session.apiOrigin}/functions/v1/field/v1/companies/${companyId}/onboard`;
    const headers = { authorization: `Bearer ${owner.token}` };
    const reply = await backend.fetcher(address, { method: "POST", headers });
    return [reply.status, await reply.json()] as unknown;
  };
  expect(await onboard(id)).toEqual([403, { error: "forbidden" }]);
  // The owner keeps the same token, so being an operator is looked up when the request is made,
  // not when the token is granted.
  await database.begin((query) =>
    query("INSERT INTO company_private.operators (user_id) VALUES ($1)", [owner.userId]),
  );
  expect(await onboard(id)).toEqual([200, { fieldRows: "added" }]);
  // In capitals it is still the same company, so no second place is made.
  expect(await onboard(id.toUpperCase())).toEqual([200, { fieldRows: "already present" }]);
  expect(await onboard("north")).toEqual([400, { error: "invalid" }]);
});

test("an app that fails without end fills no disk, and silences nobody else", async () => {
  const company = await openHostedCompany();
  const report = { appVersion: "1", screen: "/", message: "Lost", stack: "" };
  const driver = await company.phoneOf(company.driver);
  const office = await company.phoneOf(company.office);
  const kept: unknown[] = [];
  // The first 100 reports are kept. The 101st and 102nd are answered with false and don't throw.
  for (let n = 0; n < 102; n += 1) kept.push(await driver.reportError(report));
  expect(kept).toEqual([...Array(100).fill(true), false, false]);
  // The office's report is still kept, so the driver's count is not that of the whole company.
  expect(await office.reportError(report)).toBe(true);
});

test("a server without photo storage takes in what has no photos", async () => {
  const company = await openHostedCompany();
  const office = await company.phoneOf(company.office);
  for (const plan of firstPlans(company)) await office.dispatch.send(plan, "post");
  const { token, userId } = await company.phoneOf(company.driver);
  // createServer gives no option for photo storage unless a test adds one.
  const { intake } = await company.createServer().request(token, company.companyId);
  const [download] = await intake.download(company.companyId, token);
  const send = (evidence: readonly object[]) => {
    // Both claims are the same but for their evidence, so the photo alone decides between them.
    const claim = { ...expenseClaim(download!, 1), evidence } as ReturnType<typeof expenseClaim>;
    return intake.intake(company.companyId, token, sealed(claim), "post");
  };
  await expect(send([photoFile(1).photo])).rejects.toThrow("unavailable");
  expect(await send([])).toMatchObject({ receipt: { userId } });
});

test("photos are stored under one's own name, and read by those whose role may", async () => {
  const company = await openHostedCompany();
  const { backend, companyId } = company;
  const office = await company.phoneOf(company.office);
  for (const plan of firstPlans(company)) await office.dispatch.send(plan, "post");
  const driver = await company.phoneOf(company.driver);
  const { photo, bytes } = photoFile(1);

  const colleague = await backend.accounts.create("+639000000009", "password");
  company.company.members.set(colleague.id, { role: "driver", status: "active" });
  const phones = {
    driver,
    colleague: await company.phoneOf(colleague, "aal1"),
    office,
    "office without authenticator": await company.phoneOf(company.office, "aal1"),
    owner: await company.phoneOf(company.owner),
    "owner without authenticator": await company.phoneOf(company.owner, "aal1"),
  };
  // `init` is spread last, so headers passed in it would replace all of these, the token included.
  const ask = (phone: HostedPhone, path: string, init: RequestInit = {}) =>
    backend.fetcher(`${session.apiOrigin}/storage/v1/object/${path}`, {
      headers: {
        apikey: session.publishableKey,
        authorization: `Bearer ${phone.token}`,
        "content-type": photo.mime,
      },
      ...init,
    });

  const own = `${companyId}/${driver.userId}`;
  // A path must be company, user, report and photo, with the driver's own id in second place. The
  // refused ones name another user or company, have a part too many or too few, or hide a space or
  // a slash in an encoded part. One photo may lie under two reports.
  const paths = {
    [`${own}/report-1/${photo.id}`]: true,
    [`${own}/report-2/${photo.id}`]: true,
    [`${companyId}/${office.userId}/report-1/${photo.id}`]: false,
    [`${uuid(7)}/${driver.userId}/report-1/${photo.id}`]: false,
    [`${own}/report-1/${photo.id}/more`]: false,
    [`${own}/${photo.id}`]: false,
    [`${own}/report%201/${photo.id}`]: false,
    [`${own}/..%2F${office.userId}/${photo.id}`]: false,
  };
  for (const [path, may] of Object.entries(paths)) {
    const reply = await ask(driver, `field-evidence/${path}`, { method: "POST", body: bytes });
    expect([path, reply.ok]).toEqual([path, may]);
  }
  // A phone that has lost the answer to an upload looks whether the photo is there.
  const looked = [`${own}/report-1/${photo.id}`, `${own}/report-9/${photo.id}`];
  // Trailing spaces leave the JSON as it is and only bring the body to 4,000 characters.
  const body = json({ expiresIn: 1, paths: looked }).padEnd(4000);
  const links = await ask(driver, "sign/field-evidence", { method: "POST", body });
  // A photo that isn't there gives null in its place, in the order asked, and doesn't fail the
  // whole reply.
  expect(await links.json()).toMatchObject([{ signedURL: expect.any(String) }, { signedURL: null }]);

  const [download] = (await downloadTrips(driver)) as [FieldDownload];
  // These reports belong to the two uploads that were let through above.
  const reports = [deliveryClaim(download, 1), expenseClaim(download, 2)];
  for (const report of reports) {
    const wire = sealed({ ...report, evidence: [photo] });
    await driver.intake.intake(companyId, driver.token, wire, "post");
  }
  const readers: Record<string, string[]> = {};
  for (const { sourceId, kind } of reports) {
    const path = `authenticated/field-evidence/${own}/${sourceId}/${photo.id}`;
    readers[kind] = [];
    for (const [name, phone] of Object.entries(phones)) {
      if ((await ask(phone, path)).ok) readers[kind].push(name);
    }
  }
  // A delivery's photo is open to the office with or without an authenticator, an expense's only
  // with one. The owner needs one for both. A colleague who also drives sees neither.
  expect(readers).toEqual({
    delivery: ["driver", "office", "office without authenticator", "owner"],
    expense: ["driver", "office", "owner"],
  });

  company.company.members.get(company.driver.id)!.status = "suspended";
  // The member was changed in memory, so it has to be saved before the storage can go by it. The
  // driver's token is still the old one.
  await backend.save();
  expect((await ask(driver, `authenticated/field-evidence/${own}/report-1/${photo.id}`)).ok).toBe(false);
  // Their reports stay: the office still has to know whose they are.
  expect(await phones.office.dispatch.directory()).toMatchObject({
    drivers: [{ id: colleague.id }],
    former: [{ id: company.driver.id }],
  });
});

test("the database tells about people to the field server alone, and only through its functions", async () => {
  const { database, companyId } = await openHostedCompany();
  const ask = (role: string, table: string) =>
    database.begin(async (query) => {
      // LOCAL ends the role with the transaction, so it doesn't stay on the connection for later
      // queries.
      await query(`SET LOCAL ROLE ${role}`, []);
      return (await query(`SELECT * FROM ${table}`, [])).rows.length;
    });
  // A function call can stand where a table does, so `ask` serves for both.
  const drivers = `field_private.field_drivers('${companyId}')`;
  expect(await ask("field_server", drivers)).toBe(1);
  await expect(ask("authenticated", drivers)).rejects.toThrow("permission denied");
  for (const table of ["company_private.members", "company_private.error_reports", "auth.sessions"]) {
    await expect(ask("field_server", table)).rejects.toThrow("permission denied");
    await expect(ask("authenticated", table)).rejects.toThrow("permission denied");
  }

  // Finds functions that run with their owner's rights and that everybody may call, or that don't
  // fix their search_path. A function without settings has a null proconfig, which makes the
  // comparison null, and IS NOT TRUE catches that as well.
  const unsafe = await database.begin((query) =>
    query(
      `SELECT oid::regprocedure::text AS name FROM pg_catalog.pg_proc WHERE prosecdef
        AND (has_function_privilege('public', oid, 'EXECUTE') OR ('search_path=""' = ANY (proconfig)) IS NOT TRUE)`,
      [],
    ),
  );
  // The rows are compared, not counted, so a failure names the functions.
  expect([...unsafe.rows]).toEqual([]);
});
