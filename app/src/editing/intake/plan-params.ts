/**
 * NAME     plan-params: writes the plan request of one edit
 * PURPOSE  The engine gets exactly what was shown to the user, and what this computer's editor can take.
 */
import { isAbsolute } from "node:path";
import {
  editorHas,
  type OptionFlags,
  type PlanParams,
  planParams,
  type VideoOptions,
} from "#main/jobs/video-options/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import {
  type EditorId,
  MAX_REQUEST,
  type RecordingFacts,
  type Via,
} from "#main/shared/video-wire.ts";
import { IMPORT_OPTIONS, libraryPath } from "./library.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const MAX_FONTS = 64;

export interface PlanInputs {
  file: string;
  source: RecordingFacts;
  outDir: string;
  editor: EditorId;
  options: VideoOptions;
  name?: string | null;
  /** The separate sound that is the voice. */
  audio?: { file: string; duration_s?: number | null } | null;
  revision?: number;
  library?: string | null;
  event?: string | null;
  words?: string;
  via?: string;
  /** The user's own zoom title. */
  zoomTemplate?: UnknownRecord | null;
  /** The fonts on this computer. */
  fonts?: readonly string[];
  patchMode?: boolean;
  captionTitle?: UnknownRecord | null;
  /** Premiere Pro's colour effect, once it was shown to keep a LUT. */
  lumetri?: PlanParams["lumetri"] | null;
  /** What Final Cut Pro was shown to keep of a skin touch-up. */
  skin?: PlanParams["skin"] | null;
}

export function lanePlanParams(inputs: PlanInputs, flags: OptionFlags = {}): PlanParams {
  const { file, source, outDir, editor, options, audio, revision } = inputs;
  const body = planParams({ file, source, outDir, editor, options }, flags);
  const name = inputs.name?.trim();
  if (name) body.name = name;
  // Premiere Pro's project plays the camera's sound.
  if (audio && isAbsolute(audio.file) && editor !== "premiere") {
    const { duration_s } = audio;
    body.audio = { file: audio.file, ...(duration_s && duration_s > 0 && { duration_s }) };
  }
  if (Number.isInteger(revision) && (revision ?? 0) >= 1) body.revision = revision ?? 1;

  const library = libraryPath(inputs.library);
  const event = inputs.event?.trim();
  // The engine makes the library's one canonical URL of the path.
  if (editor === "finalcut" && library && event) {
    body.importOptions = { library, event, ...IMPORT_OPTIONS };
  }
  const request = cutText(inputs.words?.trim() ?? "", MAX_REQUEST);
  if (request && editorHas(editor, "director")) {
    body.request = request;
    body.via = viaOf(inputs.via, flags);
  }
  addEditorChoices(body, inputs, flags);
  addFonts(body, inputs.fonts);
  return body;
}

function viaOf(via: string | undefined, { studio }: OptionFlags): Via {
  if (studio && via === "studio") return "desk";
  return via === "typed" || via === "desk" ? via : "voice";
}

function addEditorChoices(body: PlanParams, inputs: PlanInputs, flags: OptionFlags): void {
  const { editor, options, zoomTemplate, captionTitle } = inputs;
  if (editor === "finalcut") {
    if (zoomTemplate && body.zooms?.mode !== "off") body.zoomTemplate = zoomTemplate;
    const title = body.captions?.title;
    if (flags.studio && captionTitle && title) title.template = captionTitle;
  }
  const { lumetri, skin } = inputs;
  if (editor === "finalcut" && body.retouch && skin) body.skin = skin;
  if (editor === "premiere" && body.grade && lumetri) body.lumetri = lumetri;
  if (editorHas(editor, "ride")) {
    const isOff = flags.studio === true && options.ride === false;
    if (asksRide(options, flags)) body.ride = true;
    else if (isOff) body.ride = false;
  }
  if (inputs.patchMode === true && editorHas(editor, "patch")) body.patchMode = true;
}

/** The voice is ridden phrase by phrase. */
function asksRide({ ride, level }: VideoOptions, { studio }: OptionFlags): boolean {
  if (studio && typeof ride === "boolean") return ride;
  return level !== null && level !== "off";
}

/** Only the names that can match go to the engine, which names a fallback. */
function addFonts({ captions }: PlanParams, fonts: readonly string[] | undefined): void {
  if (!captions?.font || !fonts) return;
  const key = fontKey(captions.font);
  captions.fonts = fonts
    .filter((name) => fontKey(name) === key || fontKey(name.split("-", 1)[0] ?? "") === key)
    .slice(0, MAX_FONTS);
}

function fontKey(name: string): string {
  return name
    .normalize("NFC")
    .toLowerCase()
    .replace(/[\s_-]+/g, "");
}
