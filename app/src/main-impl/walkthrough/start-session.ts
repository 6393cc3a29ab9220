/**
 * NAME     start-session: starts and steers guided walkthroughs
 * PURPOSE  "Show me how" becomes one fully wired session, which replaces the previous one.
 * SCOPE    createGuide, used by the session channels and by spoken commands.
 */
import type { Steering } from "#main/moxel/routing/steps/walkthrough.ts";
import {
  CompanionSession,
  firstAppOnly,
  type RagDocs,
  type SessionOptions,
} from "#main/moxel/walkthrough/index.ts";
import { settleWithin } from "#main/providers/ixo/questions.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";

/** How long the first step waits for a screenshot, which takes seconds on a busy computer. */
const GLANCE_MS = 10_000;

export interface Guide {
  start(goal: string): Promise<CompanionSession>;
  /** The current session, running or paused. */
  live(): CompanionSession | null;
  /** Whether the session takes this command now: any while the user is in its app, only "stop" while paused. */
  hears(how: Steering): boolean;
  /** Returns false if there is no session. */
  steer(how: Steering): boolean;
}

interface Deps extends Required<
  Pick<
    SessionOptions,
    | "observe"
    | "planNext"
    | "paintScene"
    | "hideScene"
    | "isOwnApp"
    | "isCovered"
    | "isScreenFree"
    | "isScreenLocked"
    | "log"
    | "clock"
  >
> {
  clock: Clock;
  listSessions: () => CompanionSession[];
  /** Passages of the user's documents that are relevant to the goal. */
  documentsFor: (goal: string) => RagDocs | null;
  /** Attaches the session's records, notices and on-screen chip. */
  arm: (session: CompanionSession) => void;
  /** Measures how light the screen is. A step drawn earlier would use ink for a dark screen. */
  glance: () => Promise<void>;
}

export function createGuide({ documentsFor, listSessions, arm, glance, ...options }: Deps): Guide {
  const live = (): CompanionSession | null =>
    listSessions().find(({ status }) => status !== "done") ?? null;

  return {
    live,
    async start(goal) {
      const ragDocs = attempt(() => documentsFor(goal)) ?? null;
      live()?.end("replaced");
      const seen = settleWithin(glance(), GLANCE_MS, options.clock);
      const session = new CompanionSession({
        ...options,
        goal,
        ragDocs,
        inScope: firstAppOnly(),
        async planNext(context) {
          const [step] = await Promise.all([options.planNext(context), seen]);
          return step;
        },
      });
      arm(session);
      session.start();
      return session;
    },
    hears(how) {
      const session = live();
      if (session?.status === "active") return session.offAppSince === 0;
      return session !== null && how === "stop";
    },
    steer(how) {
      const session = live();
      if (!session) return false;
      if (how === "stop") session.end("voice-stop");
      else void move(session, how);
      return true;
    },
  };
}

/** Never rejects: the session logs what goes wrong. */
function move(session: CompanionSession, how: Exclude<Steering, "stop">): Promise<void> {
  switch (how) {
    case "next":
      return session.forceAdvance();
    case "skip":
      return session.forceAdvance({ skipCurrent: true });
    case "back":
    case "undo":
      return session.goBack();
    case "repeat":
      return session.repeatStep();
  }
}
