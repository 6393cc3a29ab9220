/**
 * NAME     saved-speech: keeps speech that a quit left untyped until the next start
 * PURPOSE  Recognition can take longer than a quit may wait.
 * SCOPE    createSavedSpeech, for dictation/wire.ts.
 * NOTES    Sealed by the operating system's secure store, in the speaker's account folder, or not written at all.
 */
import { join } from "node:path";
import { createRecapStore } from "#main/notetaker/recap-store.ts";
import type { SecureStore } from "#main/shell/contract.ts";

export interface SavedSpeech {
  /** Adds to what is still saved. */
  save(utterances: readonly Buffer[]): void;
  /** Returns the utterances in the order they were spoken, and removes them. */
  take(): Buffer[];
}

/** `baseDir` is called at every operation: the current account's folder. */
export function createSavedSpeech(secureStore: SecureStore, baseDir: () => string): SavedSpeech {
  const store = createRecapStore(secureStore);
  const path = () => join(baseDir(), "dictation-untyped");

  function take(): Buffer[] {
    const lines = store.readRecap(path()).split("\n").filter(Boolean);
    if (lines.length > 0) store.writeRecap(path(), "");
    return lines.map((line) => Buffer.from(line, "base64"));
  }

  return {
    take,
    save(utterances) {
      if (utterances.length === 0) return;
      const all = [...take(), ...utterances];
      store.writeRecap(path(), all.map((pcm) => pcm.toString("base64")).join("\n"));
    },
  };
}
