/**
 * NAME     typing-run: types a rewrite, part by part, as a session that can be stopped
 * PURPOSE  The inserter types into whatever has the focus, so the focus is checked again before every part.
 * SCOPE    Exports createTypingRuns, for the typing request.
 */
import type { CardStep } from "#bridge/types/say.ts";
import type {
  ExecSessions,
  ExecSessionSnapshot,
  RunControls,
  RunResult,
  SessionStatus,
} from "../exec-session/index.ts";
import {
  REWRITE_TAPE_TITLE,
  rewriteRows,
  sameField,
  sameSelection,
  type SelectionNow,
  typeChunks,
  type TypePayload,
} from "./payload-checks.ts";

export interface TypingTape {
  title: string;
  sessionId: string;
  status: SessionStatus;
  canVeto: boolean;
}

export interface TypingRuns {
  /** Returns null while something else drives the input. */
  readonly start: (payload: TypePayload) => ExecSessionSnapshot | null;
}

interface Deps {
  sessions: Pick<ExecSessions, "startSession">;
  /** Reads the selection of the app in front. */
  readSelection: () => Promise<SelectionNow>;
  replaceSelection: (text: string, selected: string) => Promise<{ ok: boolean }>;
  /** Whether acting is still switched on. */
  isAllowed: () => boolean;
  driveTape: (steps: CardStep[], meta: TypingTape) => void;
}

export function createTypingRuns(deps: Deps): TypingRuns {
  /** A part that is being inserted when the run is stopped still lands. */
  async function typeParts(
    payload: TypePayload,
    { signal, onStep }: RunControls,
    stop: () => void,
  ): Promise<RunResult> {
    for (const [at, part] of typeChunks(payload.text).entries()) {
      onStep(at, "running");
      const now = await deps.readSelection();
      if (!deps.isAllowed()) stop();
      if (signal.aborted) return { ok: false, reason: "aborted" };
      // After the first part there is only a caret. Anything selected now is the user's own doing.
      const moved = at === 0 ? sameSelection(payload, now) : (sameField(payload, now) ?? now.text);
      if (moved) return { ok: false, reason: "selection-changed" };
      if (!(await deps.replaceSelection(part, now.text)).ok)
        return { ok: false, reason: "not-typeable" };
      onStep(at, "done");
    }
    return { ok: true };
  }

  function paint({ id, status, canVeto, tape }: ExecSessionSnapshot): void {
    deps.driveTape(tape, { title: REWRITE_TAPE_TITLE, sessionId: id, status, canVeto });
  }

  return {
    start(payload) {
      const { text, pid } = payload;
      const parts = typeChunks(text);
      const steps = parts.map((part) => ({ verb: "type", text: part, insert: true, pid }) as const);
      const tape = rewriteRows(parts.length).map((label) => ({ label }));
      const session = deps.sessions.startSession(
        steps,
        tape,
        (_plan, controls) => typeParts(payload, controls, () => session?.veto()),
        { kind: "typing" },
      );
      if (!session) return null;
      paint(session.toJSON());
      session.subscribe(paint);
      return session.toJSON();
    },
  };
}
