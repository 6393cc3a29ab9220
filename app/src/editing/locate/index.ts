/**
 * NAME     locate: finds the recording that an edit request means
 * PURPOSE  An edit is made of the user's own file. None is ever guessed: when in doubt, the user is asked.
 * SCOPE    locateRecording; read only
 */
import { lstat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, extname, isAbsolute, join, normalize } from "node:path";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { type Clip, clipFromScene, clipOfRequest } from "./clip.ts";
import { type Companion, companionsOf, type Probe } from "./companions.ts";
import {
  isStore,
  knownLibraries,
  libraryOf,
  type LibraryPlace,
  type LibraryRequest,
  mediaFolders,
  type Note,
  resolveEntry,
  VIDEO_EXT,
} from "./library.ts";
import {
  type LocateQuestion,
  type PickerRequest,
  recordingQuestion,
  voiceQuestion,
} from "./questions.ts";
import { type EditFolder, resultFolderFor } from "./result-folder.ts";
import { type Candidate, lengthOf, searchRecordings } from "./search.ts";

export { type Clip, clipFromScene, clipOfRequest, timecodeSeconds } from "./clip.ts";
export type { Companion, Probe } from "./companions.ts";
export { libraryOf, VIDEO_EXT } from "./library.ts";
export type { LocateOption, LocateQuestion, PickerRequest } from "./questions.ts";
export { resultFolderFor } from "./result-folder.ts";
export { said } from "./said.ts";
export type { Candidate } from "./search.ts";

export interface LocateRequest extends LibraryRequest {
  /** What is on the screen, with Final Cut in front. */
  scene?: unknown;
  clip?: unknown;
  frameDuration?: Rational | null;
  /** The user's own choice. It is never searched for. */
  recording?: string | null;
  outRoot?: string | null;
}

export interface LocateDeps {
  probe: Probe;
  home?: string;
  movies?: string;
}

export type PickReason = "not-a-recording" | "unreadable" | "no-clip" | "no-library" | "no-match";

export interface Located {
  status: "located";
  clip: Clip | null;
  recording: Omit<Candidate, "library" | "event">;
  in_library: { library: string; name: string; event: string; original_media: boolean } | null;
  companions: Companion[];
  voice: { use: "camera" | "companion" | null; index: number | null; confirmed: null };
  question: LocateQuestion | null;
  resultFolder: EditFolder;
  notes: string[];
}

export type LocateAnswer =
  | Located
  | {
      status: "ask";
      clip: Clip;
      question: LocateQuestion;
      candidates: Candidate[];
      notes: string[];
    }
  | {
      status: "pick";
      why: PickReason;
      /** What the system says of a file that it can't read. */
      reason: string | null;
      clip: Clip | null;
      picker: PickerRequest;
      notes: string[];
    };

export async function locateRecording(
  request: LocateRequest,
  deps: LocateDeps,
): Promise<LocateAnswer> {
  const movies = deps.movies ?? join(deps.home ?? homedir(), "Movies");
  const notes = new Set<string>();
  const tools = { probe: deps.probe, note: (word: string) => void notes.add(word) };
  const clip =
    request.clip === undefined
      ? clipFromScene(request.scene, request.frameDuration)
      : clipOfRequest(request.clip);
  const pick = (why: PickReason, at: string, reason: string | null = null): LocateAnswer => ({
    status: "pick",
    why,
    reason,
    clip,
    picker: pickerAt(at),
    notes: [...notes],
  });
  const outRoot = isFullPath(request.outRoot) ? request.outRoot : join(movies, "Ottervale");

  if (request.recording) {
    const chosen = await chosenRecording(request.recording, deps.probe);
    if ("file" in chosen) return located(chosen, { clip, outRoot, notes, tools });
    const at = isFullPath(request.recording) && !isStore(request.recording);
    return pick(chosen.why, at ? dirname(normalize(request.recording)) : movies, chosen.reason);
  }

  const folders = await mediaFolders(request, tools.note);
  const start = folders[0]?.dir ?? knownLibraries(request)[0] ?? movies;
  if (!clip) return pick("no-clip", start);
  if (folders.length === 0) return pick("no-library", start);
  const { candidates, covers } = await searchRecordings(clip, folders, tools);
  const [first, ...others] = candidates;
  if (!first) return pick("no-match", start);
  if (covers && others.length === 0 && first.match === "exact") {
    return located(first, { clip, outRoot, notes, tools });
  }
  return {
    status: "ask",
    clip,
    question: recordingQuestion(clip, candidates, pickerAt(start)),
    candidates,
    notes: [...notes],
  };
}

const isFullPath = (path: unknown): path is string => typeof path === "string" && isAbsolute(path);
const pickerAt = (at: string): PickerRequest => ({ at, packagesAsFolders: true });

async function chosenRecording(
  path: string,
  probe: Probe,
): Promise<Candidate | { why: "not-a-recording" | "unreadable"; reason: string | null }> {
  const noRecording = { why: "not-a-recording", reason: null } as const;
  if (!isFullPath(path) || isStore(path)) return noRecording;
  const file = normalize(path);
  const link = await lstat(file).then(
    (found) => found.isSymbolicLink(),
    () => false,
  );
  const found = await resolveEntry({ name: basename(file), file, link });
  if (!found) return { why: "unreadable", reason: null };
  if (!VIDEO_EXT.test(found.file)) return noRecording;
  let reason: string | null = null;
  const duration = await lengthOf(found.file, (own) =>
    probe(own).catch((error: unknown) => {
      reason = errorMessage(error);
      return null;
    }),
  );
  if (duration === null) return { why: "unreadable", reason };
  const place = libraryOf(file);
  return {
    ...found,
    duration_s: duration,
    match: "chosen",
    library: place?.library ?? null,
    event: place?.event ?? null,
  };
}

interface Context {
  clip: Clip | null;
  outRoot: string;
  notes: Set<string>;
  tools: { probe: Probe; note: Note };
}

async function located(
  { library: _library, event: _event, ...recording }: Candidate,
  { clip, outRoot, notes, tools }: Context,
): Promise<Located> {
  const isSync = clip?.kind === "sync";
  const span = isSync ? (clip.seconds ?? recording.duration_s) : recording.duration_s;
  const { companions, preferred } = await companionsOf(recording, span, tools);
  if (isSync && companions.length === 0) tools.note("sync-clip-without-companion");
  const index = companions.length === 1 ? 0 : preferred;
  const use = index === null ? null : "companion";
  const name = clip?.name ?? recording.name;
  return {
    status: "located",
    clip,
    recording,
    in_library: placeOf(libraryOf(recording.listed)),
    companions,
    voice: { use: companions.length === 0 ? "camera" : use, index, confirmed: null },
    question: companions.length > 0 ? voiceQuestion(companions, preferred, name) : null,
    resultFolder: resultFolderFor(recording.file, {
      root: outRoot,
      clip: clip?.base ?? basename(recording.name, extname(recording.name)),
    }),
    notes: [...notes],
  };
}

function placeOf(place: LibraryPlace | null): Located["in_library"] {
  if (!place) return null;
  const { originalMedia, ...rest } = place;
  return { ...rest, original_media: originalMedia };
}
