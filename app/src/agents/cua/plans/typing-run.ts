/**
 * NAME     typing-run: types a rewrite, part by part, as a session that can be stopped
 * PURPOSE  The inserter types into whatever has the focus, so the focus is checked again before every part.
 * SCOPE    Exports createTypingRuns, for the typing request.
 * NOTES    The first part has replaced the user's text. If the user then looks at another window, the rest waits for them.
 */
import type { CardStep } from "#bridge/types/say.ts";
import { endsAsTyped } from "#main/dictation/dictation-engine/index.ts";
import type { FieldContext } from "#main/screen/ax/focused-field.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import type {
  ExecSessions,
  ExecSessionSnapshot,
  RunControls,
  RunResult,
  SessionStatus,
} from "../exec-session/index.ts";
import type { TalkHold } from "../interruptions/talk-hold.ts";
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

/** Shorter than the time that a delivery gives a part. */
export const AWAY_WAIT_MS = 20_000;
const LOOK_AGAIN_MS = 400;
/** How often a run that waits tells its delivery that it is still there. It may then have to wait for the user as well. */
const STILL_HERE_MS = 2000;
/** How long a slow app may take to show the new text. */
const SHOWN_WAIT_MS = 3000;

interface Deps {
  clock: Pick<Clock, "after" | "monotonic">;
  sessions: Pick<ExecSessions, "startSession">;
  /** Reads the selection of that process, or of the app in front. */
  readSelection: (pid?: number) => Promise<SelectionNow>;
  /** Reads the focused field. */
  readField: () => Promise<FieldContext>;
  replaceSelection: (text: string, selected: string) => Promise<{ ok: boolean; reason?: string }>;
  /** Dictated words are typed first, and the words that are being said may be "stop". */
  holdWait: TalkHold["wait"];
  /** Whether acting is still switched on. */
  isAllowed: () => boolean;
  driveTape: (steps: CardStep[], meta: TypingTape) => void;
  /** Part of the text has replaced the user's, and the rest was not typed. */
  tellPartTyped: (payload: TypePayload) => void;
}

export function createTypingRuns(deps: Deps): TypingRuns {
  /** A part that is being inserted when the run is stopped still lands. */
  async function typeParts(
    payload: TypePayload,
    controls: RunControls,
    stop: () => void,
  ): Promise<RunResult> {
    const { signal, onStep } = controls;
    let typed = "";
    const fail = (reason: string): RunResult => {
      if (typed) deps.tellPartTyped(payload);
      return { ok: false, reason };
    };
    for (const [at, part] of typeChunks(payload.text).entries()) {
      onStep(at, "running");
      await untilFree(at, controls);
      const now = typed ? await backInField(payload, typed, signal) : await deps.readSelection();
      if (!deps.isAllowed()) stop();
      if (signal.aborted) return fail("aborted");
      // After the first part there is only a caret. Anything selected now is the user's own doing.
      if (!now || (typed ? now.text : sameSelection(payload, now)))
        return fail("selection-changed");
      const { ok, reason } = await deps.replaceSelection(part, now.text);
      if (!ok) {
        // A stop, or a key that the user holds, can end the typing in the middle of a part. The check of the line breaks
        // comes before it, and can leave the caret beside the unchanged text.
        if (!typed && reason !== "line-break" && (await hasChanged(payload))) typed = part;
        return fail("not-typeable");
      }
      if (!typed && (await isUntouched(payload, signal))) return fail("not-typeable");
      typed = part;
      onStep(at, "done");
    }
    return { ok: true };
  }

  async function untilFree(at: number, { signal, onStep }: RunControls): Promise<void> {
    const free = deps.holdWait(signal)?.then(() => true);
    while (free && !(await withTimeout(deps.clock, STILL_HERE_MS, free))) onStep(at, "running");
  }

  /** The focus can move just before the text is typed, which then goes elsewhere and leaves the old text selected. */
  async function isUntouched(payload: TypePayload, signal: AbortSignal): Promise<boolean> {
    const end = deps.clock.monotonic() + SHOWN_WAIT_MS;
    while (!signal.aborted) {
      const moved = sameSelection(payload, await deps.readSelection(payload.pid));
      if (moved && moved !== "unread") return false;
      if (deps.clock.monotonic() >= end) return !moved;
      await sleep(deps.clock, LOOK_AGAIN_MS);
    }
    return false;
  }

  /** The selected text is gone, and only a caret is left in its field. */
  async function hasChanged(payload: TypePayload): Promise<boolean> {
    const now = await deps.readSelection(payload.pid);
    return !sameField(payload, now) && now.text === "";
  }

  /** Returns null if the user stays away, or comes back to another place in the text. */
  async function backInField(
    payload: TypePayload,
    typed: string,
    signal: AbortSignal,
  ): Promise<SelectionNow | null> {
    const end = deps.clock.monotonic() + AWAY_WAIT_MS;
    for (let wasAway = false; !signal.aborted; wasAway = true) {
      const now = await deps.readSelection();
      if (!sameField(payload, now)) return !wasAway || (await isCaretAfter(typed)) ? now : null;
      if (deps.clock.monotonic() >= end) return null;
      await sleep(deps.clock, LOOK_AGAIN_MS);
    }
    return null;
  }

  async function isCaretAfter(typed: string): Promise<boolean> {
    const field = await deps.readField();
    return field.ok && endsAsTyped(field.value.slice(0, field.cursor), typed);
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
        { kind: "typing", worksIn: (app) => app === null || app === pid },
      );
      if (!session) return null;
      paint(session.toJSON());
      session.subscribe(paint);
      return session.toJSON();
    },
  };
}
