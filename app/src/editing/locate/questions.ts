/**
 * NAME     questions: which recording is meant, and which sound is its voice
 */
import { clockText } from "#main/jobs/plain-text.ts";
import type { Clip } from "./clip.ts";
import type { Companion } from "./companions.ts";
import { said } from "./said.ts";
import type { Candidate } from "./search.ts";

/**
 * The voice question spends one of these on the camera sound, so it shows at most five companions.
 */
const MAX_OPTIONS = 6;
/**
 * The "…" counts too: a name of 61 characters keeps at most 59 of them.
 */
const MAX_NAME = 60;
const MAX_EVENT = 40;

/** The system's file panel, with packages opened as folders. */
export interface PickerRequest {
  at: string;
  packagesAsFolders: true;
}

export interface LocateOption {
  /**
   * A letter given by position, so it has a meaning only within its own question.
   */
  id: string;
  label: string;
  choice: "recording" | "companion" | "camera";
  /**
   * Null for the camera sound, which needs no separate file.
   */
  file: string | null;
}

export interface LocateQuestion {
  id: "locate-recording" | "locate-voice";
  text: string;
  options: LocateOption[];
  /** How many are not shown. */
  more: number;
  /**
   * The `id` of one of the options, or null when none is suggested.
   */
  default: string | null;
  picker: PickerRequest | null;
}

/** "a", "b", "c" */
const letter = (index: number): string => String.fromCodePoint(97 + index);

export function recordingQuestion(
  clip: Clip,
  candidates: readonly Candidate[],
  picker: PickerRequest,
): LocateQuestion {
  // The cut keeps the caller's order, so the best matches must come first. Nine candidates give
  // six options and a `more` of 3.
  const shown = candidates.slice(0, MAX_OPTIONS);
  return {
    id: "locate-recording",
    text: `Which recording is “${said(clip.name, MAX_NAME)}”?`,
    options: shown.map((found, index) => ({
      id: letter(index),
      label: [said(found.name, MAX_NAME), clockText(found.duration_s), said(found.event, MAX_EVENT)]
        .filter(Boolean)
        .join(" · "),
      choice: "recording",
      file: found.listed, // as listed, so that its library and the sounds beside it stay known
    })),
    more: candidates.length - shown.length,
    default: null,
    picker,
  };
}

/**
 * `preferred` is an index into `companions`, not an option's letter.
 */
export function voiceQuestion(
  companions: readonly Companion[],
  preferred: number | null,
  name: string,
): LocateQuestion {
  const [only, ...others] = companions;
  // A single companion becomes a choice of two with "a" as the default, whatever `preferred` says.
  // An empty list goes on below, where the camera sound is the only option.
  if (only && others.length === 0) {
    return {
      id: "locate-voice",
      text: `Use the separate recording “${said(only.name, MAX_NAME)}” as the voice, with the camera sound muted?`,
      options: [
        { id: "a", label: "The separate recording", choice: "companion", file: only.file },
        { id: "b", label: "The camera sound", choice: "camera", file: null },
      ],
      more: 0,
      default: "a",
      picker: null,
    };
  }
  // With eight companions, "a" to "e" are sounds, "f" is the camera and `more` is 3. A `preferred`
  // of 5 is then not shown and must give no default, since its letter would pick the camera.
  const shown = companions.slice(0, MAX_OPTIONS - 1);
  return {
    id: "locate-voice",
    text: `Which sound is the voice of “${said(name, MAX_NAME)}”?`,
    options: [
      ...shown.map((sound, index) => ({
        id: letter(index),
        label: `${said(sound.name, MAX_NAME)} · ${clockText(sound.duration_s)}`,
        choice: "companion" as const,
        file: sound.file,
      })),
      { id: letter(shown.length), label: "The camera sound", choice: "camera", file: null },
    ],
    more: companions.length - shown.length,
    default: preferred !== null && preferred < shown.length ? letter(preferred) : null,
    picker: null,
  };
}
