/**
 * NAME     reference: learns the style or the colour of a video to match
 * PURPOSE  Only numbers about the video leave this computer, and none are kept.
 */
import { isAbsolute } from "node:path";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { SoundWindow } from "#main/shared/video-wire.ts";
import { audioWindows } from "../../listener/audio-windows.ts";
import type { PcmSource } from "../../listener/pcm-source.ts";
import type { ProbedRecording } from "../../listener/recording-facts.ts";
import { problemsOf } from "../failure.ts";
import type { Backend, NotDone } from "../types.ts";

export interface ReferenceDeps {
  probe: (file: string) => Promise<ProbedRecording>;
  /** Reads shots, captions and colours as numbers. */
  read: (
    file: string,
    options: { source: ProbedRecording },
  ) => Promise<{ ok: true; facts: UnknownRecord } | { ok: false; why: string }>;
  /**
   * The caller must close the source that this returns, as referenceWindows does even after a
   * failure.
   */
  decode: (file: string, signal: AbortSignal) => Promise<PcmSource>;
}

interface Request {
  use: "style" | "colour";
  /** The recording that is being edited. */
  edited: string;
  /**
   * Null means that nothing was chosen. It is asked only once the dependencies are known to exist,
   * so no choice is wasted.
   */
  pick: () => Promise<string | null>;
  backend: Backend;
}

/** One minute each. */
const REFERENCE_WINDOWS = 5;
const UNREAD = "that video could not be read";

/**
 * Checks the picked file, reads its facts and has the engine turn them into a style. Most failures
 * come back as an ask with its reason, not as a throw.
 */
export async function referenceOf(
  { use, edited, pick, backend }: Request,
  deps: ReferenceDeps | null,
): Promise<{ use: Request["use"]; style: UnknownRecord } | Omit<NotDone, "kind">> {
  const not = (why: string) => ({ ask: `the ${use} of a video you pick`, why });
  if (!deps) return not("this app cannot read a video to match here");
  const file = await pick();
  if (!file || !isAbsolute(file)) return not("no video to match was chosen");
  if (file === edited) return not("that is the recording being edited: pick another video");
  const source = await deps.probe(file).catch(() => null);
  // Written as a negated "greater than zero", so a NaN size or duration is refused as well.
  if (!source || !(source.duration_s > 0 && source.width > 0 && source.height > 0)) {
    return not(UNREAD);
  }
  const read = await deps.read(file, { source });
  if (!read.ok) return not(read.why ? `${UNREAD}: ${read.why}` : UNREAD);

  // Sound matters only to a style. For a colour nothing is decoded, and an empty list leaves the
  // windows key out below.
  const windows = use === "style" ? await referenceWindows(file, backend, deps) : [];
  const reference = { facts: read.facts, ...(windows.length > 0 && { windows }) };
  let answer: unknown;
  try {
    answer = await backend.engine.style({ name: "Your reference", references: [reference] });
  } catch (error) {
    return not(`its style could not be read: ${problemsOf(error)[0] ?? ""}`);
  }
  const style = isRecord(answer) ? answer["style"] : null;
  if (!isRecord(style)) return not("its style could not be read");
  // A style without colour still serves the "style" use, so only a colour request fails here.
  if (use === "colour" && !style["colour"]) return not("no colour could be read from it");
  return { use, style };
}

/** Returns no windows if any of them fails. */
async function referenceWindows(
  file: string,
  { engine }: Backend,
  { decode }: ReferenceDeps,
): Promise<SoundWindow[]> {
  let sound: PcmSource | null = null;
  const windows: SoundWindow[] = [];
  try {
    sound = await decode(file, new AbortController().signal);
    for (const { index, offset_s, wav } of audioWindows(sound)) {
      // Indexes 0 to 4 are sent, so at most five minutes of sound are read however long the video
      // is.
      if (index >= REFERENCE_WINDOWS) break;
      const window = await engine.audio(wav, { key: "main", index, offset_s });
      // An answer of another shape ends the loop but keeps the windows before it; a throw discards
      // them all.
      if (!isSoundWindow(window)) break;
      windows.push(window);
    }
    return windows;
  } catch {
    // Sound is optional: the style is then learned from the facts alone.
    return [];
  } finally {
    // Still null when decode itself failed.
    sound?.close();
  }
}

function isSoundWindow(value: unknown): value is SoundWindow {
  return isRecord(value) && isNumber(value["duration_s"]) && Array.isArray(value["levels"]);
}
