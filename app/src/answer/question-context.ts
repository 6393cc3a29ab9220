/**
 * NAME     question-context: gathers what the model is sent with a typed question
 * PURPOSE  The answer doesn't wait for a slow screenshot or search. What is late is left out.
 * SCOPE    gatherContext and scheduleAnalysis, for lane.ts; ContextParts, the hooks that they read through
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import type { DrawnOn, Question, ScreenPicture, UserFacts } from "#main/moxel/question/question.ts";
import { helperDeadline } from "#main/platform/io.ts";
import { settleWithin } from "#main/providers/ixo/questions.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";

export interface ContextParts {
  /** Rejects when the screen may not be recorded. */
  captureAskPicture(question?: Question): Promise<ScreenPicture | null>;
  noticeScreenPermissionOnce(): void;
  /**
   * Reads the app that the question is about. The returned function lists its elements, one per line, in image pixels
   * at the given scale.
   */
  screenInventory(question: Question): Promise<(imageScale: number) => string>;
  /** Reads the selected text, if the question is about that. */
  selectedText(question: Question): Promise<SelectedText | null>;
  frameLight(image: string): boolean | null;
  framePage(image: string, resizeScale: number): PageMap | null;

  /** What the gateway is told about the user. Includes the attached documents. */
  userFacts(question: Question): Promise<UserFacts>;
}

export interface SelectedText {
  /** As a prompt takes it. */
  context: string;
  /** What the user is told instead of an answer, because it is in a password field. */
  refusal: string;
}

/** Context that has not arrived by then is left out. */
const GATHER_MS = 3_000;
/**
 * Longer than GATHER_MS: the answer needs the screenshot, and a busy computer takes seconds to
 * capture one.
 */
const PICTURE_MS = 10_000;
/** Analysing the screenshot blocks the event loop, so it waits until the request has been written. */
const ANALYSE_AFTER_MS = 200;

export interface Gathered {
  context: string;
  user: UserFacts | null;
  /** See `SelectedText`. */
  refusal: string;
}

/** Gathers the screenshot, what the gateway is told about the user, and what is on the screen. */
export async function gatherContext(
  parts: Partial<ContextParts>,
  question: Question,
): Promise<Gathered> {
  const inTime = async <T>(pending: Promise<T> | undefined, ms = GATHER_MS): Promise<T | null> =>
    pending ? settleWithin(pending, ms) : null;
  const [picture, user = null, selected, inventory] = await Promise.all([
    capture(parts, question),
    parts.userFacts?.(question),
    inTime(parts.selectedText?.(question), helperDeadline(GATHER_MS)),
    inTime(parts.screenInventory?.(question)),
  ]);
  const onScreen = inventory?.(picture?.resizeScale ?? 1);
  const context = [selected?.context, onScreen].filter(Boolean).join("\n\n");
  return { user, context, refusal: selected?.refusal ?? "" };
}

async function capture(
  parts: Partial<ContextParts>,
  question: Question,
): Promise<ScreenPicture | null> {
  question.picture ??= parts.captureAskPicture?.(question) ?? null;
  const pending = question.picture?.catch(() => {
    attempt(() => parts.noticeScreenPermissionOnce?.());
    return null;
  });
  const picture = pending ? await settleWithin(pending, helperDeadline(PICTURE_MS)) : null;
  question.drawnOn.picture = picture;
  return picture;
}

/** Analyses the screenshot once, while the model thinks. `runNow` does it at once. */
export function scheduleAnalysis(
  parts: Partial<ContextParts>,
  clock: Pick<Clock, "after">,
  drawnOn: DrawnOn,
): { runNow(): void; cancel(): void } {
  let { picture } = drawnOn;
  const stopTimer = clock.after(ANALYSE_AFTER_MS, runNow);
  function cancel(): void {
    picture = null;
    stopTimer();
  }
  function runNow(): void {
    const taken = picture;
    cancel();
    if (!taken) return;
    attempt(() => {
      drawnOn.light = parts.frameLight?.(taken.image) ?? null;
      drawnOn.page = parts.framePage?.(taken.image, taken.resizeScale) ?? null;
    });
  }
  return { runNow, cancel };
}
