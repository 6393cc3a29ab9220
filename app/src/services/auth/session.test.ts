/*
 * Runs the account session end to end against a local gateway that is started for each test, with
 * a test clock, a real session file and a secure store that a test can make fail. `start` builds
 * one launch of the app. Launches within a test share the gateway, the clock and the file, so a
 * later one finds what an earlier one left. Requests go through `send`, which logs their paths,
 * unless a test passes another `fetch`. Refusals and delays are arranged on the gateway before the
 * call that should meet them, and tokens are aged with `clock.advance`.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { GatewayError, isTransient } from "#main/services/gateway/errors.ts";
import { deferred } from "#main/shared/async.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import { signInErrorText } from "#page/lib/settings/settings-nav/sign-in-words.ts";
import { type AccountSessionDeps, configureManagedAuth } from "./session.ts";
import { createSessionStore } from "./session-store.ts";

const MINUTE = 60_000;
const folder = testFolder();
let clock: TestClock;
let gateway: Gateway;
let requests: string[];
beforeEach(async () => {
  clock = createTestClock();
  // The gateway runs on the same clock as the app, so one `advance` ages a token on both sides.
  gateway = await startGateway({ clock, paceMs: 0 });
  requests = [];
});
afterEach(() => gateway.close());

/**
 * The path is logged before the request goes out, so a refused or stalled request counts too.
 * "/v1/auth/refresh" is logged as "auth/refresh".
 */
const send: AccountSessionDeps["fetch"] = (address, init) => {
  requests.push(new URL(address).pathname.replace("/v1/", ""));
  return fetch(address, init);
};

/** Simulates one launch. A second call on the same folder simulates a restart. */
function start(over: Partial<AccountSessionDeps> = {}, secureStore = createTestSecureStore("ada")) {
  const ended: string[] = [];
  const auth = configureManagedAuth({
    config: {
      apiOrigin: gateway.origin,
      siteOrigin: gateway.origin,
      stagingGate: null,
      clientVersion: "1.0.0",
      platform: "darwin",
    },
    store: createSessionStore(folder("session.bin"), secureStore),
    fetch: send,
    openExternal: asPerson("ada@ottervale.example"),
    clock,
    // Collects the reasons, so that a test can tell a session that ended once from one that ended
    // twice or not at all.
    onEnded: (why) => void ended.push(why),
    onRestored: () => {},
    onUpdateRequired: () => {},
    ...over,
  });
  return { auth, ended };
}

/** A browser whose user signs in immediately. */
function asPerson(email: string) {
  // Does the site's part: it grants a code bound to the challenge and port in the address, then
  // calls the app's local listener with that code and the unchanged state.
  return async (address: string) => {
    const { searchParams: asked } = new URL(address);
    const port = Number(asked.get("port"));
    const account = gateway.accounts.accountOf(email);
    const code = gateway.accounts.grantCode(account, asked.get("challenge") ?? "", port);
    await fetch(`http://127.0.0.1:${port}/callback?code=${code}&state=${asked.get("state")}`);
  };
}

test("a browser sign-in survives a restart, and a sign-out revokes it", async () => {
  const first = start();
  expect(first.auth.status()).toEqual({ signedIn: false, email: null });
  const codes: string[] = [];
  const answer = await first.auth.signIn(({ confirmCode }) => codes.push(confirmCode));
  expect(answer).toEqual({ ok: true, email: "ada@ottervale.example" });
  // One sign-in shows one code, of four characters, without the digits 0 and 1.
  expect(codes).toEqual([expect.stringMatching(/^[A-Z2-9]{4}$/)]);
  // The token's prefix in plain text would mean that the file was written unsealed.
  expect(readFileSync(folder("session.bin"), "utf8")).not.toContain("otr_");

  const next = start();
  expect(next.auth.status()).toEqual({ signedIn: true, email: "ada@ottervale.example" });
  expect(await next.auth.accountId()).toBe(gateway.accounts.accountOf("ada@ottervale.example").id);
  // Reads the token before the sign-out deletes the file, to check at the end that the gateway
  // refuses it.
  const { refreshToken = "" } =
    createSessionStore(folder("session.bin"), createTestSecureStore("ada")).load() ?? {};
  // The name starts with "session.bin." and ends in ".tmp", which is what `clear` looks for, so
  // the sign-out has to remove this file as well.
  writeFileSync(folder("session.bin.5e0c.tmp"), "a write that a crash cut off");
  await next.auth.signOut();
  expect(readdirSync(folder(""))).toEqual([]);
  expect(next.ended).toEqual(["signed-out"]);
  expect(await next.auth.getAccessToken()).toBeNull();
  expect(start().auth.status().signedIn).toBe(false);
  expect(() => gateway.accounts.refresh(refreshToken)).toThrow();
});

test("signs in with an e-mailed code, ignoring spaces", async () => {
  const { auth } = start();
  expect(await auth.emailStart("ada at home")).toMatchObject({ ok: false, error: "invalid_email" });
  expect(await auth.emailVerify("ada@ottervale.example", "12345")).toEqual({
    ok: false,
    error: "invalid_code",
  });
  // Both inputs above were refused without a request: "ada at home" has no "@", and "12345" has
  // five digits instead of six.
  expect(requests).toEqual([]);
  expect(await auth.emailStart(" ada@ottervale.example ")).toEqual({ ok: true });
  const code = gateway.accounts.mails[0]?.code ?? "";
  // A code 123456 is typed as "123 456 ", and `emailVerify` removes both spaces before it counts
  // the digits.
  const typed = `${code.slice(0, 3)} ${code.slice(3)} `;
  expect(await auth.emailVerify("ada@ottervale.example", typed)).toMatchObject({ ok: true });
  expect(await auth.emailStart("ada@ottervale.example")).toEqual({ ok: true });
});

test("the user is expected back from the browser or the mailbox for five minutes", async () => {
  const { auth } = start();
  const seen: boolean[] = [auth.isSigningIn()];
  await auth.signIn(() => seen.push(auth.isSigningIn()));
  await auth.signOut();
  seen.push(auth.isSigningIn());
  await auth.emailStart("ada@ottervale.example");
  await clock.advance(4 * MINUTE);
  seen.push(auth.isSigningIn());
  await clock.advance(MINUTE);
  // In order: before any sign-in, while the browser is open, after the sign-out, four minutes
  // after the mail, and five minutes after it. The third is false because a finished browser
  // sign-in resets the time. The last is false because the limit is exclusive: 300,000 ms is not
  // less than 300,000.
  expect([...seen, auth.isSigningIn()]).toEqual([false, true, false, true, false]);
});

test("ten concurrent calls with an expired token share one refresh", async () => {
  const { auth } = start();
  await auth.signIn();
  const client = auth.gateway() ?? expect.fail("signed out");
  await clock.advance(1_000); // So that the next token differs.
  // The gateway's clock is ahead, so the app still considers its token valid.
  for (const path of ["/v1/usage", "/v1/me/preferences"]) {
    // Each route gets five of the ten calls, so three are refused after 40 ms and two without a
    // delay. A late refusal concerns the old token, and must not start a second refresh when the
    // new one is already there.
    gateway.faults.arrange({ route: path, refuse: "token_expired", times: 3, delayMs: 40 });
    gateway.faults.arrange({ route: path, refuse: "token_expired", times: 2 });
  }
  requests = [];
  const calls = Array.from({ length: 10 }, (_, at) =>
    client.get(at % 2 ? "/v1/usage" : "/v1/me/preferences"),
  );
  await Promise.all(calls);
  expect(requests.filter((it) => it === "auth/refresh")).toHaveLength(1);
});

// The error code decides, not the HTTP status: the first two end the session and delete its file,
// and the others leave both for a later attempt.
test.each([
  { refuse: "invalid_grant", stays: false },
  { refuse: "account_closed", stays: false },
  { refuse: "forbidden_origin", stays: true }, // also a 403
  { refuse: "feature_unavailable", stays: true },
  { refuse: "rate_limited", stays: true },
])("a refresh refused with $refuse: still signed in is $stays", async ({ refuse, stays }) => {
  const { auth, ended } = start();
  await auth.signIn();
  // The access token lasts less than twenty minutes, so the next call has to refresh.
  await clock.advance(20 * MINUTE);
  gateway.faults.arrange({ route: "/v1/auth/refresh", refuse });
  // A session that stays rejects with the gateway's error, and one that ended resolves to null.
  // The catch turns both into a value to compare.
  const token = await auth.getAccessToken().catch((error: unknown) => error);
  expect(auth.status().signedIn).toBe(stays);
  expect(existsSync(folder("session.bin"))).toBe(stays);
  expect(ended).toEqual(stays ? [] : ["refused"]);
  if (stays) expect(token).toMatchObject({ code: refuse });
  else expect(token).toBeNull();
});

test("a session file that cannot be read for a moment delays a refresh, and never ends the session", async () => {
  const secureStore = createTestSecureStore("ada");
  const { auth, ended } = start({}, secureStore);
  await auth.signIn();
  await clock.advance(20 * MINUTE);
  const read = vi.spyOn(secureStore, "decryptString").mockImplementation(() => {
    throw new Error("the keychain is busy");
  });
  // Awaited only after the clock has moved, so that the pauses between attempts to read the file
  // can pass.
  const unread = auth.getAccessToken();
  await clock.advance(MINUTE);
  expect(await unread).toBeNull();
  expect([auth.status().signedIn, ended]).toEqual([true, []]);

  const delayed = auth.getAccessToken();
  // The keychain recovers while the second call is under way, so that same call has to deliver the
  // token.
  read.mockRestore();
  await clock.advance(MINUTE);
  expect(await delayed).toEqual(expect.any(String));
});

test("a session that a full disk kept from being written goes on, and is written at quit", async () => {
  const secureStore = createTestSecureStore("ada");
  const { auth, ended } = start({}, secureStore);
  await auth.signIn();
  await clock.advance(20 * MINUTE);
  // The gateway still renews the token. What fails is sealing the new one for the file, inside
  // `save`.
  const write = vi.spyOn(secureStore, "encryptString").mockImplementation(() => {
    throw new Error("ENOSPC");
  });
  const failure = await auth.getAccessToken().catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(GatewayError); // or its text would not be shown
  expect(isTransient(failure)).toBe(true); // or a call's notes would end
  await clock.advance(20 * MINUTE);
  await expect(auth.getAccessToken()).rejects.toThrow("Make room on the disk");
  expect([auth.status().signedIn, ended]).toEqual([true, []]);
  write.mockRestore();
  await auth.close();
  await clock.advance(20 * MINUTE);
  // A new launch has only the file, which holds no access token, so it must refresh with what
  // `close` wrote.
  expect(await start().auth.getAccessToken()).toEqual(expect.any(String));
});

test("a first sign-in on a full disk says why it failed", async () => {
  const secureStore = createTestSecureStore("ada");
  // An error while writing refuses the sign-in. Unavailable sealing does not: `save` then returns
  // false, and the session goes on without a file.
  vi.spyOn(secureStore, "encryptString").mockImplementation(() => {
    throw new Error("ENOSPC");
  });
  const { auth } = start({}, secureStore);
  const answer = await auth.signIn();
  expect(answer).toEqual({ ok: false, error: "session_unsaved" });
  expect(signInErrorText("session_unsaved")).toContain("Make room on the disk");
});

test("a sign-in that a full disk prevents leaves the current session as it was", async () => {
  const secureStore = createTestSecureStore("ada");
  const { auth, ended } = start({}, secureStore);
  await auth.signIn();
  // This client gets a token only while `session()` returns the very object it was made for. Its
  // request below therefore shows that the failed sign-in did not replace the session.
  const client = auth.gateway();
  const write = vi.spyOn(secureStore, "encryptString").mockImplementation(() => {
    throw new Error("ENOSPC");
  });
  await auth.emailStart("bob@ottervale.example");
  const code = gateway.accounts.mails.at(-1)?.code ?? "";
  const answer = await auth.emailVerify("bob@ottervale.example", code);
  expect(answer).toEqual({ ok: false, error: "session_unsaved" });
  expect(auth.status()).toEqual({ signedIn: true, email: "ada@ottervale.example" });
  expect(await client?.get("/v1/usage")).toMatchObject({ credits: {} });
  write.mockRestore();
  // Ada's access token has expired by now, so her refresh token has to be intact too.
  await clock.advance(20 * MINUTE);
  expect([await auth.getAccessToken(), ended]).toEqual([expect.any(String), []]);
});

test("a quit during a refresh waits for the new token, because the stored one is spent", async () => {
  const { auth } = start();
  await auth.signIn();
  await clock.advance(20 * MINUTE);
  gateway.faults.arrange({ route: "/v1/auth/refresh", delayMs: 60 });
  const spent = readFileSync(folder("session.bin"));
  // Not awaited, because `close` has to find the refresh still under way. The delay of 60 ms keeps
  // it there.
  void auth.getAccessToken();
  await auth.close();
  expect(readFileSync(folder("session.bin"))).not.toEqual(spent);
});

test("restores a session whose file could not be read at start-up", async () => {
  await start().auth.signIn();
  const secureStore = createTestSecureStore("ada");
  // `load` now returns null although `exists` is still true, so this launch has a session file
  // that it cannot open.
  const isUnlocked = vi.spyOn(secureStore, "isEncryptionAvailable").mockReturnValue(false);
  const onRestored = vi.fn();
  const { auth } = start({ onRestored }, secureStore);
  await clock.advance(2_000);
  expect(auth.status().signedIn).toBe(false);
  isUnlocked.mockReturnValue(true);
  // Nothing asks for a token here: the passing of time alone has to bring the session back.
  await clock.advance(20 * MINUTE);
  expect(auth.status()).toEqual({ signedIn: true, email: "ada@ottervale.example" });
  expect(onRestored).toHaveBeenCalledOnce();
});

test("retries a refresh whose response was lost", async () => {
  const { auth } = start();
  await auth.signIn();
  await clock.advance(20 * MINUTE);
  let lost = 0;
  const { auth: next } = start({
    fetch: async (address, init) => {
      // The gateway completes the first refresh before its answer is thrown away, so the retry
      // comes after the token has already been used once.
      const answer = await fetch(address, init);
      if (!address.endsWith("/refresh") || lost > 0) return answer;
      lost += 1;
      throw new TypeError("terminated");
    },
  });
  const token = next.getAccessToken();
  // Waits until the pause before the retry is set on the clock. Advancing sooner would pass the
  // time before there is anything to wake.
  await vi.waitFor(() => expect(clock.waiting).toBe(1));
  await clock.advance(1_000);
  expect(await token).toEqual(expect.any(String));
});

test("drops and revokes a refresh that completes after a sign-out", async () => {
  const { auth } = start();
  await auth.signIn();
  await clock.advance(20 * MINUTE);
  const given: string[] = [];
  const { accounts } = gateway;
  // Taken before the spy replaces the method, so that the mock can still call the real one.
  const refresh = accounts.refresh.bind(accounts);
  vi.spyOn(accounts, "refresh").mockImplementation((token) => {
    const answer = refresh(token);
    given.push(answer.refresh_token);
    return answer;
  });
  gateway.faults.arrange({ route: "/v1/auth/refresh", delayMs: 60 });
  const client = auth.gateway();
  // The catch is attached at once, because the call may reject while the sign-out is still
  // awaited.
  const call = client?.get("/v1/usage").catch((error: unknown) => error);
  await auth.signOut();
  expect(await call).toMatchObject({ code: "auth_required" });
  expect(auth.status()).toEqual({ signedIn: false, email: null });
  expect(existsSync(folder("session.bin"))).toBe(false);
  await vi.waitFor(() => {
    // One revoke is for the session that was signed out, and one for each token that the late
    // refresh handed out: two in all if one refresh completed.
    expect(requests.filter((it) => it === "auth/revoke")).toHaveLength(given.length + 1);
  });
});

test("never retries a call as the account that signed in later", async () => {
  const { auth } = start();
  await auth.signIn();
  // The delay holds back the refusal of Ada's call until Bob has signed in.
  gateway.faults.arrange({ route: "/v1/me/preferences", refuse: "token_expired", delayMs: 80 });
  const late = auth
    .gateway()
    ?.send("/v1/me/preferences", {
      method: "PATCH",
      json: () => ({ preferences: { userName: "Ada" } }),
    })
    .catch((error: unknown) => error);
  await auth.emailStart("bob@ottervale.example");
  const code = gateway.accounts.mails.at(-1)?.code ?? "";
  expect(await auth.emailVerify("bob@ottervale.example", code)).toMatchObject({ ok: true });
  // The client sees that the session is no longer its own and gets no new token, so the 401
  // reaches the caller.
  expect(await late).toMatchObject({ status: 401 });
  // A retry with Bob's token would have stored "Ada" in his preferences.
  expect(gateway.accounts.accountOf("bob@ottervale.example").preferences).toEqual({});
});

test("deletes only the confirmed account, even if another has signed in", async () => {
  const { auth } = start();
  // Even a check that accepts any id does not help here: without a token there is no id to check,
  // and no client to send with.
  expect(await auth.deleteAccount(() => true)).toMatchObject({ error: "auth_required" });
  await auth.signIn();
  const ada = gateway.accounts.accountOf("ada@ottervale.example");
  expect(await auth.deleteAccount((id) => id !== ada.id)).toEqual({
    ok: false,
    error: "other_account",
  });

  const bob = start({ openExternal: asPerson("bob@ottervale.example") }).auth;
  await clock.advance(20 * MINUTE); // the next request renews the token first
  // `deleteAccount` takes its client before it waits for the token. The sign-out falls into that
  // wait, so the client's session is over and the deletion is never sent.
  const overtaken = auth.deleteAccount(() => true);
  await auth.signOut();
  expect(await overtaken).toMatchObject({ error: "auth_required" });
  expect(requests).not.toContain("me/delete");

  await bob.signIn();
  expect(await bob.deleteAccount((id) => id !== ada.id)).toEqual({ ok: true, requested: true });
  expect(ada.state).toBe("open");
});

test("a stalled request to delete the account ends", async () => {
  const { auth } = start();
  await auth.signIn();
  gateway.faults.arrange({ route: "/v1/me/delete", delayMs: MINUTE });
  const limit = new AbortController();
  // Replaces the limit of 30 seconds with a signal that the test fires itself.
  const timeout = vi.spyOn(AbortSignal, "timeout").mockReturnValue(limit.signal);
  const answer = auth.deleteAccount(() => true);
  // The limit must strike a request that is already out, not one that was never sent.
  await vi.waitFor(() => expect(requests).toContain("me/delete"));
  limit.abort(new DOMException("too late", "TimeoutError"));
  expect(await answer).toMatchObject({ ok: false });
  timeout.mockRestore();
});

test("Cancel answers at once while the gateway stalls, and the late session is revoked", async () => {
  const stall = deferred<void>();
  const { auth } = start({
    fetch: async (address, init) => {
      const response = await send(address, init);
      // The exchange has reached the gateway by now, and only its answer is held back.
      await stall.promise;
      return response;
    },
  });
  const answer = auth.signIn();
  await vi.waitFor(() => expect(requests).toEqual(["auth/exchange"]));
  auth.cancelSignIn();
  expect(await answer).toEqual({ ok: false, error: "sign_in_cancelled" });
  // No revoke yet: the token to revoke is known only from the answer that is still held back.
  expect(requests).toEqual(["auth/exchange"]);
  stall.resolve();
  await vi.waitFor(() => expect(requests).toEqual(["auth/exchange", "auth/revoke"]));
  expect(auth.status().signedIn).toBe(false);
});

test("a Cancel right after the click on Sign in counts, and opens no browser", async () => {
  const openExternal = vi.fn();
  const { auth } = start({ openExternal });
  const answer = auth.signIn();
  // `signIn` sets `pending` before its first await, so there is something to cancel in the same
  // tick.
  auth.cancelSignIn();
  expect(await answer).toEqual({ ok: false, error: "sign_in_cancelled" });
  expect(openExternal).not.toHaveBeenCalled();
});

test("a second browser sign-in cancels the first", async () => {
  const addresses: string[] = [];
  // Only records the address and never calls back, so the first sign-in stays open until the
  // second cancels it.
  const { auth } = start({ openExternal: (address) => addresses.push(address) });
  const first = auth.signIn();
  await vi.waitFor(() => expect(addresses).toHaveLength(1));
  const second = auth.signIn();
  expect(await first).toEqual({ ok: false, error: "sign_in_cancelled" });
  await vi.waitFor(() => expect(addresses).toHaveLength(2));
  await asPerson("ada@ottervale.example")(addresses[1] ?? "");
  expect(await second).toMatchObject({ ok: true });
});

test("where nothing can be sealed nothing is written, and the session lasts as long as its first token", async () => {
  const open: SecureStore = { ...createTestSecureStore("ada"), isEncryptionAvailable: () => false };
  const { auth, ended } = start({}, open);
  expect(await auth.signIn()).toMatchObject({ ok: true });
  expect(existsSync(folder("session.bin"))).toBe(false);
  expect(await auth.getAccessToken()).toEqual(expect.any(String));
  await clock.advance(15 * MINUTE);
  expect(await auth.getAccessToken()).toBeNull();
  // No refresh token was stored, so the session cannot be renewed and ends with its access token.
  expect([auth.status().signedIn, ended]).toEqual([false, ["refused"]]);
});

test("the held client outlives a sign-out, and its token is never renewed", async () => {
  const { auth } = start();
  await auth.signIn();
  const held = await auth.gatewayHeld();
  gateway.faults.arrange({ route: "/v1/auth/revoke", cut: true });
  await auth.signOut();
  // The held client carries the token itself and does not look at the session. One from
  // `gateway()` would get no token after the sign-out.
  expect(await held?.get("/v1/usage")).toMatchObject({ credits: {} });
  await clock.advance(16 * MINUTE);
  requests = [];
  await expect(held?.get("/v1/usage")).rejects.toMatchObject({ code: "token_expired" });
  // There is no "auth/refresh": asked for a forced refresh, the held client gives null, so the
  // refusal goes to the caller.
  expect(requests).toEqual(["usage"]);
});

test("ignores a session file that is torn or sealed by another OS user", async () => {
  await start().auth.signIn();
  // Neither file may break the start: `load` turns failed unsealing into null, and the launch
  // comes up signed out.
  expect(start({}, createTestSecureStore("bob")).auth.status().signedIn).toBe(false);
  writeFileSync(folder("session.bin"), "half");
  expect(start().auth.status().signedIn).toBe(false);
});
