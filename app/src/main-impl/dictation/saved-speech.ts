/**
 * NAME     saved-speech: keeps speech that a quit or a sign-out left untyped until its speaker is back
 * PURPOSE  Recognition can take longer than a quit may wait, and no other account may be offered the words.
 * SCOPE    createSavedSpeech and saveForSpeaker, for dictation/wire.ts.
 * NOTES    Sealed by the operating system's secure store, in the speaker's account folder, or not written at all.
 */
import { join } from "node:path";
import { createRecapStore } from "#main/notetaker/recap-store.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";
import type { Dictation } from "./session.ts";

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

interface Deps extends Pick<Core, "onAccountMove" | "onQuit" | "onStartup" | "tick"> {
  saved: SavedSpeech;
  settings: Pick<Core["settings"], "currentAccountNamespace">;
  dictation: Pick<Dictation, "takeUntyped" | "forgetDictated" | "offerUntyped">;
  isSignedIn: boolean;
  /** The signed-in account's own folder is open, and a card can be shown. */
  canOffer: () => boolean;
}

/** Saves what is not typed yet when the app quits or the account is left, and offers it once the speaker is back. */
export function saveForSpeaker(deps: Deps): void {
  const { saved, settings, dictation, onAccountMove, onQuit } = deps;
  const isInAccount = () => isAccountKey(settings.currentAccountNamespace());
  /** False after a sign-out. If the disk then refuses to open another folder, the next speaker is in somebody else's. */
  let isSpeakersFolder = deps.isSignedIn && isInAccount();
  let isOfferDue = true;

  function save(): void {
    const untyped = dictation.takeUntyped();
    if (isSpeakersFolder) saved.save(untyped);
    untyped.forEach(scrubBuffer);
  }

  onAccountMove("leaving", () => {
    if (!isSpeakersFolder) return; // what was said since the sign-in stays in memory
    save();
    dictation.forgetDictated();
    isSpeakersFolder = false;
    isOfferDue = true;
  });
  onAccountMove("enter", () => {
    isSpeakersFolder = isInAccount();
    isOfferDue = true;
  });
  onQuit("metered-work", save); // the quit waits no longer for the last words
  onQuit("session-end", save);
  deps.onStartup("home", () => {
    deps.tick.add("untyped-speech", () => {
      if (!isOfferDue || !deps.canOffer()) return;
      isOfferDue = false;
      isSpeakersFolder = true;
      dictation.offerUntyped(saved.take());
    });
  });
}
