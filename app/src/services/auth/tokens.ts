/**
 * NAME     tokens: the account's session, from its sign-in to its end
 * PURPOSE  Refreshes tokens once for all callers. All that is known of a session stands in one record, and its state
 *          changes only through the table.
 * SCOPE    createTokens and isSignedIn, for session.ts and sign-in.ts.
 * NOTES    The access token is kept in memory only. Every sign-in and sign-out makes a new record: a response to an
 *          earlier one is dropped and its tokens are revoked.
 */
import type { GatewayClientDeps } from "#main/services/gateway/client.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { createStep } from "#main/shared/steps.ts";
import { recordOf } from "#main/shared/values.ts";
import type { KeptSession, SessionStore } from "./session-store.ts";

/** A token is refreshed this long before it expires. */
const REFRESH_EARLY_S = 30;
const REFRESH_TIMEOUT_MS = 10_000;
const REVOKE_TIMEOUT_MS = 3_000;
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
const UNSAVED = "Your sign-in couldn’t be saved. Make room on the disk, then try again.";
const TOKEN_LIFE_S = 900;
const MIN_TOKEN_LIFE_S = 60;

type State = "signed-out" | "unread" | "temporary" | "unwritten" | "stored";
type Event = "read" | "renewed" | "written" | "unsealable" | "refused";

const step = createStep<State, Event>(createLog("auth"), "session", {
  "signed-out": {},
  /** The file that was there at start-up has not opened yet. */
  unread: { read: "stored" },
  /** Nothing is stored, so the session ends with its access token. */
  temporary: { renewed: "unwritten", refused: "signed-out" },
  /** The newest refresh token is only in memory, as on a full disk. The file has a spent one. */
  unwritten: {
    renewed: "unwritten",
    written: "stored",
    unsealable: "temporary",
    refused: "signed-out",
  },
  stored: { renewed: "unwritten", refused: "signed-out" },
});

interface Session {
  state: State;
  /** Increases with every sign-in and sign-out. */
  readonly epoch: number;
  email: string | null;
  /** `until`: wall clock, ms. */
  access: { token: string; until: number } | null;
  refreshing: Promise<string | null> | null;
  unwritten: KeptSession | null;
}

const newSession = (state: State, epoch: number, email: string | null = null): Session => ({
  state,
  epoch,
  email,
  access: null,
  refreshing: null,
  unwritten: null,
});

export const isSignedIn = ({ state }: Session): boolean =>
  state !== "signed-out" && state !== "unread";

/** For a route that needs no token. Rejects with a `GatewayError`, also when the answer is late or lost. */
export type Post = (path: string, body: object, timeoutMs: number) => Promise<unknown>;

export interface TokenDeps {
  store: SessionStore;
  clock: Pick<Clock, "now" | "after">;
  /** Called when the user signs out or the gateway ends the session. */
  onEnded: (why: "signed-out" | "refused") => void;
  /** Called when a session that could not be read at start-up has been read after all. */
  onRestored: () => void;
}

export type Tokens = ReturnType<typeof createTokens>;

export function createTokens(deps: TokenDeps & { post: Post }) {
  const { store, clock, post } = deps;
  const kept = store.load();
  const first = kept ? "stored" : store.exists() ? "unread" : "signed-out";
  let session = newSession(first, 1, kept?.email);
  if (first === "unread") void restoreLater(session);

  async function restoreLater(own: Session): Promise<void> {
    const found = await readLater(own, RESTORE_WAITS_MS);
    if (!found) return;
    own.email = found.email;
    step(own, "read");
    attempt(deps.onRestored);
  }

  /** Resolves to null if the file does not open in time, or another session has begun. */
  async function readLater(own: Session, waitsMs: readonly number[]): Promise<KeptSession | null> {
    for (const wait of waitsMs) {
      await sleep(clock, wait);
      if (own !== session) return null;
      const found = store.load();
      if (found) return found;
    }
    return null;
  }

  const read = (own: Session) => own.unwritten ?? store.load();

  /**
   * Returns null when signed out or when the stored session cannot be read now. Rejects on a temporary refresh
   * failure.
   */
  async function getAccessToken(
    options: Parameters<GatewayClientDeps["getAccessToken"]>[0] = {},
  ): Promise<string | null> {
    const { forceRefresh = false, refused } = options;
    const own = session;
    const { access, state } = own;
    const isFresh = access !== null && access.until - clock.now() > REFRESH_EARLY_S * 1000;
    const isRenewed = refused !== undefined && access?.token !== refused;
    if (access && isFresh && (!forceRefresh || isRenewed)) return access.token;
    if (own.refreshing) return own.refreshing;
    if (state === "temporary") end(own);
    if (state !== "unwritten" && !(state === "stored" && store.exists())) return null;
    own.refreshing = renew(own).finally(() => (own.refreshing = null));
    return own.refreshing;
  }

  /** Resolves to null if the stored session still cannot be read. The next call tries again. */
  async function renew(own: Session): Promise<string | null> {
    try {
      const found = read(own) ?? (await readLater(own, REREAD_WAITS_MS));
      if (found) {
        const answer = await sendRefresh(found.refreshToken);
        if (own === session) return accept(own, answer);
        void revoke(recordOf(answer)["refresh_token"]);
      }
    } catch (error) {
      if (own === session) {
        if (!endsSession(error)) throw error;
        end(own);
      }
    }
    return own === session ? null : (session.access?.token ?? null);
  }

  async function sendRefresh(refreshToken: string): Promise<unknown> {
    const send = () =>
      post("/v1/auth/refresh", { refresh_token: refreshToken }, REFRESH_TIMEOUT_MS);
    try {
      return await send();
    } catch (error) {
      if (!(error instanceof GatewayError) || error.stage !== "unknown") throw error;
      await sleep(clock, REFRESH_AGAIN_MS);
      return send();
    }
  }

  /** Throws if the new refresh token cannot be saved. The next refresh still uses it, since the stored one is spent. */
  function accept(own: Session, answer: unknown): string {
    const reply = recordOf(answer);
    const { access_token: token, refresh_token: refreshToken, expires_in: life } = reply;
    if (typeof reply["email"] === "string" && reply["email"]) own.email = reply["email"];
    if (typeof refreshToken === "string") {
      own.unwritten = { refreshToken, email: own.email };
      step(own, "renewed");
    }
    if (typeof token !== "string" || !token) throw new Error("The sign-in answer has no token.");
    write(own);
    const seconds = typeof life === "number" && life > 0 ? life : TOKEN_LIFE_S;
    own.access = { token, until: clock.now() + Math.max(seconds, MIN_TOKEN_LIFE_S) * 1000 };
    return token;
  }

  function write(own: Session): void {
    if (!own.unwritten) return;
    let isSealed: boolean;
    try {
      isSealed = store.save(own.unwritten);
    } catch (cause) {
      // Without a status, so that a running call or dictation waits for it to pass.
      throw Object.assign(new GatewayError(0, "session_unsaved", UNSAVED), { cause });
    }
    own.unwritten = null;
    step(own, isSealed ? "written" : "unsealable");
    if (!isSealed) store.clear(); // or an earlier session would return at the next start
  }

  /** Replaces the session with that of a sign-in, and returns its address. Throws, and keeps the old, if it can't be saved. */
  function begin(answer: unknown): string | null {
    const before = read(session);
    const next = newSession("temporary", session.epoch + 1);
    try {
      accept(next, answer);
    } catch (error) {
      void revoke(recordOf(answer)["refresh_token"]);
      throw error;
    }
    session = next;
    void revoke(before?.refreshToken);
    return next.email;
  }

  async function signOut(): Promise<{ ok: true }> {
    const before = read(session);
    session = newSession("signed-out", session.epoch + 1);
    store.clear();
    attempt(() => deps.onEnded("signed-out"));
    await revoke(before?.refreshToken);
    return { ok: true };
  }

  /** The gateway has ended the session, or its last token has expired. */
  function end(own: Session): void {
    step(own, "refused");
    Object.assign(own, { email: null, access: null, unwritten: null });
    store.clear();
    attempt(() => deps.onEnded("refused"));
  }

  async function revoke(refreshToken: unknown): Promise<void> {
    if (typeof refreshToken !== "string") return;
    const body = { refresh_token: refreshToken };
    await post("/v1/auth/revoke", body, REVOKE_TIMEOUT_MS).catch(() => {});
  }

  return {
    session: (): Readonly<Session> => session,
    getAccessToken,
    begin,
    revoke,
    signOut,
    /** Call at quit. Returns a promise if a refresh is under way: its answer must be stored before the app exits. */
    close: (): Promise<void> | void => {
      const finish = () => attempt(() => write(session));
      return session.refreshing ? session.refreshing.then(finish, finish) : finish();
    },
  };
}

/** Any other refusal may be temporary, so the session is kept. */
function endsSession(error: unknown): boolean {
  if (!(error instanceof GatewayError)) return false;
  const { status, code } = error;
  const isShut = code === "account_suspended" || code === "account_closed";
  return status === 401 || (status === 403 && isShut);
}
