/**
 * NAME     session: the signed-in account's session
 * PURPOSE  Refreshes tokens once for all callers. Tokens never reach a page.
 * SCOPE    configureManagedAuth, created once by the composition root. Callers get a client from `gateway()` at each
 *          use.
 * NOTES    The access token is kept in memory only. The epoch identifies a session: a response from an earlier epoch
 *          is dropped and its tokens are revoked.
 */
import { createHash, randomBytes, randomInt } from "node:crypto";
import type {
  AccountAnswer,
  AccountRefusal,
  EmailStartAnswer,
  SignInAnswer,
} from "#bridge/types/account.ts";
import {
  createGatewayClient,
  type Fetch,
  type GatewayClient,
} from "#main/services/gateway/client.ts";
import type { GatewayConfig } from "#main/services/gateway/config.ts";
import { GatewayError, unreachable } from "#main/services/gateway/errors.ts";
import { checkAvailability } from "#main/services/gateway/region.ts";
import type { EmailVerifyRequest, ExchangeRequest } from "#main/services/gateway/wire.ts";
import { deferred, sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { startDesktopSignIn } from "./browser-sign-in.ts";
import type { KeptSession, SessionStore } from "./session-store.ts";

const log = createLog("auth");

/** Version of the sign-up terms that setup shows. */
const TERMS_VERSION = "2026-01";
/** A token is refreshed this long before it expires. */
const REFRESH_EARLY_S = 30;
const REFRESH_TIMEOUT_MS = 10_000;
const REVOKE_TIMEOUT_MS = 3_000;
/** For each request of a sign-in. Without it, a stalled connection would keep the user waiting for minutes. */
const SIGN_IN_TIMEOUT_MS = 30_000;
/**
 * Delay before retrying a refresh whose response was lost. Short, or the gateway would treat the spent token as
 * stolen.
 */
const REFRESH_AGAIN_MS = 500;
/** Delays between reads of a session file that did not open at start-up, as when the keychain is still locked. */
const RESTORE_WAITS_MS = [1_000, 5_000, 30_000, 120_000, 600_000];
/**
 * Delays between reads of a session file that did not open for a refresh, as while another program holds it. Without
 * a token the request would count as signed out, which ends a call's notes and drops dictated speech.
 */
const REREAD_WAITS_MS = [100, 400, 1_500];
/** A user who has gone to the browser or the mailbox to sign in is expected back for this long. */
const EXPECTED_BACK_MS = 300_000;
/**
 * Sent as a `GatewayError` without a status: its text is shown to the user, and a running call or dictation waits for
 * it to pass.
 */
const UNWRITTEN = {
  code: "session_unsaved",
  message: "Your sign-in couldn’t be saved. Make room on the disk, then try again.",
} as const;
const TOKEN_LIFE_S = 900;
const FIRST_EPOCH = 1;
const MIN_TOKEN_LIFE_S = 60;
const MAX_ADDRESS = 320;

export interface AccountSessionDeps {
  config: Pick<
    GatewayConfig,
    "apiOrigin" | "siteOrigin" | "stagingGate" | "clientVersion" | "platform"
  >;
  store: SessionStore;
  fetch: Fetch;
  /** Opens an address in the default browser. */
  openExternal: (address: string) => unknown;
  clock: Pick<Clock, "now" | "after">;
  /** Called when the user signs out or the gateway ends the session. */
  onEnded: (why: "signed-out" | "refused") => void;
  /** Called when a session that could not be read at start-up has been read after all. */
  onRestored: () => void;
  /** Called when this build is too old, with the minimum version ("x.y.z") or null. */
  onUpdateRequired: (minClient: string | null) => void;
}

export interface AccountSession {
  /** Synchronous; makes no request. */
  status(): { signedIn: boolean; email: string | null };
  /** True while the session that was stored at start-up has not opened yet, and nobody has signed in since. */
  isUnread(): boolean;
  /**
   * Returns null when signed out or when the stored session cannot be read now. Rejects on a temporary refresh
   * failure.
   */
  getAccessToken(options?: { forceRefresh?: boolean; refused?: string }): Promise<string | null>;
  /** Returns the account's id, for keying local data. It is not verified. Never rejects. */
  accountId(): Promise<string | null>;
  /** Increases with every sign-in and sign-out. */
  epoch(): number;
  /** Null when signed out. The client is bound to this session, so do not cache it. */
  gateway(): GatewayClient | null;
  /** Returns a client that keeps the current token, even after a sign-out, and never refreshes it. */
  gatewayHeld(): Promise<GatewayClient | null>;
  availability(): Promise<{ available: boolean | null }>;
  getUsage(): Promise<AccountAnswer>;
  /** Subscribes to the signed-in account's usage responses. Returns a function that unsubscribes. */
  onUsage(listener: (usage: AccountAnswer) => void): () => void;
  signIn(onPending?: (pending: { confirmCode: string }) => void): Promise<SignInAnswer>;
  cancelSignIn(): void;
  /** True for up to five minutes while the user signs in elsewhere: in the browser, or by fetching the emailed code. */
  isSigningIn(): boolean;
  emailStart(address: string): Promise<EmailStartAnswer>;
  emailVerify(address: string, otp: string): Promise<SignInAnswer>;
  signOut(): Promise<{ ok: true }>;
  setUpdateEmails(on: boolean): Promise<AccountAnswer>;
  /**
   * Deletes the signed-in account if `isTheOne` accepts its id. Otherwise sends nothing and returns "other_account".
   */
  deleteAccount(isTheOne: (accountId: string) => boolean): Promise<AccountAnswer>;
  /** Call at quit. Returns a promise if a refresh is under way: its answer must be stored before the app exits. */
  close(): Promise<void> | void;
}

const CANCELLED = { ok: false, error: "sign_in_cancelled" } as const;

interface OneTimeCode {
  code: string;
  verifier: string;
  port: number;
}

export function configureManagedAuth(deps: AccountSessionDeps): AccountSession {
  const { config, store, fetch, clock } = deps;
  const kept = store.load();
  let email = kept?.email ?? null;
  let signedIn = kept !== null;
  /** False when the refresh token could not be sealed: the session then ends with its access token. */
  let isStored = signedIn;
  /** A renewed session that could not be written, as on a full disk. The file has a spent token. */
  let unwritten: KeptSession | null = null;
  let epoch = FIRST_EPOCH;
  /** `until`: wall clock, ms. */
  let access: { token: string; until: number } | null = null;
  let refreshing: Promise<string | null> | null = null;
  /** The browser sign-in under way. */
  let pending: { cancel(): void } | null = null;
  /** When the user was last sent elsewhere to sign in. Wall clock, ms. */
  let sentAwayAt = -Infinity;
  let client: { epoch: number; gateway: GatewayClient } | null = null;
  const usageListeners = new Set<(usage: AccountAnswer) => void>();

  const clientWith = (
    tokenOf: (options: { forceRefresh?: boolean; refused?: string }) => Promise<string | null>,
  ): GatewayClient =>
    createGatewayClient({
      config,
      fetch,
      getAccessToken: tokenOf,
      onUpdateRequired: ({ minClient }) => deps.onUpdateRequired(minClient),
    });
  /** For routes that need no token. */
  const open = clientWith(async () => null);

  if (!kept && store.exists()) void restoreLater();

  async function restoreLater(): Promise<void> {
    const begun = epoch;
    for (const wait of RESTORE_WAITS_MS) {
      await sleep(clock, wait);
      if (epoch !== begun) return;
      const session = store.load();
      if (!session) continue;
      email = session.email;
      signedIn = isStored = true;
      attempt(deps.onRestored);
      return;
    }
  }

  // ---- tokens -------------------------------------------------------------------------------------------------------

  const readSession = () => unwritten ?? store.load();

  function clearSession(): void {
    unwritten = null;
    store.clear();
  }

  /** Throws if the new refresh token cannot be saved. Nothing else from the response is kept. */
  function accept(answer: unknown): string {
    const reply = isRecord(answer) ? answer : {};
    const { access_token: token, refresh_token: refreshToken, expires_in: life } = reply;
    if (typeof token !== "string" || !token) throw new Error("The sign-in answer has no token.");
    if (typeof reply["email"] === "string" && reply["email"]) email = reply["email"];
    // If sealing is unavailable, remove any earlier session so that it does not return at the next start.
    if (typeof refreshToken === "string") {
      try {
        isStored = store.save({ refreshToken, email });
      } catch (cause) {
        throw Object.assign(new GatewayError(0, UNWRITTEN.code, UNWRITTEN.message), { cause });
      }
      unwritten = null;
      if (!isStored) store.clear();
    }
    const seconds = typeof life === "number" && life > 0 ? life : TOKEN_LIFE_S;
    access = { token, until: clock.now() + Math.max(seconds, MIN_TOKEN_LIFE_S) * 1000 };
    signedIn = true;
    return token;
  }

  async function getAccessToken(
    options: { forceRefresh?: boolean; refused?: string } = {},
  ): Promise<string | null> {
    const { forceRefresh = false, refused } = options;
    const isFresh = access !== null && access.until - clock.now() > REFRESH_EARLY_S * 1000;
    const isRenewed = refused !== undefined && access?.token !== refused;
    if (access && isFresh && (!forceRefresh || isRenewed)) return access.token;
    if (refreshing) return refreshing;
    const session = readSession();
    if (!session && !(signedIn && isStored && store.exists())) {
      if (signedIn && !isStored) end("refused");
      return null;
    }
    const renewal = session ? renew(session.refreshToken, epoch) : renewOnceRead(epoch);
    const refresh = renewal.finally(() => {
      if (refreshing === refresh) refreshing = null;
    });
    refreshing = refresh;
    return refresh;
  }

  /** Resolves to null if the stored session still cannot be read. The next call tries again. */
  async function renewOnceRead(begun: number): Promise<string | null> {
    for (const wait of REREAD_WAITS_MS) {
      await sleep(clock, wait);
      if (epoch !== begun) return access?.token ?? null;
      const session = readSession();
      if (session) return renew(session.refreshToken, begun);
    }
    return null;
  }

  async function renew(refreshToken: string, begun: number): Promise<string | null> {
    try {
      const answer = await sendRefresh(refreshToken);
      if (epoch === begun) {
        // The stored token is spent by now. If the new one cannot be written, the next refresh still uses it.
        const renewed = isRecord(answer) ? answer["refresh_token"] : null;
        if (typeof renewed === "string") unwritten = { refreshToken: renewed, email };
        return accept(answer);
      }
      revokeTokensOf(answer);
    } catch (error) {
      if (epoch === begun) {
        if (!endsSession(error)) throw error;
        clearSession();
        end("refused");
        return null;
      }
    }
    return access?.token ?? null;
  }

  /** For a route that needs no token. Rejects with a `GatewayError`, also when the answer is late or lost. */
  async function postOpen(path: string, body: object, timeoutMs: number): Promise<unknown> {
    try {
      return await open.post(path, body, { auth: false, signal: AbortSignal.timeout(timeoutMs) });
    } catch (error) {
      if (error instanceof GatewayError) throw error;
      throw unreachable({ stage: "unknown" });
    }
  }

  async function sendRefresh(refreshToken: string): Promise<unknown> {
    const send = () =>
      postOpen("/v1/auth/refresh", { refresh_token: refreshToken }, REFRESH_TIMEOUT_MS);
    try {
      return await send();
    } catch (error) {
      if (!(error instanceof GatewayError) || error.stage !== "unknown") throw error;
      await sleep(clock, REFRESH_AGAIN_MS);
      return send();
    }
  }

  /** Revokes the tokens of a response that no longer belongs to any session. */
  function revokeTokensOf(answer: unknown): void {
    const token = isRecord(answer) ? answer["refresh_token"] : null;
    if (typeof token === "string") void revokeQuietly(token);
  }

  async function revokeQuietly(refreshToken: string): Promise<void> {
    const signal = AbortSignal.timeout(REVOKE_TIMEOUT_MS);
    await open
      .post("/v1/auth/revoke", { refresh_token: refreshToken }, { auth: false, signal })
      .catch(() => {});
  }

  function end(why: "signed-out" | "refused"): void {
    access = null;
    email = null;
    signedIn = false;
    try {
      deps.onEnded(why);
    } catch (error) {
      log.error("leaving the account failed:", error);
    }
  }

  // ---- signing in and out -------------------------------------------------------------------------------------------

  /** Exchanges the one-time code for a session, replacing any current one. */
  async function exchange(
    { code, verifier, port }: OneTimeCode,
    isCancelled = () => false,
  ): Promise<SignInAnswer> {
    const begun = epoch;
    const body: ExchangeRequest = { code, code_verifier: verifier, port };
    const answer = await postOpen("/v1/auth/exchange", body, SIGN_IN_TIMEOUT_MS);
    if (epoch !== begun || isCancelled()) {
      revokeTokensOf(answer);
      return CANCELLED;
    }
    const before = readSession();
    epoch += 1;
    refreshing = null;
    access = null;
    email = null;
    try {
      accept(answer);
    } catch (error) {
      revokeTokensOf(answer);
      email = before?.email ?? null;
      throw error;
    }
    sentAwayAt = -Infinity;
    if (before) void revokeQuietly(before.refreshToken);
    return { ok: true, email };
  }

  async function signIn(
    onPending?: (pending: { confirmCode: string }) => void,
  ): Promise<SignInAnswer> {
    pending?.cancel();
    let own: typeof pending = null;
    try {
      const flow = await startDesktopSignIn({
        siteOrigin: config.siteOrigin,
        platform: config.platform,
        openExternal: deps.openExternal,
      });
      pending?.cancel(); // Another flow may have started while the listener opened.
      let isCancelled = false;
      const cancelled = deferred<SignInAnswer>();
      pending = own = {
        cancel() {
          isCancelled = true;
          flow.cancel();
          cancelled.resolve(CANCELLED);
        },
      };
      sentAwayAt = clock.now();
      onPending?.({ confirmCode: flow.confirmCode });
      const code = await flow.result;
      // The user need not wait for the answer that is then dropped.
      return await Promise.race([exchange(code, () => isCancelled), cancelled.promise]);
    } catch (error) {
      return { ok: false, error: codeOf(error) };
    } finally {
      if (own && pending === own) {
        pending = null;
        sentAwayAt = -Infinity;
      }
    }
  }

  async function emailStart(typed: string): Promise<EmailStartAnswer> {
    const address = cleanAddress(typed);
    if (!address) return { ok: false, error: "invalid_email", retryAfter: null };
    try {
      await postOpen("/v1/auth/email/start", { email: address }, SIGN_IN_TIMEOUT_MS);
      sentAwayAt = clock.now();
      return { ok: true };
    } catch (error) {
      const retryAfter = error instanceof GatewayError ? error.retryAfter : null;
      return { ok: false, error: codeOf(error), retryAfter };
    }
  }

  async function emailVerify(typed: string, typedCode: string): Promise<SignInAnswer> {
    const address = cleanAddress(typed);
    if (!address) return { ok: false, error: "invalid_email" };
    const otp = typedCode.replace(/\s/g, "");
    if (!/^\d{6}$/.test(otp)) return { ok: false, error: "invalid_code" };
    const verifier = randomBytes(32).toString("base64url");
    const challenge = createHash("sha256").update(verifier).digest("base64url");
    const port = randomInt(1024, 65_536); // Nothing listens on it: it only binds the code to this request.
    const begun = epoch;
    try {
      const body: EmailVerifyRequest = {
        email: address,
        otp,
        challenge,
        port,
        terms_version: TERMS_VERSION,
      };
      const answer = await postOpen("/v1/auth/email/verify", body, SIGN_IN_TIMEOUT_MS);
      if (epoch !== begun) return CANCELLED;
      const code = isRecord(answer) ? answer["code"] : null;
      if (typeof code !== "string") return { ok: false, error: "sign_in_failed" };
      return await exchange({ code, verifier, port });
    } catch (error) {
      return { ok: false, error: codeOf(error) };
    }
  }

  async function signOut(): Promise<{ ok: true }> {
    const session = readSession();
    epoch += 1;
    refreshing = null;
    clearSession();
    pending?.cancel();
    end("signed-out");
    if (session) await revokeQuietly(session.refreshToken);
    return { ok: true };
  }

  // ---- clients, and what is asked of the account itself -------------------------------------------------------------

  function gateway(): GatewayClient | null {
    if (!signedIn) return null;
    if (client?.epoch === epoch) return client.gateway;
    const own = epoch;
    // A call that outlives its session must not be retried as the next account.
    const tokenOf: typeof getAccessToken = async (options) => {
      if (epoch !== own) return null;
      const token = await getAccessToken(options);
      return epoch === own ? token : null;
    };
    client = { epoch, gateway: clientWith(tokenOf) };
    return client.gateway;
  }

  async function asAccount(
    call: (gateway: GatewayClient) => Promise<unknown>,
    signedInClient = gateway(),
  ): Promise<AccountAnswer> {
    if (!signedInClient) return refusalOf(new GatewayError(401, "auth_required"));
    try {
      const answer = await call(signedInClient);
      return { ...(isRecord(answer) ? answer : {}), ok: true } as const;
    } catch (error) {
      return refusalOf(error);
    }
  }

  async function deleteAccount(isTheOne: (accountId: string) => boolean): Promise<AccountAnswer> {
    const own = gateway(); // Sends nothing once another session has begun.
    try {
      const token = await getAccessToken();
      const id = token && subjectOf(token);
      if (token && !(id && isTheOne(id))) return { ok: false, error: "other_account" };
    } catch (error) {
      return { ...refusalOf(error), stage: "connect" }; // At most the token refresh was sent.
    }
    return asAccount(
      (client) =>
        client.post("/v1/me/delete", {}, { signal: AbortSignal.timeout(SIGN_IN_TIMEOUT_MS) }),
      own,
    );
  }

  return {
    status: () => ({ signedIn, email }),
    isUnread: () => !signedIn && epoch === FIRST_EPOCH && !kept && store.exists(),
    epoch: () => epoch,
    getAccessToken,
    gateway,
    signIn,
    emailStart,
    emailVerify,
    signOut,
    cancelSignIn: () => pending?.cancel(),
    isSigningIn: () => !signedIn && clock.now() - sentAwayAt < EXPECTED_BACK_MS,
    async accountId() {
      const token = await getAccessToken().catch(() => null);
      return token && subjectOf(token);
    },
    async gatewayHeld() {
      const token = await getAccessToken().catch(() => null);
      return token ? clientWith(async ({ forceRefresh }) => (forceRefresh ? null : token)) : null;
    },
    availability: async () => ({ available: await checkAvailability(open) }),
    async getUsage() {
      const begun = epoch;
      const usage = await asAccount((own) => own.get("/v1/usage"));
      if (epoch === begun) for (const listener of new Set(usageListeners)) tell(listener, usage);
      return usage;
    },
    onUsage(listener) {
      usageListeners.add(listener);
      return () => void usageListeners.delete(listener);
    },
    close() {
      const write = () => void attempt(() => unwritten && store.save(unwritten));
      return refreshing ? refreshing.then(write, write) : write();
    },
    setUpdateEmails: (on) => asAccount((own) => own.post("/v1/me/email-updates", { on })),
    deleteAccount,
  };
}

/** Any other refusal may be temporary, so the session is kept. */
function endsSession(error: unknown): boolean {
  if (!(error instanceof GatewayError)) return false;
  const { status, code } = error;
  const isShut = code === "account_suspended" || code === "account_closed";
  return status === 401 || (status === 403 && isShut);
}

function codeOf(error: unknown): string {
  if (!(error instanceof Error) || !("code" in error)) return "sign_in_failed";
  return typeof error.code === "string" && error.code ? error.code : "sign_in_failed";
}

function refusalOf(error: unknown): AccountRefusal {
  if (!(error instanceof GatewayError)) return { ok: false, error: "failed" };
  const { code, status, action, retryAfter, resetsAt, stage, message } = error;
  return {
    ok: false,
    error: code,
    status,
    action,
    retryAfter,
    resetsAt,
    ...(stage && { stage }),
    ...(message !== code && { message }),
  };
}

/** Checks only for one "@" with text on both sides. */
function cleanAddress(typed: string): string | null {
  const address = typed.trim();
  return address.length <= MAX_ADDRESS && /^[^\s@]+@[^\s@]+$/.test(address) ? address : null;
}

/** Does not verify the signature; the gateway does. */
function subjectOf(token: string): string | null {
  const parts = token.split(".");
  if (parts.length !== 3) return null;
  const { sub } = parseRecord(Buffer.from(parts[1] ?? "", "base64url").toString()) ?? {};
  const isId = typeof sub === "string" && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(sub);
  return isId ? sub.toLowerCase() : null;
}

function tell(listener: (usage: AccountAnswer) => void, usage: AccountAnswer): void {
  try {
    listener(usage);
  } catch (error) {
    log.error("a usage listener failed:", error);
  }
}
