/**
 * NAME     sign-in: signs in through the browser, or with an e-mailed code
 * PURPOSE  Both ways end in a one-time code, which is exchanged for a session. No failure is thrown.
 * SCOPE    createSignIn, for session.ts.
 */
import { createHash, randomBytes, randomInt } from "node:crypto";
import type { EmailStartAnswer, SignInAnswer } from "#bridge/types/account.ts";
import type { GatewayConfig } from "#main/services/gateway/config.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { EmailVerifyRequest, ExchangeRequest } from "#main/services/gateway/wire.ts";
import { deferred } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import { recordOf } from "#main/shared/values.ts";
import { type SignInResult, startDesktopSignIn } from "./browser-sign-in.ts";
import { isSignedIn, type Post, type Tokens } from "./tokens.ts";

/** Version of the sign-up terms that setup shows. */
const TERMS_VERSION = "2026-01";
/** For each request of a sign-in. Without it, a stalled connection would keep the user waiting for minutes. */
const TIMEOUT_MS = 30_000;
/** A user who has gone to the browser or the mailbox to sign in is expected back for this long. */
const EXPECTED_BACK_MS = 300_000;

const CANCELLED = { ok: false, error: "sign_in_cancelled" } as const;

export interface SignInDeps {
  config: Pick<GatewayConfig, "siteOrigin" | "platform">;
  /** Opens an address in the default browser. */
  openExternal: (address: string) => unknown;
  clock: Pick<Clock, "now">;
}

export type SignIn = ReturnType<typeof createSignIn>;

export function createSignIn(deps: SignInDeps & { post: Post; tokens: Tokens }) {
  const { config, openExternal, clock, post, tokens } = deps;
  /** The browser sign-in under way. */
  let pending: { cancel(): void } | null = null;
  /** When the user was last sent elsewhere to sign in. Wall clock, ms. */
  let sentAwayAt = -Infinity;

  /** Exchanges the one-time code for a session, replacing any current one. */
  async function exchange(
    { code, verifier, port }: SignInResult,
    isCancelled = () => false,
  ): Promise<SignInAnswer> {
    const before = tokens.session();
    const body: ExchangeRequest = { code, code_verifier: verifier, port };
    const answer = await post("/v1/auth/exchange", body, TIMEOUT_MS);
    if (tokens.session() !== before || isCancelled()) {
      void tokens.revoke(recordOf(answer)["refresh_token"]);
      return CANCELLED;
    }
    const email = tokens.begin(answer);
    sentAwayAt = -Infinity;
    return { ok: true, email };
  }

  async function signIn(
    onPending?: (pending: { confirmCode: string }) => void,
  ): Promise<SignInAnswer> {
    pending?.cancel();
    let isCancelled = false;
    const cancelled = deferred<SignInAnswer>();
    const own = {
      cancel() {
        isCancelled = true;
        cancelled.resolve(CANCELLED);
      },
    };
    pending = own; // before the listener opens: a Cancel counts from the start
    try {
      const { siteOrigin, platform } = config;
      const open = (address: string) => (isCancelled ? null : openExternal(address));
      const flow = await startDesktopSignIn({ siteOrigin, platform, openExternal: open });
      void cancelled.promise.then(flow.cancel);
      if (!isCancelled) {
        sentAwayAt = clock.now();
        onPending?.({ confirmCode: flow.confirmCode });
      }
      const answer = flow.result.then((code) => exchange(code, () => isCancelled));
      // The user need not wait for the answer that is then dropped.
      return await Promise.race([answer, cancelled.promise]);
    } catch (error) {
      return refused(error);
    } finally {
      if (pending === own) {
        pending = null;
        sentAwayAt = -Infinity;
      }
    }
  }

  async function emailStart(typed: string): Promise<EmailStartAnswer> {
    const email = cleanAddress(typed);
    if (!email) return { ok: false, error: "invalid_email", retryAfter: null };
    try {
      await post("/v1/auth/email/start", { email }, TIMEOUT_MS);
      sentAwayAt = clock.now();
      return { ok: true };
    } catch (error) {
      const retryAfter = error instanceof GatewayError ? error.retryAfter : null;
      return { ...refused(error), retryAfter };
    }
  }

  async function emailVerify(typed: string, typedCode: string): Promise<SignInAnswer> {
    const email = cleanAddress(typed);
    if (!email) return { ok: false, error: "invalid_email" };
    const otp = typedCode.replace(/\s/g, "");
    if (!/^\d{6}$/.test(otp)) return { ok: false, error: "invalid_code" };
    const verifier = randomBytes(32).toString("base64url");
    const challenge = createHash("sha256").update(verifier).digest("base64url");
    const port = randomInt(1024, 65_536); // Nothing listens on it: it only binds the code to this request.
    const before = tokens.session();
    try {
      const terms_version = TERMS_VERSION;
      const body: EmailVerifyRequest = { email, otp, challenge, port, terms_version };
      const { code } = recordOf(await post("/v1/auth/email/verify", body, TIMEOUT_MS));
      if (tokens.session() !== before) return CANCELLED;
      if (typeof code !== "string") return { ok: false, error: "sign_in_failed" };
      return await exchange({ code, verifier, port });
    } catch (error) {
      return refused(error);
    }
  }

  return {
    signIn,
    emailStart,
    emailVerify,
    cancelSignIn: () => pending?.cancel(),
    /** True for up to five minutes while the user signs in elsewhere: in the browser, or by fetching the emailed code. */
    isSigningIn: () => !isSignedIn(tokens.session()) && clock.now() - sentAwayAt < EXPECTED_BACK_MS,
  };
}

const refused = (error: unknown) =>
  ({ ok: false, error: errorCode(error) || "sign_in_failed" }) as const;

/** Checks only for one "@" with text on both sides. */
function cleanAddress(typed: string): string | null {
  const address = typed.trim();
  return /^[^\s@]+@[^\s@]+$/.test(address) ? address : null;
}
