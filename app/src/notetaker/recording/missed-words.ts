/**
 * NAME     missed-words: remembers that the app quit before a call's last words were in the notes
 * PURPOSE  Over a lost connection they can be minutes of speech. Only the next start can still tell the user.
 * SCOPE    createMissedWords, for the Notetaker's wire.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

const MARK_FILE = "words-missed";

export interface MissedWords {
  /** Call when the app begins to quit. Resolves as `lastWords` does. */
  readonly watch: (lastWords: Promise<void>) => Promise<void>;
  /** Call when the quit waits no longer. What has not arrived by now is missing. */
  readonly giveUp: () => void;
  /** Call after the last attempt to save them. It may have failed, for example because the disk is full. */
  readonly saved: (isWritten: boolean) => void;
  /** Returns whether the previous run's notes miss words. True only once. */
  readonly take: () => boolean;
}

/** `baseDir` is called at every operation: the current account's folder. */
export function createMissedWords(baseDir: () => string): MissedWords {
  const markPath = () => join(baseDir(), MARK_FILE);
  const clear = () => attempt(() => rmSync(markPath(), { force: true }));
  let isGivenUp = false;
  let isWhole = false;
  return {
    async watch(lastWords) {
      attempt(() => writeFileAtomicSync(markPath(), ""));
      await lastWords;
      isWhole = !isGivenUp;
    },
    giveUp: () => void (isGivenUp = true),
    saved(isWritten) {
      if (isWhole && isWritten) clear();
    },
    take() {
      const isMissing = existsSync(markPath());
      if (isMissing) clear();
      return isMissing;
    },
  };
}
