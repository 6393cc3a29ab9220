/**
 * NAME     registry: the walkthroughs of this run
 * PURPOSE  Channels look up a session by id, including for a while after it ends.
 * SCOPE    createSessionRegistry
 */
import type { CompanionSession } from "./session.ts";

const KEPT = 20;

export interface SessionRegistry {
  add(session: CompanionSession): void;
  getSession(id: string): CompanionSession | null;
  /** The latest first. */
  listSessions(): CompanionSession[];
  /** Ends and forgets every session. */
  endAll(reason: string): void;
}

export function createSessionRegistry(): SessionRegistry {
  let sessions: CompanionSession[] = [];
  return {
    add(session) {
      const isKept = (other: CompanionSession, place: number): boolean =>
        place < KEPT || other.status !== "done";
      sessions = [session, ...sessions].filter(isKept);
    },
    getSession: (id) => sessions.find((session) => session.id === id) ?? null,
    listSessions: () => [...sessions],
    endAll(reason) {
      const ended = sessions;
      sessions = [];
      for (const session of ended) session.end(reason);
    },
  };
}
