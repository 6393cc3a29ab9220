/**
 * NAME     session-pool: a small pool of warm sessions, one per system prompt, model and thinking
 *          setting
 * PURPOSE  A question finds its session ready, and a running answer is never interrupted for
 *          another.
 * SCOPE    ClaudeSessionPool, one in the process
 */
import { ClaudeSession, fingerprint, type Identity, type SessionDeps } from "./session.ts";

const WARM_POOL_SIZE = 3;

export interface Wanted {
  identity: Identity;
  cliPath: string;
  /** True when the user is waiting. Only then is a tool that failed to start tried again. */
  explicit: boolean;
}

export class ClaudeSessionPool {
  readonly #deps: SessionDeps;
  readonly #size: number;
  /** Most recently used last. */
  #sessions: ClaudeSession[] = [];

  constructor(deps: SessionDeps, size = WARM_POOL_SIZE) {
    this.#deps = deps;
    this.#size = size;
  }

  /**
   * Returns null when all sessions are busy. A busy session with the same identity is returned as
   * is, and rejects the question.
   */
  acquire({ identity, cliPath, explicit }: Wanted): ClaudeSession | null {
    const key = fingerprint(identity);
    const own = this.#sessions.find(({ target }) => target === key);
    if (own?.busy) return own;
    const session = own ?? this.#freeSlot(key);
    if (!session) return null;
    if (explicit)
      for (const one of this.#sessions) if (one.cliPath === cliPath) one.resetFailures();
    session.cliPath = cliPath;
    this.#sessions = [...this.#sessions.filter((one) => one !== session), session];
    session.start(identity);
    return session;
  }

  gaveUp(cliPath: string): boolean {
    return this.#sessions.some((one) => one.fatalReason !== null && one.cliPath === cliPath);
  }

  /** Retires matching idle sessions, keeping their slots. */
  retire(isOver: (session: ClaudeSession) => boolean): void {
    for (const session of this.#sessions) {
      if (session.busy || !session.live || !isOver(session)) continue;
      this.#logEvent("retires", session);
      session.stop();
    }
  }

  stopAll(): void {
    for (const session of this.#sessions) session.stop();
  }

  #freeSlot(key: string): ClaudeSession | null {
    const idle = this.#sessions.filter((one) => !one.busy);
    const empty = idle.find((one) => !one.live);
    if (empty) return empty;
    if (this.#sessions.length < this.#size) return new ClaudeSession(this.#deps);
    const [oldest] = idle;
    if (oldest) this.#logEvent("evicts", oldest, ` for ${key}`);
    return oldest ?? null;
  }

  #logEvent(what: string, { pid, model }: ClaudeSession, more = ""): void {
    this.#deps.log(`[claude-session] pool ${what} pid=${pid} model=${model}${more}`);
  }
}
