/**
 * NAME     exec-session: registers the runs that drive input, one at a time
 * PURPOSE  Two runs never share the keyboard and the pointer, and one call stops every run of a kind.
 * SCOPE    Exports createExecSessions. The agent's channels start sessions; the overlay, the voice stop and the kill
 *          switches end them.
 * NOTES    A stopped run still drives input until it settles. So `inputBusy` reads `settled`, never the status.
 */
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { canVeto, ExecSession } from "./session.ts";
import type { SessionKind, SessionRun, TapeRow } from "./session.ts";

export * from "./session.ts";

const log = createLog("agent-session");

/** Outlasts a page's polling for the last snapshot. */
const EVICT_AFTER_MS = 60_000;

/** Releases the claim. Only this claim is affected, however often it is called. */
export interface InputClaim {
  (): void;
  readonly id: string;
  readonly signal: AbortSignal;
}

export interface SessionOptions {
  kind?: SessionKind | undefined;
  /** What the run does, in the user's words. */
  title?: string | undefined;
  /** Whether the run may be working in the app of this process now. Null stands for any app. Default: always. */
  worksIn?: ((pid: number | null) => boolean) | undefined;
  /** How long the session can be read after its end. */
  evictMs?: number | undefined;
}

export interface ExecSessions {
  /** Returns null while something else drives input. The run's options are passed on to it. */
  startSession: <Options extends SessionOptions>(
    plan: readonly PlanStep[],
    tape: readonly Partial<TapeRow>[],
    run: SessionRun<Options>,
    options: Options,
  ) => ExecSession | null;
  /** Claims the input for one action without a session. Returns null while something else drives input. */
  claimInput: (tag: string) => InputClaim | null;
  inputBusy: () => boolean;
  /** Whether a run may be working in the app of this process. Null stands for any app. */
  worksIn: (pid: number | null) => boolean;
  getSession: (id: string) => ExecSession | null;
  listSessions: () => ExecSession[];
  canVeto: (status: string) => boolean;
  /** Stops a session or the claim. Returns true if this call stopped it. */
  vetoSession: (id: string) => boolean;
  /** Returns how many sessions this call stopped. */
  vetoKind: (kind: SessionKind) => number;
  /** Also stops the claim. Returns how many runs this call stopped. */
  vetoAll: () => number;
  /** Calls `listener` right after each session's start. Returns a function that removes it. */
  onStart: (listener: (session: ExecSession) => void) => () => void;
}

interface Deps {
  clock: Pick<Clock, "after">;
  stopTyping: () => unknown;
}

export function createExecSessions({ clock, stopTyping }: Deps): ExecSessions {
  const sessions = new Map<string, ExecSession>();
  const startListeners = new Set<(session: ExecSession) => void>();
  let claim: { id: string; stop: AbortController } | null = null;
  let lastSession = 0;
  let lastClaim = 0;

  const listSessions = () => [...sessions.values()];
  const inputBusy = () => claim !== null || listSessions().some(({ settled }) => !settled);
  const vetoEach = (found: readonly ExecSession[]) =>
    found.filter((session) => session.veto()).length;

  function vetoClaim(): boolean {
    if (!claim || claim.stop.signal.aborted) return false;
    claim.stop.abort();
    return true;
  }

  function tellStart(session: ExecSession): void {
    for (const listener of startListeners) {
      try {
        listener(session);
      } catch (error) {
        log.warn("a start listener failed:", error);
      }
    }
  }

  return {
    inputBusy,
    worksIn: (pid) => listSessions().some((one) => !one.settled && one.worksIn(pid)),
    listSessions,
    canVeto,
    startSession(plan, tape, run, options) {
      // No await between the check and the registration: two callers may race for the input.
      if (inputBusy()) return null;
      const { kind, title, worksIn, evictMs = EVICT_AFTER_MS } = options;
      const id = String(++lastSession);
      const session = new ExecSession({ id, plan, tape, kind, title, worksIn, stopTyping });
      sessions.set(id, session);
      session.start(run, options);
      tellStart(session);
      void session
        .done()
        .then(() => clock.after(Math.max(0, evictMs), () => void sessions.delete(id)));
      return session;
    },
    claimInput(tag) {
      if (inputBusy()) return null;
      const taken = { id: `input-${++lastClaim}`, stop: new AbortController() };
      claim = taken;
      log.debug(`${tag || "input"} took the input`);
      const release = (): void => {
        if (claim === taken) claim = null;
      };
      return Object.assign(release, { id: taken.id, signal: taken.stop.signal });
    },
    getSession: (id) => sessions.get(id) ?? null,
    vetoSession: (id) => (claim?.id === id ? vetoClaim() : (sessions.get(id)?.veto() ?? false)),
    vetoKind: (kind) => vetoEach(listSessions().filter((session) => session.kind === kind)),
    vetoAll: () => vetoEach(listSessions()) + Number(vetoClaim()),
    onStart(listener) {
      startListeners.add(listener);
      return () => void startListeners.delete(listener);
    },
  };
}
