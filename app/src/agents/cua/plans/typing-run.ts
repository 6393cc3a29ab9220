/**
 * NAME     typing-run: types a rewrite, part by part, as a session that can be stopped
 * PURPOSE  The inserter types into whatever has the focus, so the focus is checked again before every part.
 * SCOPE    createTypingRuns. One run at a time.
 */
import { randomUUID } from "node:crypto";
import type { CardStep } from "#bridge/types/say.ts";
import { createLog } from "#main/shared/log.ts";
import {
  REWRITE_TAPE_TITLE,
  rewriteRows,
  sameField,
  sameSelection,
  type SelectionNow,
  typeChunks,
  type TypePayload,
} from "./payload-checks.ts";

const log = createLog("rewrite");

export interface TypingSession {
  id: string;
  kind: "plan";
  status: "running" | "done" | "failed" | "vetoed";
}

export interface TypingTape {
  title: string;
  sessionId: string;
  status: TypingSession["status"];
  canVeto: boolean;
}

export interface TypingRuns {
  /** Returns null while another run is typing. */
  readonly start: (payload: TypePayload) => TypingSession | null;
  readonly listSessions: () => TypingSession[];
  readonly canVeto: (status: string) => boolean;
  /** The part that is being inserted still lands. */
  readonly vetoSession: (id: string) => boolean;
  readonly inputBusy: () => boolean;
}

interface Deps {
  /** Reads the selection of the app in front. */
  readSelection: () => Promise<SelectionNow>;
  replaceSelection: (text: string, selected: string) => Promise<{ ok: boolean }>;
  /** Whether acting is still switched on. */
  isAllowed: () => boolean;
  driveTape: (steps: CardStep[], meta: TypingTape) => void;
}

export function createTypingRuns(deps: Deps): TypingRuns {
  let live: { session: TypingSession; stop: AbortController } | null = null;

  async function typeParts(
    payload: TypePayload,
    signal: AbortSignal,
    onPart: (at: number) => void,
  ) {
    for (const [at, part] of typeChunks(payload.text).entries()) {
      onPart(at);
      const now = await deps.readSelection();
      if (signal.aborted || !deps.isAllowed()) return "vetoed";
      // After the first part there is only a caret. Anything selected now is the user's own doing.
      const moved = at === 0 ? sameSelection(payload, now) : (sameField(payload, now) ?? now.text);
      if (moved || !(await deps.replaceSelection(part, now.text)).ok) return "failed";
    }
    return "done";
  }

  async function run(payload: TypePayload, session: TypingSession, signal: AbortSignal) {
    const rows = rewriteRows(typeChunks(payload.text).length);
    let current = 0;
    const paint = (): void => {
      const { id: sessionId, status } = session;
      const currentStatus = status === "vetoed" ? "pending" : status;
      const statusAt = (at: number) =>
        at < current ? "done" : at > current ? "pending" : currentStatus;
      deps.driveTape(
        rows.map((label, at) => ({ label, status: statusAt(at) })),
        { title: REWRITE_TAPE_TITLE, sessionId, status, canVeto: status === "running" },
      );
    };
    try {
      session.status = await typeParts(payload, signal, (at) => {
        current = at;
        paint();
      });
    } catch (error) {
      log.warn("typing failed:", error);
      session.status = "failed";
    }
    live = null;
    paint();
  }

  return {
    start(payload) {
      if (live) return null;
      const session: TypingSession = { id: randomUUID(), kind: "plan", status: "running" };
      live = { session, stop: new AbortController() };
      run(payload, session, live.stop.signal).catch((error: unknown) =>
        log.warn("the tape failed:", error),
      );
      return { ...session };
    },
    listSessions: () => (live ? [{ ...live.session }] : []),
    canVeto: (status) => status === "running",
    vetoSession(id) {
      if (live?.session.id !== id) return false;
      live.stop.abort();
      return true;
    },
    inputBusy: () => live !== null,
  };
}
