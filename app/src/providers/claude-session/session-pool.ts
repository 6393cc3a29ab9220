/**
 * NAME     session-pool: the few warm sessions there are, each for one system text, model and way of thinking
 * PURPOSE  a question finds its session ready, and no answer under way is ever disturbed for another's sake
 * SCOPE    ClaudeSessionPool, one in the process
 */
import { ClaudeSession, fingerprint, type Identity, type SessionDeps } from "./session.ts";

const WARM_POOL_SIZE = 3;

export interface Wanted {
  identity: Identity;
  cliPath: string;
  /** The user waits for it. Only that tries a tool again that would not start. */
  explicit: boolean;
}

export class ClaudeSessionPool {
  readonly #deps: SessionDeps;
  readonly #size: number;
  /** The one used last stands last. */
  #sessions: ClaudeSession[] = [];

  constructor(deps: SessionDeps, size = WARM_POOL_SIZE) {
    this.#deps = deps;
    this.#size = size;
  }

  /** Null when all are answering. A busy session of the same identity is given as it is, and turns the question away. */
  acquire({ identity, cliPath, explicit }: Wanted): ClaudeSession | null {
    const key = fingerprint(identity);
    const own = this.#sessions.find(({ target }) => target === key);
    if (own?.busy) return own;
    const session = own ?? this.#freeSlot(key);
    if (!session) return null;
    if (explicit) for (const one of this.#sessions) if (one.cliPath === cliPath) one.forgive();
    session.cliPath = cliPath;
    this.#sessions = [...this.#sessions.filter((one) => one !== session), session];
    session.start(identity);
    return session;
  }

  gaveUp(cliPath: string): boolean {
    return this.#sessions.some((one) => one.fatalReason !== null && one.cliPath === cliPath);
  }

  /** Of those that are not answering; their places stay. */
  retire(isOver: (session: ClaudeSession) => boolean): void {
    for (const session of this.#sessions) {
      if (session.busy || !session.live || !isOver(session)) continue;
      this.#tell("retires", session);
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
    if (oldest) this.#tell("evicts", oldest, ` for ${key}`);
    return oldest ?? null;
  }

  #tell(what: string, { pid, model }: ClaudeSession, more = ""): void {
    this.#deps.log(`[claude-session] pool ${what} pid=${pid} model=${model}${more}`);
  }
}
