/**
 * NAME     microphone: what pages hear as the microphone in the development shell
 * PURPOSE  Journeys and the viewer speak to the app on a computer without a microphone.
 * SCOPE    Exports createMicrophone, and the types Microphone and MicrophoneSound.
 */
import { readFile } from "node:fs/promises";

export interface MicrophoneSound {
  /** A WAV file. Null if the microphone is unplugged. */
  wav: Uint8Array | null;
  opening: number;
  /** This computer's own microphone is heard instead, if it has one. */
  isSpare?: boolean;
  /** The page plays silence until `mayStart` resolves. */
  waits?: boolean;
}

export interface Microphone {
  /** Called each time a page opens the microphone. Returns what to play, or null for this computer's own device. */
  open(): Promise<MicrophoneSound | null>;
  /** Opens what `play` is playing. Null if it plays nothing. For a native capture, which has a file of its own. */
  openPlayed(): MicrophoneSound | null;
  /** Resolves when a sound that waits may start. */
  mayStart(): Promise<void>;
  /** Called when a page may not open the microphone. */
  refused(): void;
  /** Called when a page has played the sound of an opening to its end, or has closed the microphone before. */
  ended(opening: number, isWhole: boolean): void;
  /**
   * Plays a WAV file to each page that opens the microphone, until the latest has played it whole. Resolves false if none
   * may open it, none opens it within `patienceMs`, or the latest closes it early and none reopens it.
   */
  play(sound: PlayedSound): Promise<boolean>;
}

interface PlayedSound {
  wav: Uint8Array;
  durationMs: number;
  patienceMs: number;
  /** Called at each opening by a page. The sound starts once it resolves. */
  isHeard?: () => Promise<void>;
}

interface Playing extends Pick<PlayedSound, "wav" | "isHeard"> {
  /** The latest opening that plays it. */
  opening: number | null;
  opened(): void;
  closedEarly(): void;
  finish(isWhole: boolean): void;
}

/** An app that reopens the microphone does so at once. */
const REOPEN_SHARE = 0.1;

/**
 * @param file Played whenever nothing else is. It is read at each opening; remove it to unplug the microphone.
 * @param isSpare The file only stands in for a microphone that this computer lacks.
 */
export function createMicrophone(file?: string, isSpare = false): Microphone {
  let openings = 0;
  let playing: Playing | null = null;
  function openPlayed(): MicrophoneSound | null {
    if (!playing) return null;
    playing.opening = ++openings;
    playing.opened();
    const { wav, opening, isHeard } = playing;
    return { wav, opening, ...(isHeard && { waits: true }) };
  }
  return {
    openPlayed,
    async open() {
      const played = openPlayed();
      if (played || file === undefined) return played;
      const opening = ++openings;
      return { wav: await readIfPresent(file), opening, isSpare };
    },
    mayStart: async () => playing?.isHeard?.(),
    refused: () => playing?.finish(false),
    ended(opening, isWhole) {
      if (playing?.opening !== opening) return;
      if (isWhole) playing.finish(true);
      else playing.closedEarly();
    },
    play({ durationMs, patienceMs, ...sound }) {
      playing?.finish(false);
      return new Promise((resolve) => {
        let timer: NodeJS.Timeout | undefined;
        const finish = (isWhole: boolean) => {
          clearTimeout(timer);
          playing = null;
          resolve(isWhole);
        };
        const giveUpAfter = (ms: number) => {
          clearTimeout(timer);
          timer = setTimeout(() => finish(false), ms);
        };
        giveUpAfter(patienceMs);
        playing = {
          ...sound,
          opening: null,
          opened: () => giveUpAfter(durationMs + patienceMs),
          // The app reopens a microphone that is slow to start or was unplugged, and the sound then starts again.
          closedEarly: () => giveUpAfter(patienceMs * REOPEN_SHARE),
          finish,
        };
      });
    },
  };
}

async function readIfPresent(file: string): Promise<Uint8Array | null> {
  try {
    return await readFile(file);
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "ENOENT") return null;
    throw error;
  }
}
