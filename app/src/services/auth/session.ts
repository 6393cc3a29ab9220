/**
 * NAME     session: the signed-in account, and what is asked of it
 * PURPOSE  Tokens never reach a page, and no request is repeated as another account.
 * SCOPE    configureManagedAuth, created once by the composition root. Callers get a client from `gateway()` at each
 *          use.
 * NOTES    The session itself is kept in tokens.ts.
 */
import type { AccountAnswer, AccountRefusal } from "#bridge/types/account.ts";
import {
  createGatewayClient,
  type Fetch,
  type GatewayClient,
  type GatewayClientDeps,
} from "#main/services/gateway/client.ts";
import { GatewayError, unreachable } from "#main/services/gateway/errors.ts";
import { checkAvailability } from "#main/services/gateway/region.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord, recordOf } from "#main/shared/values.ts";
import { createSignIn, type SignIn, type SignInDeps } from "./sign-in.ts";
import { createTokens, isSignedIn, type Post, type TokenDeps, type Tokens } from "./tokens.ts";

/** Without it, a stalled connection would keep the user waiting for minutes. */
const DELETE_TIMEOUT_MS = 30_000;

export interface AccountSessionDeps extends TokenDeps, SignInDeps {
  config: GatewayClientDeps["config"] & SignInDeps["config"];
  clock: TokenDeps["clock"];
  fetch: Fetch;
  /** Called when this build is too old, with the minimum version ("x.y.z") or null. */
  onUpdateRequired: (minClient: string | null) => void;
}

export interface AccountSession
  extends SignIn, Pick<Tokens, "getAccessToken" | "signOut" | "close"> {
  /** Synchronous; makes no request. */
  status(): { signedIn: boolean; email: string | null };
  /** True while the session that was stored at start-up has not opened yet, and nobody has signed in since. */
  isUnread(): boolean;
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
  /** Subscribes to the signed-in account's usage responses. */
  onUsage(listener: (usage: AccountAnswer) => void): void;
  setUpdateEmails(on: boolean): Promise<AccountAnswer>;
  /**
   * Deletes the signed-in account if `isTheOne` accepts its id. Otherwise sends nothing and returns "other_account".
   */
  deleteAccount(isTheOne: (accountId: string) => boolean): Promise<AccountAnswer>;
}

export function configureManagedAuth(deps: AccountSessionDeps): AccountSession {
  const { config, fetch } = deps;
  const usageListeners: ((usage: AccountAnswer) => void)[] = [];
  let client: { epoch: number; gateway: GatewayClient } | null = null;

  const clientWith = (getAccessToken: GatewayClientDeps["getAccessToken"]): GatewayClient =>
    createGatewayClient({
      config,
      fetch,
      getAccessToken,
      onUpdateRequired: ({ minClient }) => deps.onUpdateRequired(minClient),
    });
  /** For routes that need no token. */
  const open = clientWith(async () => null);
  const post: Post = async (path, body, timeoutMs) => {
    try {
      return await open.post(path, body, { auth: false, signal: AbortSignal.timeout(timeoutMs) });
    } catch (error) {
      if (error instanceof GatewayError) throw error;
      throw unreachable({ stage: "unknown" });
    }
  };
  const tokens = createTokens({ ...deps, post });
  const { session, getAccessToken, close } = tokens;
  const signIn = createSignIn({ ...deps, post, tokens });

  function gateway(): GatewayClient | null {
    const own = session();
    if (!isSignedIn(own)) return null;
    if (client?.epoch === own.epoch) return client.gateway;
    // A call that outlives its session must not be retried as the next account.
    const tokenOf: typeof getAccessToken = async (options) => {
      if (session() !== own) return null;
      const token = await getAccessToken(options);
      return session() === own ? token : null;
    };
    client = { epoch: own.epoch, gateway: clientWith(tokenOf) };
    return client.gateway;
  }

  async function asAccount(
    call: (gateway: GatewayClient) => Promise<unknown>,
    signedInClient = gateway(),
  ): Promise<AccountAnswer> {
    if (!signedInClient) return refusalOf(new GatewayError(401, "auth_required"));
    try {
      return { ...recordOf(await call(signedInClient)), ok: true } as const;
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
    const signal = AbortSignal.timeout(DELETE_TIMEOUT_MS);
    return asAccount((client) => client.post("/v1/me/delete", {}, { signal }), own);
  }

  return {
    status: () => ({ signedIn: isSignedIn(session()), email: session().email }),
    isUnread: () => session().state === "unread",
    epoch: () => session().epoch,
    getAccessToken,
    gateway,
    ...signIn,
    signOut() {
      signIn.cancelSignIn();
      return tokens.signOut();
    },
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
      const { epoch } = session();
      const usage = await asAccount((own) => own.get("/v1/usage"));
      if (epoch === session().epoch)
        for (const listener of usageListeners) attempt(() => listener(usage));
      return usage;
    },
    onUsage: (listener) => void usageListeners.push(listener),
    close,
    setUpdateEmails: (on) => asAccount((own) => own.post("/v1/me/email-updates", { on })),
    deleteAccount,
  };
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

/** Does not verify the signature; the gateway does. */
function subjectOf(token: string): string | null {
  const parts = token.split(".");
  if (parts.length !== 3) return null;
  const { sub } = parseRecord(Buffer.from(parts[1] ?? "", "base64url").toString()) ?? {};
  const isId = typeof sub === "string" && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(sub);
  return isId ? sub.toLowerCase() : null;
}
