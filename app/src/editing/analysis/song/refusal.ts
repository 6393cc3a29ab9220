/**
 * NAME     refusal: why a song can't be used, as a sentence to say aloud
 */
const MESSAGES = {
  protected:
    "That song is copy-protected, so I can't cut your film to it. Pick a DRM-free file you own.",
  "not-audio": "That isn't a song file I can use: choose an m4a, mp3, wav, aiff, caf or aac file.",
  "no-sound": "That file has no sound to cut to.",
  "too-long": "That song is longer than 12 minutes; pick one song, not a mix.",
  "too-short": "That song is shorter than 5 seconds.",
  unreadable: "This Mac couldn't read that song.",
} as const;

export class SongRefused extends Error {
  override readonly name = "SongRefused";
  readonly code: string;

  constructor(code: string, options?: ErrorOptions) {
    super(
      new Map<string, string>(Object.entries(MESSAGES)).get(code) ?? MESSAGES.unreadable,
      options,
    );
    this.code = code;
  }
}

/** Callers refuse songs for reasons of their own, too. Those keep their code. */
export function songRefusal(
  code: keyof typeof MESSAGES | (string & {}),
  cause?: unknown,
): SongRefused {
  return new SongRefused(code, { cause });
}
