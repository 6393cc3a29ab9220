/**
 * NAME     saved-speech: keeps speech that a quit or a sign-out left untyped until its speaker is back
 * PURPOSE  Recognition can take longer than a quit may wait, and no other account may be offered the words.
 * SCOPE    createSavedSpeech and saveForSpeaker, for dictation/wire.ts.
 * NOTES    Sealed by the operating system's secure store, in the speaker's account folder, or not written at all.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { createRecapStore } from "#main/notetaker/recap-store.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";
import { PROBLEMS } from "./problems.ts";
import type { Dictation } from "./session.ts";

export const LOST_AT_QUIT =
  "I couldn’t save the last words you dictated before Ottervale quit. Please say them again.";

export interface SavedSpeech {
  /** Adds to what is still saved. Returns false if they could not be written. */
  save(utterances: readonly Buffer[]): boolean;
  /** Returns the utterances in the order they were spoken, and removes them. */
  take(): Buffer[];
  /** Remembers that words could not be written. The mark needs no secure store, and no room for words. */
  markLost(): void;
  /** Returns whether words were lost. True only once. */
  takeLost(): boolean;
}

/** `baseDir` is called at every operation: the current account's folder. */
export function createSavedSpeech(secureStore: SecureStore, baseDir: () => string): SavedSpeech {
  const store = createRecapStore(secureStore);
  const path = () => join(baseDir(), "dictation-untyped");
  const markPath = () => join(baseDir(), "dictation-lost");

  const readLines = () => store.readRecap(path()).split("\n").filter(Boolean);

  return {
    take() {
      const lines = readLines();
      if (lines.length > 0) store.writeRecap(path(), "");
      return lines.map((line) => Buffer.from(line, "base64"));
    },
    save(utterances) {
      if (utterances.length === 0) return true;
      const added = utterances.map((pcm) => pcm.toString("base64"));
      return store.writeRecap(path(), [...readLines(), ...added].join("\n"));
    },
    markLost: () => attempt(() => writeFileAtomicSync(markPath(), "")),
    takeLost() {
      const isLost = existsSync(markPath());
      if (isLost) attempt(() => rmSync(markPath(), { force: true }));
      return isLost;
    },
  };
}

interface Deps extends Pick<
  Core,
  "clock" | "onAccountMove" | "onQuit" | "onStartup" | "send" | "tick"
> {
  saved: SavedSpeech;
  settings: Pick<Core["settings"], "currentAccountNamespace">;
  dictation: Pick<Dictation, "takeUntyped" | "forgetDictated" | "offerUntyped">;
  isSignedIn: boolean;
  /** The signed-in account's own folder is open, and a card can be shown. */
  canOffer: () => boolean;
  tell: (message: string) => void;
}

/** Saves what is not typed yet when the app quits or the account is left, and offers it once the speaker is back. */
export function saveForSpeaker(deps: Deps): void {
  const { saved, settings, dictation, onAccountMove, onQuit } = deps;
  const isInAccount = () => isAccountKey(settings.currentAccountNamespace());
  /** False after a sign-out. If the disk then refuses to open another folder, the next speaker is in somebody else's. */
  let isSpeakersFolder = deps.isSignedIn && isInAccount();
  let isOfferDue = true;

  /** Returns false if the speaker's words could not be written. */
  function save(): boolean {
    const untyped = dictation.takeUntyped();
    const isSaved = !isSpeakersFolder || saved.save(untyped);
    untyped.forEach(scrubBuffer);
    return isSaved;
  }

  onAccountMove("leaving", () => {
    if (!isSpeakersFolder) return; // what was said since the sign-in stays in memory
    // Deferred: the rest of the move takes the previous account's cards down.
    if (!save()) deps.clock.after(0, () => deps.tell(PROBLEMS.notKept));
    dictation.forgetDictated();
    isSpeakersFolder = false;
    isOfferDue = true;
  });
  onAccountMove("enter", () => {
    isSpeakersFolder = isInAccount();
    isOfferDue = true;
  });
  /** Only the next start can still tell the user. */
  const saveAtQuit = () => save() || saved.markLost();
  onQuit("metered-work", saveAtQuit); // the quit waits no longer for the last words
  onQuit("session-end", saveAtQuit);
  deps.onStartup("home", () => {
    deps.tick.add("untyped-speech", () => {
      if (!isOfferDue || !deps.canOffer()) return;
      isOfferDue = false;
      isSpeakersFolder = true;
      // Other notices of the start may follow at once.
      if (saved.takeLost()) deps.send("notice", { message: LOST_AT_QUIT, kind: "warning" });
      dictation.offerUntyped(saved.take());
    });
  });
}
