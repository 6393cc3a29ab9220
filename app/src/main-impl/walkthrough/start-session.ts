/**
 * NAME     start-session: starts and steers guided walkthroughs
 * PURPOSE  "show me how" becomes one session with all that it needs; a new one takes the place of the last
 * SCOPE    createGuide; its channels and the user's spoken commands go through it
 */
import {
  CompanionSession,
  firstAppOnly,
  type RagDocs,
  type SessionOptions,
} from "#main/moxel/walkthrough/index.ts";
import { settleWithin } from "#main/providers/ixo/questions.ts";
import type { Clock } from "#main/shared/clock.ts";

const DOCUMENTS_MS = 3000;
/** A busy computer takes seconds to make a picture; the first step waits no longer. */
const GLANCE_MS = 10_000;

/** What the user says to a walkthrough. */
export const STEERINGS = ["next", "skip", "back", "undo", "repeat", "stop"] as const;
export type Steering = (typeof STEERINGS)[number];

export interface Guide {
  start(goal: string): Promise<CompanionSession>;
  /** The one under way, running or paused. */
  live(): CompanionSession | null;
  /** The user is in its app, where it acts on that word; a paused one only ends. */
  hears(how: Steering): boolean;
  /** False when there is none. */
  steer(how: Steering): boolean;
}

interface Deps extends Required<
  Pick<
    SessionOptions,
    "observe" | "planNext" | "paintScene" | "hideScene" | "isOwnApp" | "log" | "clock"
  >
> {
  clock: Clock;
  listSessions: () => CompanionSession[];
  /** Passages of the user's documents that bear on the goal. */
  documentsFor: (goal: string) => Promise<RagDocs | null>;
  /** Its records, its notices and its place on the screen. */
  arm: (session: CompanionSession) => void;
  /** Learns how light the screen is: a step drawn before that would be inked for a dark one. */
  glance: () => Promise<void>;
}

export function createGuide({ documentsFor, listSessions, arm, glance, ...options }: Deps): Guide {
  const live = (): CompanionSession | null =>
    listSessions().find(({ status }) => status !== "done") ?? null;

  return {
    live,
    async start(goal) {
      const documents = documentsFor(goal).catch(() => null);
      const ragDocs = await settleWithin(documents, DOCUMENTS_MS, options.clock);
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
