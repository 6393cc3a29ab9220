/**
 * NAME     untyped: what becomes of speech that was not typed
 * PURPOSE  It is kept where that can help, and the user is told once, with a way on.
 * SCOPE    createUntyped, for dictation/session.ts.
 */
import { isRefusal } from "#main/answer/refusal-payload.ts";
import { TYPE_KEPT_SPEECH } from "#main/app/gates/refusal-action.ts";
import { INTERRUPTED, NO_CHANGE } from "#main/dictation/dictation-engine/index.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { FieldContext } from "#main/screen/ax/focused-field.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import { type RunServices, TASK_IN_FRONT } from "./callbacks.ts";
import { createKeptSpeech } from "./kept-speech.ts";
import { hasNoField, isUnreadable } from "./no-field.ts";
import { type Problem, PROBLEMS } from "./problems.ts";
import type { Run } from "./run.ts";

export interface UntypedDeps {
  services: Pick<RunServices, "lanes" | "textInput" | "axReader">;
  clock: Clock;
  cards: Pick<CardDesk, "ask" | "lookAgain">;
  tell: (problem: Problem) => void;
  /** Shows the gateway's refusal with its action. */
  tellRefusal: (error: unknown) => void;
  /** The screen is locked, or another user has it. */
  isUserAway: () => boolean;
  taskWorksIn: (pid: number | null) => boolean;
  typeKept: () => void;
}

export function createUntyped(deps: UntypedDeps) {
  const { clock, cards, tell } = deps;
  const { lanes: owner, textInput, axReader } = deps.services; // the lanes change with every sign-in
  /** The card that offers all that is kept, or will. */
  let offered: ShownCard | null = null;
  /** The gateway didn't respond. The user may have closed the card by the time it does. */
  let isReminderDue = false;
  const kept = createKeptSpeech({ clock, isOffered: () => offered !== null });
  /** Text was selected when the last speech could not be transcribed, which may have been an instruction for it. */
  let isForSelection: Promise<boolean> = Promise.resolve(false);
  /**
   * The kept words were to be typed where no text field was found. They would be lost there. The next request types them
   * anyway, because some apps never show their fields.
   */
  let isWarned = false;

  const readField = () => textInput.readFieldContext().catch(() => null);

  /** Replaces the card that is open or waits. `isTold`: the user knows already why the words were kept. */
  function offer(text: string, { isTold } = { isTold: false }): void {
    offered?.close();
    const shown = cards.ask({
      owner: "dictation",
      rank: "offer",
      card: {
        icon: "exclamationmark.triangle",
        kind: "warning",
        text,
        actions: [TYPE_KEPT_SPEECH],
      },
      isWanted() {
        if (!kept.isSomething()) return false;
        return deps.taskWorksIn(null) || !kept.has(owner()) ? "later" : true;
      },
      isTold,
    });
    offered = shown;
    shown.onAnswered(deps.typeKept).onGone((how) => {
      if (offered !== shown) return;
      offered = null;
      if (how === "closed") kept.dismiss();
    });
  }

  function keep(run: Run, pcm: Uint8Array, { isDoubtful = false } = {}): boolean {
    const isKept = kept.keep(pcm, { owner: owner(), run, isDoubtful, isSaved: run.isRetry });
    if (isKept) isWarned = false;
    return isKept;
  }

  /** Tells the user what to do before the kept speech can be typed. */
  function postpone(problem: Problem): [] {
    offer(PROBLEMS[problem]);
    return [];
  }

  return {
    /** The recogniser failed. */
    unheard(run: Run, error: unknown, pcm: Uint8Array): void {
      const cause = passingCause(error);
      const isKept = cause !== null && keep(run, pcm);
      if (isKept) {
        isForSelection = readField().then(hasSelection);
        isReminderDue = true;
      }
      if (!cause && !isRefusal(error)) return tell("unheard");
      // Who believes that the words are kept has to be told of any that are not.
      if (run.told && (isKept || run.told === "lost")) return;
      run.told = isKept ? "kept" : "lost";
      if (isKept) offer(`${cause} ${PROBLEMS.kept}`);
      else if (cause) tell("notKept");
      else deps.tellRefusal(error);
    },

    /** `pcm`: the speech, if it can be typed later. */
    unwritten(run: Run, { reason, pcm }: { reason: string; pcm?: Uint8Array | undefined }): void {
      // The words were not meant for the password field of a lock screen.
      if (reason === "secure-field" && !deps.isUserAway()) return tell("secure");
      const isDoubtful = reason === NO_CHANGE;
      const isKept = pcm !== undefined && keep(run, pcm, { isDoubtful });
      const wasTold = run.told !== null;
      run.told = isKept ? "kept" : (run.told ?? "lost");
      if (isKept) isForSelection = Promise.resolve(false);
      if (isKept && wasTold) return;
      if (reason === TASK_IN_FRONT) {
        tell(isKept ? "keptForLater" : "duringTask");
        if (isKept) offer(PROBLEMS.unwrittenKept, { isTold: true });
        return;
      }
      if (isKept && reason === INTERRUPTED) return offer(PROBLEMS.interrupted);
      if (isKept) return offer(isDoubtful ? PROBLEMS.noChange : PROBLEMS.unwrittenKept);
      if (isDoubtful) return tell("unchanged");
      // Without speech to keep, it was a rewrite. The selected text may be gone, and the new one there in part.
      const isRewrite = !pcm && reason !== "selection-gone";
      tell(isRewrite ? "notReplaced" : "unwritten");
    },

    /** Returns the kept speech, or none if it can't be typed now. */
    async take(run: Run): Promise<Buffer[]> {
      const field = kept.has(owner()) ? await readField() : null;
      // The words would be taken as an instruction for selected text.
      if (hasSelection(field) && !(await isForSelection)) return postpone("selected");
      if (field && isUnreadable(field)) {
        run.isInsisted = isWarned;
        isWarned ||= await hasNoField(axReader);
        if (isWarned && !run.isInsisted) return postpone("noField");
      }
      const utterances = kept.take(owner());
      if (utterances.length === 0) tell("unheard");
      return utterances;
    },

    /** The gateway responds. */
    remind(): void {
      if (isReminderDue && kept.isSomething() && !offered) offer(PROBLEMS.keptBefore);
      isReminderDue = false;
    },

    /** An instruction was carried out. */
    changed(run: Run): void {
      kept.dropDoubtful(run);
      cards.lookAgain(); // there may be nothing left to offer
    },

    takeToSave: () => kept.takeToSave(),

    /** Offers speech from before the speaker was away. Wipes the buffers. */
    offerAgain(utterances: readonly Buffer[]): void {
      const origin = { owner: owner(), run: utterances, isSaved: true };
      for (const pcm of utterances) kept.keep(pcm, origin);
      utterances.forEach(scrubBuffer);
      if (utterances.length > 0) offer(PROBLEMS.keptBefore);
    },

    drop: kept.drop,
  };
}

const hasSelection = (field: FieldContext | null): boolean =>
  field?.ok === true && field.selLength > 0;

/** Returns a sentence for a failure that is not the audio's fault and can end, or null for any other. */
function passingCause(error: unknown): string | null {
  if (error instanceof GatewayError)
    return error.action === "retry" || error.action === "wait" ? error.message : null;
  const isLate =
    errorCode(error) === "timeout" || (error instanceof Error && error.name === "TimeoutError");
  return isLate ? PROBLEMS.late : null;
}
