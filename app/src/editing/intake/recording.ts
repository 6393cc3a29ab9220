/**
 * NAME     recording: brings an edit request to its recording, asking the user where it must
 * PURPOSE  The lane plans only a recording that was found in a library or chosen by the user.
 */
import { basename, dirname, extname, isAbsolute } from "node:path";
import {
  type Located,
  type LocateAnswer,
  type LocateQuestion,
  type LocateRequest,
  locateRecording,
  type PickerRequest,
  type PickReason,
  type Probe,
  said,
  VIDEO_EXT,
} from "#main/editing/locate/index.ts";
import type { ProbedRecording } from "#main/jobs/listener/recording-facts.ts";
import { jobEditor } from "#main/jobs/video-options/editors.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { RecordingFacts } from "#main/shared/video-wire.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import { UNDECODABLE } from "#page/lib/render-engine/mp4-read/codec-string.ts";
import { FRAGMENTED } from "#page/lib/render-engine/mp4-read/track.ts";
import { libraryForImport } from "./library.ts";

/** A file that can't be edited is answered by the file panel once more. */
export const MAX_PICKS = 2;
const MAX_LINE = 160;

export interface SeparateSound {
  file: string;
  name: string;
  duration_s: number | null;
  channels: number | null;
  rate: number | null;
}

export interface IntakeRequest {
  text: string;
  /** What is on the screen, when it was read. */
  scene?: unknown;
  /** The request names its recording. */
  file?: string | null;
  /** Called with true while a recording is being read, and with false while the user is asked. */
  onReading?: (isReading: boolean) => void;
}

export type Intake =
  | {
      ok: true;
      file: string;
      source: RecordingFacts;
      companion: SeparateSound | null;
      clip: string | null;
      library: string | null;
      /** Where an edit of a recording outside every library goes. */
      into: string | null;
      how: "screen" | "asked" | "picked" | "given";
    }
  | { ok: false; why: "cancelled" | "moved-on" | PickReason; line?: string };

/** "picker": the user wants the file panel. Null: nothing was chosen. */
export type Choice = { id: string } | "picker" | "moved-on" | null;

export interface IntakeDeps {
  probe: Probe;
  /** Rejects with a sentence for the user. */
  facts: (file: string) => Promise<ProbedRecording>;
  /** False for a picture that the app's own exporter can't decode. */
  canExport: (file: string) => Promise<boolean>;
  /** What Final Cut has open. */
  inventory: (extent: { eventsOnly: true }) => Promise<unknown>;
  choose: (question: LocateQuestion) => Promise<Choice>;
  /** `problem`: why the last recording can't be edited. */
  pickFile: (
    panel: PickerRequest,
    problem?: string,
  ) => Promise<{ file: string } | "cancelled" | "moved-on">;
  /** The folder from Settings. */
  outRoot: () => string | null;
  movies?: string;
}

const LINES: Readonly<Record<PickReason, string>> = {
  "not-a-recording": "That file is not a recording I can edit.",
  unreadable: "That recording could not be read.",
  "no-clip": "I couldn't tell which clip you mean.",
  "no-library": "I couldn't find the recording.",
  "no-match": "I couldn't find the recording.",
};
const IN_FRAGMENTS =
  "That recording is stored in fragments, which I can't edit. A converted copy works.";
/** The user can only guess why the panel is back. */
const TOLD_IN_PANEL: ReadonlySet<PickReason> = new Set(["not-a-recording", "unreadable"]);

type How = Extract<Intake, { ok: true }>["how"];

/** What comes after an answer that is not final: another file, or the file panel. */
type Next = { recording: string } | { panel: PickerRequest; why: PickReason; line: string };

export function createLaneIntake(
  services: IntakeDeps,
): (request: IntakeRequest) => Promise<Intake> {
  return async ({ text, file: given, scene, onReading }) => {
    const deps = onReading ? reporting(services, onReading) : services;
    const inventory = await deps.inventory({ eventsOnly: true }).catch(() => null);
    const locate = (request: LocateRequest) =>
      locateRecording(
        { inventory, outRoot: deps.outRoot(), ...request },
        { probe: deps.probe, ...(deps.movies && { movies: deps.movies }) },
      );
    let how: How = given ? "given" : "screen";
    let picks = 0;
    let next = await afterAnswer(await locate(given ? { recording: given } : { scene }), how);
    while (!("ok" in next)) {
      let request: LocateRequest;
      if ("recording" in next) {
        how = "asked";
        request = { ...next, scene }; // still the clip on the screen, with its name and its length
      } else {
        const { panel, why, line } = next;
        if (given || picks >= MAX_PICKS) return { ok: false, why, line };
        picks += 1;
        const picked = await deps.pickFile(panel, TOLD_IN_PANEL.has(why) ? line : undefined);
        if (typeof picked === "string") return { ok: false, why: picked };
        how = "picked";
        request = { recording: picked.file };
      }
      next = await afterAnswer(await locate(request), how);
    }
    return next;

    async function afterAnswer(answer: LocateAnswer, by: How): Promise<Intake | Next> {
      if (answer.status === "pick") {
        const isFragments = answer.reason?.includes(FRAGMENTED);
        const line = isFragments ? IN_FRAGMENTS : LINES[answer.why];
        return { panel: answer.picker, why: answer.why, line };
      }
      if (answer.status === "ask") {
        const choice = await deps.choose(answer.question);
        if (choice === null) return { ok: false, why: "cancelled" };
        if (choice === "moved-on") return { ok: false, why: choice };
        const option =
          choice === "picker" ? null : answer.question.options.find(({ id }) => id === choice.id);
        if (option?.file) return { recording: option.file };
        const panel = answer.question.picker ?? panelBeside(answer.candidates[0]?.listed ?? "");
        return { panel, why: "no-match", line: LINES["no-match"] };
      }
      const read = await readFacts(answer, text, deps);
      if ("line" in read) {
        return { panel: panelBeside(answer.recording.listed), why: "unreadable", line: read.line };
      }
      return found(answer, { ...read, how: by, inventory }, deps);
    }
  };
}

function reporting(deps: IntakeDeps, onReading: (isReading: boolean) => void): IntakeDeps {
  return {
    ...deps,
    facts(file) {
      onReading(true);
      return deps.facts(file);
    },
    async choose(question) {
      onReading(false);
      const choice = await deps.choose(question);
      if (choice !== null && typeof choice !== "string") onReading(true);
      return choice;
    },
    async pickFile(panel, problem) {
      onReading(false);
      const picked = await deps.pickFile(panel, problem);
      if (typeof picked !== "string") onReading(true);
      return picked;
    },
  };
}

function panelBeside(file: string): PickerRequest {
  return { at: dirname(file), packagesAsFolders: true };
}

async function readFacts(
  { recording }: Located,
  text: string,
  { facts, canExport }: IntakeDeps,
): Promise<{ source: RecordingFacts } | { line: string }> {
  try {
    const { fps, ...rest } = await facts(recording.file);
    // Another editor may decode what the app's own exporter doesn't.
    const isForOther = jobEditor(null, text).editor !== "finalcut";
    if (!isForOther && !(await canExport(recording.file))) throw new Error(UNDECODABLE);
    return fps
      ? { source: { ...rest, fps } }
      : { line: "The recording's frame rate could not be read." };
  } catch (error) {
    return { line: `${capitalised(said(errorMessage(error), MAX_LINE))}.` };
  }
}

async function found(
  answer: Located,
  { source, how, inventory }: { source: RecordingFacts; how: How; inventory: unknown },
  deps: IntakeDeps,
): Promise<Intake> {
  let { voice } = answer;
  if (answer.question) {
    const choice = await deps.choose(answer.question);
    if (choice === "moved-on") return { ok: false, why: choice };
    if (choice === null || choice === "picker") return { ok: false, why: "cancelled" };
    const option = answer.question.options.find(({ id }) => id === choice.id);
    const index = answer.companions.findIndex(({ file }) => file === option?.file);
    voice = { ...voice, use: index < 0 ? "camera" : "companion", index: index < 0 ? null : index };
  }
  const library = answer.in_library?.library ?? null;
  return {
    ok: true,
    file: answer.recording.file,
    source,
    companion: companionOf({ ...answer, voice }),
    clip: clipNameOf(answer),
    library,
    into: library ? null : libraryForImport(inventory),
    how,
  };
}

/** The separate sound that is the voice, or null for the camera's own. */
export function companionOf({
  voice,
  companions,
}: Pick<Located, "voice" | "companions">): SeparateSound | null {
  const sound = voice.use === "companion" ? companions[voice.index ?? -1] : undefined;
  if (!sound || !isAbsolute(sound.file)) return null;
  const { file, duration_s, channels, rate } = sound;
  return { file, name: sound.name || basename(file), duration_s, channels, rate };
}

/** "C0004" for a clip made of it, and for the recording itself. */
export function clipNameOf({
  clip,
  recording,
}: Pick<Located, "clip" | "recording">): string | null {
  const base = clip?.base.replace(VIDEO_EXT, "").trim();
  if (base) return base;
  const name = recording.name || basename(recording.file);
  return name.slice(0, name.length - extname(name).length).trim() || null;
}
