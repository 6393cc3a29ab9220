/**
 * NAME     question-context: gathers what the model is sent with a typed question
 * PURPOSE  The answer doesn't wait for a slow screenshot or search. What is late is left out.
 * SCOPE    gatherContext and scheduleAnalysis, for lane.ts; ContextParts, the hooks that they read through
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import { attachedMaterial } from "#main/knowledge/ingest/drop-passages.ts";
import { helperDeadline } from "#main/platform/io.ts";
import { settleWithin } from "#main/providers/ixo/questions.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";

/** Screenshot of the display under the pointer, as sent to the model. */
export interface AskPicture {
  /** A data URL. */
  image: string;
  /** Native pixels per image pixel. */
  resizeScale: number;
  displayId: number;
}

export interface ContextParts {
  /** Rejects when the screen may not be recorded. */
  captureAskPicture(): Promise<AskPicture | null>;
  noticeScreenPermissionOnce(): void;
  /**
   * Reads the frontmost app, to name its elements and to place the answer's marks. The returned
   * function lists the elements, one per line, in image pixels at the given scale. With `begun`, the
   * previous answer may still be drawn, so its marks keep their own read until that resolves.
   */
  screenInventory(words: string, begun?: Promise<void>): Promise<(imageScale: number) => string>;
  frameLight(image: string): boolean | null;
  framePage(image: string, resizeScale: number): PageMap | null;

  /** Returns the passages of the user's documents that are relevant to the question. */
  knowledgeExcerpts(words: string): Promise<string>;
}

export interface TypedOver {
  picture: Promise<AskPicture | null>;
  inventory: ContextParts["screenInventory"];
  /** The app's id. A task starts there. */
  app: string | null;
}

/**
 * Per-turn state, so that a screenshot arriving after a cancel does not affect the next question.
 */
export interface DrawnOn {
  scale: number;
  display: number | null;
  light: boolean | null;
  page: PageMap | null;
  mark: string | null;
}

export const noPicture = (): DrawnOn => ({
  scale: 1,
  display: null,
  light: null,
  page: null,
  mark: null,
});

interface Question {
  words: string;
  /** See `AskOptions`. */
  waited?: true;
  dropChunks?: readonly string[] | Promise<readonly string[]> | undefined;
  typedOver?: (() => TypedOver | null) | undefined;
  drawnOn: DrawnOn;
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

/**
 * Gathers the screenshot and context, in order: a dropped document, the user's documents, the
 * screen's elements. `begun` resolves at the answer's first word.
 */
export async function gatherContext(
  parts: Partial<ContextParts>,
  { words, waited, dropChunks = [], typedOver, drawnOn }: Question,
  begun: Promise<void>,
): Promise<{ picture: AskPicture | null; context: string }> {
  const over = typedOver?.() ?? null;
  const inventoryOf = over?.inventory ?? parts.screenInventory;
  const inTime = async <T>(pending: Promise<T> | undefined): Promise<T | null> =>
    pending ? settleWithin(pending, GATHER_MS) : null;
  const [picture, dropped, excerpts, inventory] = await Promise.all([
    capture(parts, drawnOn, over),
    Promise.resolve(dropChunks).then((chunks) => attachedMaterial(words, chunks)),
    inTime(parts.knowledgeExcerpts?.(words)),
    inTime(inventoryOf?.(words, waited && begun)),
  ]);
  const onScreen = inventory?.(picture?.resizeScale ?? 1);
  return { picture, context: [dropped, excerpts, onScreen].filter(Boolean).join("\n\n") };
}

async function capture(
  parts: Partial<ContextParts>,
  on: DrawnOn,
  over: TypedOver | null,
): Promise<AskPicture | null> {
  const taken = over?.picture ?? parts.captureAskPicture?.();
  const pending = taken?.catch(() => {
    attempt(() => parts.noticeScreenPermissionOnce?.());
    return null;
  });
  const picture = pending ? await settleWithin(pending, helperDeadline(PICTURE_MS)) : null;
  if (picture) {
    on.scale = picture.resizeScale;
    on.display = picture.displayId;
  }
  return picture;
}

/** Analyses the screenshot once, while the model thinks. `runNow` does it at once. */
export function scheduleAnalysis(
  parts: Partial<ContextParts>,
  clock: Pick<Clock, "after">,
  picture: AskPicture | null,
  on: DrawnOn,
): { runNow(): void; cancel(): void } {
  let waiting = picture;
  const stopTimer = clock.after(ANALYSE_AFTER_MS, runNow);
  function cancel(): void {
    waiting = null;
    stopTimer();
  }
  function runNow(): void {
    if (waiting) readPicture(parts, waiting, on);
    cancel();
  }
  return { runNow, cancel };
}

function readPicture(
  parts: Partial<ContextParts>,
  { image, resizeScale }: AskPicture,
  on: DrawnOn,
): void {
  attempt(() => {
    on.light = parts.frameLight?.(image) ?? null;
    on.page = parts.framePage?.(image, resizeScale) ?? null;
  });
}
