/**
 * NAME     microphone: what pages hear as the microphone in the development shell
 * PURPOSE  Journeys and the viewer speak to the app on a computer without a microphone.
 * SCOPE    Exports createMicrophone and the Microphone type.
 */
import { readFile } from "node:fs/promises";

export interface Microphone {
  /** Called each time a page opens the microphone. Returns a WAV file to play, or null for this computer's own device. */
  open(): Promise<Uint8Array | null>;
  /** Called when a page has played the sound of its latest opening to its end. */
  ended(): void;
  /**
   * Plays a WAV file to each page that opens the microphone, until one has played it whole. Resolves false if none
   * opens it, or none gets to the end, within `patienceMs` more than that takes.
   */
  play(sound: { wav: Uint8Array; durationMs: number; patienceMs: number }): Promise<boolean>;
}

/** @param file Played whenever nothing else is. It is read at each opening. */
export function createMicrophone(file?: string): Microphone {
  let playing: { wav: Uint8Array; opened(): void; finish(isWhole: boolean): void } | null = null;
  return {
    async open() {
      playing?.opened();
      return playing?.wav ?? (file === undefined ? null : readFile(file));
    },
    ended: () => playing?.finish(true),
    play({ wav, durationMs, patienceMs }) {
      playing?.finish(false);
      return new Promise((resolve) => {
        let timer = setTimeout(() => finish(false), patienceMs);
        const finish = (isWhole: boolean) => {
          clearTimeout(timer);
          playing = null;
          resolve(isWhole);
        };
        // The app reopens a microphone that is slow to start, and the sound then starts again.
        const opened = () => {
          clearTimeout(timer);
          timer = setTimeout(() => finish(false), durationMs + patienceMs);
        };
        playing = { wav, opened, finish };
      });
    },
  };
}
