/**
 * NAME     grants: metered sessions and runs that span several requests
 * PURPOSE  Everything the app opens is settled exactly once, even after a crash, a lost network or a quit.
 * SCOPE    createGrants: sessions, agent runs and voice tokens.
 * NOTES    There are no timers. An idle grant is settled on the next request, as of its last activity.
 */
import { randomBytes, randomUUID } from "node:crypto";
import {
  type BeatReply,
  CREDIT_MICRO,
  type RunReply,
  type VoiceTokenReply,
} from "#main/services/gateway/wire.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Fields } from "./exchange.ts";
import type { Charge, Ledger } from "./ledger.ts";
import { Refused } from "./refusals.ts";

const MINUTE_MS = 60_000;
const SESSION_SILENCE_MS = 3 * MINUTE_MS;
const DICTATION_MAX_MS = 10 * MINUTE_MS;
const RUN_SILENCE_MS = 15 * MINUTE_MS;
const TOKEN_SILENCE_MS = 90_000;
const ABORT_WITHIN_MS = 20_000;
const TOKEN_LIFE_S = 60;

const LISTEN_MICRO_PER_SECOND = 28;
const MESSAGE_MICRO = CREDIT_MICRO;
const AGENT_MESSAGE_MICRO = 3 * CREDIT_MICRO;
/** So many model calls of a run cost one agent message. */
export const STEPS_PER_MESSAGE = 12;
const RUN_BUDGET = { run: 5, plan_only: 1, computer: 10 } as const;
const EXTENSION = 5;
const OUTCOMES = ["succeeded", "rejected", "failed", "aborted"] as const;

interface Session {
  id: string;
  account: string;
  kind: "meeting" | "dictation";
  openedAt: number;
  heardAt: number;
  ended: "closed" | "expired" | "OT005" | "OT006" | null;
}

interface Run {
  id: string;
  account: string;
  kind: keyof typeof RUN_BUDGET;
  /** Where its cost is counted. */
  area: "agent" | "video";
  budget: number;
  started: boolean;
  steps: number;
  inFlight: number;
  heardAt: number;
  outcome: (typeof OUTCOMES)[number] | null;
  /** Settled for inactivity. A late settle request is only told that it is done. */
  swept: boolean;
}

interface VoiceToken {
  id: string;
  token: string;
  account: string;
  turn: string | null;
  mintedAt: number;
  heardAt: number;
  heard: boolean;
  ended: boolean;
}

export type Grants = ReturnType<typeof createGrants>;

/** The charge for one talk message. All calls of one turn share it. */
export const turnCharge = (account: string, turn: string): Charge => ({
  key: `turn:${turn}`,
  account,
  area: "talk",
  micro: MESSAGE_MICRO,
});

export function createGrants(clock: Clock, ledger: Ledger) {
  const sessions = new Map<string, Session>();
  const runs = new Map<string, Run>();
  const tokens = new Map<string, VoiceToken>();

  const sessionCharge = (session: Session, until: number): Charge => ({
    key: `session:${session.id}`,
    account: session.account,
    area: session.kind === "meeting" ? "meetings" : "dictation",
    micro: Math.ceil((until - session.openedAt) / 1000) * LISTEN_MICRO_PER_SECOND,
  });

  function endSession(session: Session, why: Session["ended"], until: number): void {
    if (session.ended) return;
    session.ended = why;
    ledger.settle(sessionCharge(session, until));
  }

  const runCharge = (run: Run, messages: number): Charge => ({
    key: `run:${run.id}`,
    account: run.account,
    area: run.area,
    micro: messages * AGENT_MESSAGE_MICRO,
  });

  function settleRun(run: Run, outcome: NonNullable<Run["outcome"]>, steps: number): void {
    run.outcome = outcome;
    const messages = run.started ? Math.max(1, Math.ceil(steps / STEPS_PER_MESSAGE)) : 0;
    ledger.settle(runCharge(run, Math.min(messages, run.budget)));
  }

  function endToken(token: VoiceToken, charged: boolean): void {
    if (token.ended) return;
    token.ended = true;
    if (!token.turn) return;
    const charge = turnCharge(token.account, token.turn);
    if (charged) ledger.settle(charge);
    else ledger.release(charge.key);
  }

  /** Settles the grants that have been idle too long. */
  function sweep(): void {
    const now = clock.now();
    for (const session of sessions.values()) {
      if (session.ended) continue;
      const tooOld = session.kind === "dictation" && now - session.openedAt >= DICTATION_MAX_MS;
      if (now - session.heardAt >= SESSION_SILENCE_MS)
        endSession(session, "expired", session.heardAt);
      else if (tooOld) endSession(session, "closed", session.openedAt + DICTATION_MAX_MS);
    }
    for (const run of runs.values()) {
      const isSilent = !run.inFlight && now - run.heardAt >= RUN_SILENCE_MS;
      if (run.outcome || !isSilent) continue;
      run.swept = true;
      settleRun(run, "aborted", run.steps);
    }
    for (const token of tokens.values()) {
      if (!token.ended && now - token.heardAt >= TOKEN_SILENCE_MS) endToken(token, true);
    }
  }

  function runOf(account: string, id: string): Run {
    const run = runs.get(id);
    if (!run) throw new Refused("run_required", { run_id: id });
    if (run.account !== account) throw new Refused("request_conflict", { run_id: id });
    return run;
  }

  function tokenOf(account: string, body: Fields): VoiceToken {
    const token = tokens.get(body.text("token_id"));
    if (!token || token.account !== account) throw new Refused("invalid_request");
    return token;
  }

  return {
    sweep,

    session(account: string, body: Fields): unknown {
      const op = body.oneOf("op", ["open", "beat", "close"]);
      const id = body.uuid("session_id");
      const now = clock.now();
      const known = sessions.get(id);
      if (known && known.account !== account) throw new Refused("request_conflict");
      if (op === "open") {
        const kind = body.oneOf("kind", ["meeting", "dictation"]);
        if (known) return { opened: !known.ended };
        const session: Session = { id, account, kind, openedAt: now, heardAt: now, ended: null };
        if (ledger.isEmpty(account)) {
          throw new Refused(kind === "meeting" ? "meeting_hours_exhausted" : "credits_exhausted");
        }
        ledger.hold(sessionCharge(session, now));
        sessions.set(id, session);
        return { opened: true };
      }
      if (op === "close") {
        if (known) endSession(known, "closed", now);
        return { closed: true };
      }
      if (!known || known.ended) {
        return { continue: false, code: known?.ended ?? "closed" } satisfies BeatReply;
      }
      known.heardAt = now;
      ledger.hold(sessionCharge(known, now));
      if (!ledger.isEmpty(account)) return { continue: true } satisfies BeatReply;
      const code = known.kind === "meeting" ? "OT005" : "OT006";
      endSession(known, code, now);
      return { continue: false, code } satisfies BeatReply;
    },

    /**
     * Checks a lane's call inside a session. With `after`, the lane is also allowed once the
     * session has closed.
     */
    checkSession(account: string, id: string | null, after: boolean): void {
      const session = id ? sessions.get(id) : undefined;
      if (!session || session.account !== account || (session.ended && !after)) {
        throw new Refused("session_required");
      }
    },

    run(account: string, body: Fields): unknown {
      const op = body.oneOf("op", ["open", "start", "extend", "settle"]);
      const id = body.uuid("run_id");
      if (op === "open") {
        const kind = body.oneOf("kind", ["run", "plan_only", "computer"]);
        const known = runs.get(id);
        if (known) return { budget: runOf(account, id).budget } satisfies RunReply;
        const run: Run = {
          id,
          account,
          kind,
          area: "agent",
          budget: RUN_BUDGET[kind],
          started: false,
          steps: 0,
          inFlight: 0,
          heardAt: clock.now(),
          outcome: null,
          swept: false,
        };
        ledger.hold(runCharge(run, run.budget));
        runs.set(id, run);
        return { budget: run.budget } satisfies RunReply;
      }
      const run = runOf(account, id);
      run.heardAt = clock.now();
      if (op === "settle") {
        const outcome = body.oneOf("outcome", OUTCOMES);
        if (run.inFlight) throw new Refused("agent_step_in_flight", { run_id: id });
        if (run.outcome && run.outcome !== outcome && !run.swept) {
          throw new Refused("request_conflict", { run_id: id });
        }
        if (!run.outcome) settleRun(run, outcome, body.number("steps"));
        return { settled: true };
      }
      if (run.outcome) throw new Refused("run_required", { run_id: id });
      if (op === "start") run.started = true;
      else {
        body.oneOf("via", ["click", "voice"]);
        ledger.checkRoom({ ...runCharge(run, EXTENSION), key: `extend:${id}:${run.budget}` });
        run.budget += EXTENSION;
        ledger.hold(runCharge(run, run.budget));
      }
      return { budget: run.budget } satisfies RunReply;
    },

    /** Starts one model call of a run. Returns a function that ends it. */
    step(account: string, id: string | null, area: Run["area"] = "agent"): () => void {
      if (!id) throw new Refused("run_required");
      const run = runOf(account, id);
      if (run.outcome) throw new Refused("run_required", { run_id: id });
      if (run.steps >= run.budget * STEPS_PER_MESSAGE) {
        throw new Refused("agent_run_budget_exhausted", { run_id: id, extend_by: EXTENSION });
      }
      run.inFlight += 1;
      run.steps += 1;
      run.area = area;
      run.heardAt = clock.now();
      return () => {
        run.inFlight -= 1;
        run.heardAt = clock.now();
      };
    },

    voice(account: string, body: Fields, socket: string | null): unknown {
      const op = body.oneOf("op", ["mint", "heartbeat", "release", "abort"]);
      const now = clock.now();
      if (op === "mint") {
        const purpose = body.oneOf("purpose", ["talk", "dictation", "meeting"]);
        const language = body.textOr("language", "en");
        if (!language.startsWith("en")) throw new Refused("stream_language_unsupported");
        if (!socket) throw new Refused("provider_outage", { retry_after: 300 });
        const turn = purpose === "talk" ? body.uuid("turn_id") : null;
        if (turn) ledger.hold(turnCharge(account, turn));
        const token: VoiceToken = {
          id: randomUUID(),
          token: randomBytes(24).toString("base64url"),
          account,
          turn,
          mintedAt: now,
          heardAt: now,
          heard: false,
          ended: false,
        };
        tokens.set(token.id, token);
        return {
          token: token.token,
          token_id: token.id,
          expires_in: TOKEN_LIFE_S,
          upstream: "cartesia",
          model: "ink-2",
          url: socket,
        } satisfies VoiceTokenReply;
      }
      const token = tokenOf(account, body);
      if (op === "abort") {
        const aborted = !token.ended && !token.heard && now - token.mintedAt <= ABORT_WITHIN_MS;
        if (!aborted) return { aborted, reason: token.ended ? "closed" : "too_late" };
        endToken(token, false);
        return { aborted };
      }
      if (op === "release") {
        endToken(token, body.number("stt_seconds") > 0 || token.heard);
        return { released: true };
      }
      if (token.ended) return { continue: false, code: "closed" } satisfies BeatReply;
      token.heardAt = now;
      token.heard = body.number("stt_seconds") > 0 || token.heard;
      return { continue: true } satisfies BeatReply;
    },

    /** Whether a voice socket may open with this token. */
    admits(secret: string): boolean {
      const token = [...tokens.values()].find((it) => it.token === secret && !it.ended);
      if (!token || clock.now() > token.mintedAt + TOKEN_LIFE_S * 1000) return false;
      token.heard = true;
      return true;
    },
  };
}
