/**
 * NAME     editor-lock: lets one need at a time use the editors
 * PURPOSE  Its steps drive the input, and what they did is judged by what the editor then shows.
 * SCOPE    createEditorLock. A need is identified by the signal that stops it.
 */
import { deferred } from "#main/shared/async.ts";

interface Hold {
  signal: AbortSignal;
  /** It only reads what the editor shows, and ends soon. */
  isLook: boolean;
  over: Promise<void>;
}

export type EditorLock = ReturnType<typeof createEditorLock>;

export function createEditorLock() {
  let holder: Hold | null = null;

  return {
    /** Runs the work once no look is under way. Returns null when another need has the editors. */
    async hold<Result>(
      { signal, isLook = false }: { signal: AbortSignal; isLook?: boolean },
      work: () => Promise<Result>,
    ): Promise<Result | null> {
      while (holder?.isLook) await holder.over;
      if (holder) return null;
      const over = deferred<void>();
      holder = { signal, isLook, over: over.promise };
      try {
        return await work();
      } finally {
        holder = null;
        over.resolve();
      }
    },
    isHeld: () => holder !== null && !holder.isLook,
    isHeldBy: (signal: AbortSignal) => holder?.signal === signal,
  };
}
