/**
 * NAME     talk-support: learns whether the gateway transcribes talk turns
 * PURPOSE  With an older gateway, talk stays on the English stream.
 * SCOPE    createTalkSupport; isTalkUnsupportedRefusal and isFinalTalkRefusal.
 * NOTES    "unknown" counts as supported, and a "no" expires, so nothing turns talk off for good.
 */
import { errorCode } from "#main/shared/errors.ts";

export const RECHECK_MS = 600_000;

const FINAL_STATUSES: ReadonlySet<unknown> = new Set([401, 402, 403, 426]);
const FINAL_CODES: ReadonlySet<string> = new Set([
  "auth_required",
  "invalid_token",
  "token_expired",
  "session_revoked",
  "client_update_required",
]);

type SupportState = "unknown" | "yes" | "no";

export interface TalkSupport {
  readonly state: SupportState;
  supported(): boolean;
  /** Returns true if the error says that the gateway has no talk transcription. */
  noteRefusal(error: unknown): boolean;
  /** A talk call was transcribed. */
  noteAnswer(): void;
  /** Asks the gateway unless the answer is known. Never rejects. */
  check(): Promise<boolean>;
  reset(): void;
}

interface Deps {
  /** Resolves to null if the gateway's answer settles nothing. */
  probe?: () => Promise<boolean | null>;
  now?: () => number;
  recheckMs?: number;
}

export function createTalkSupport({
  probe,
  now = Date.now,
  recheckMs = RECHECK_MS,
}: Deps = {}): TalkSupport {
  let known: { state: SupportState; at: number } = { state: "unknown", at: 0 };
  let probing: Promise<boolean> | null = null;

  const state = () =>
    known.state === "no" && now() - known.at >= recheckMs ? "unknown" : known.state;
  const supported = () => state() !== "no";
  const learn = (answer: SupportState) => void (known = { state: answer, at: now() });

  async function ask(): Promise<boolean> {
    const before = known;
    const answer = (await probe?.().catch(() => null)) ?? null;
    // A real call or a change of account in the meantime is newer than the probe.
    if (known === before && answer !== null) learn(answer ? "yes" : "no");
    return supported();
  }

  return {
    get state() {
      return state();
    },
    supported,
    noteRefusal(error) {
      if (!isTalkUnsupportedRefusal(error)) return false;
      learn("no");
      return true;
    },
    noteAnswer: () => learn("yes"),
    check() {
      if (state() !== "unknown") return Promise.resolve(supported());
      probing ??= ask().finally(() => (probing = null));
      return probing;
    },
    reset: () => learn("unknown"),
  };
}

export function isTalkUnsupportedRefusal(error: unknown): boolean {
  const isFromGateway = error instanceof Error && error.name === "GatewayError";
  const code = errorCode(error);
  return (
    isFromGateway &&
    statusOf(error) === 400 &&
    (code === "session_required" || code === "feature_required")
  );
}

/** True if no later phrase or turn can get past this error. */
export function isFinalTalkRefusal(error: unknown): boolean {
  return (
    isTalkUnsupportedRefusal(error) ||
    FINAL_CODES.has(errorCode(error)) ||
    FINAL_STATUSES.has(statusOf(error))
  );
}

function statusOf(error: unknown): unknown {
  const { status, statusCode }: { status?: unknown; statusCode?: unknown } = Object(error);
  return status ?? statusCode;
}
