/**
 * NAME     contract: the home surface, which is the notch on macOS and the taskbar panel on Windows
 * PURPOSE  Features can open the typing box and handle the surface's buttons.
 * SCOPE    Types only; the `home` feature. To set the surface's activity, use `core.notchHelper`.
 */
import type { Subscribe } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";

export interface OpenBox {
  readonly text: string;
  /** Replaces the text. */
  readonly write: (text: string) => void;
}

export interface Home {
  /** Opens the typing box. `byChord`: the chord opened it, over the app that has the keyboard. */
  readonly openTyping: (how?: { byChord?: boolean }) => Promise<void>;
  /** The notch's typing box while it is open, else null. On Windows the panel's box is a field like any other. */
  readonly openBox: () => OpenBox | null;
  /**
   * Puts a spoken question that was not answered into the typing box, unless the user has begun another there. Call it
   * with "" once a later one is answered.
   */
  readonly giveBack: (question: string) => void;
  /** Puts words that were typed there, and can be sent again, back into the typing box. Ignores all others. */
  readonly giveBackTyped: (words: string) => void;
  /** Shows on the surface that the microphone is open although no key is held. */
  readonly showMicrophone: (use: "recording" | "conversation", isOpen: boolean) => void;
  /** A new surface has started. It knows nothing of what the previous one was sent. */
  readonly onStarted: Subscribe;
  /** True: the typing box was opened, or the user typed in it. False: the words were sent. */
  readonly onTyping: Subscribe<[isTyping: boolean]>;
  /** The other apps that use the microphone have changed. The argument is a JSON list, or "" once nothing reports them. */
  readonly onMicUse: Subscribe<[apps: string]>;
  readonly parts: Parts<HomeParts>;
}

export interface HomeParts {
  /** Ends listening that the app started. Returns true if there was any. */
  stopOwnListening: () => boolean;
  /** Stops the live tasks, for a typed stop. `isForAnswer`: it has stopped an answer. */
  stopRuns: (words: string, how: { isForAnswer: boolean }) => unknown;
  /** Handles the Speak button. By default the user is asked to type instead. */
  speakTapped: () => unknown;
  /** Reads a document for the next question. Rejects if the file may not or cannot be read. */
  attachFile: (path: string) => Promise<string>;
}
