/**
 * NAME     left-out: what an edit leaves out when it is written for another editor than Final Cut Pro
 */
import { defaultSpec } from "#main/jobs/edit-spec/fields.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { MOTION_LOOKS } from "./hints/captions.ts";
import {
  editorHas,
  type Feature,
  FINAL_CUT_ONLY,
  type FinalCutFeature,
  type LeftOut,
  PREMIERE_FEATURES,
} from "./features.ts";
import type { OptionFlags } from "./hints/index.ts";
import { NATIVE_SAID } from "./hints/native-asks.ts";
import type { VideoOptions } from "./types.ts";

export interface LeftOutContext {
  /** The user has a title that zooms. */
  zoomTitle?: boolean;
  patchMode?: boolean;
  revision?: number;
}

const DEFAULT_LOOK = defaultSpec().captions.look;

const hasZooms = ({ zooms }: VideoOptions) => Boolean(zooms) && zooms !== "off";
const hasCaptions = ({ captions }: VideoOptions) => Boolean(captions) && captions !== "none";

export function finalCutOnly(
  editor: EditorId,
  options: VideoOptions,
  context: LeftOutContext = {},
  flags: OptionFlags = {},
): (string | LeftOut)[] {
  if (editor === "finalcut") return [];
  const isStudio = flags.studio === true;
  if (editor === "premiere") return premiereLeavesOut(options, context, isStudio);
  const isFull = !options.captionsOnly;
  const setsLevel = options.level !== null && options.level !== "off";
  const rides = isStudio ? setsLevel && options.ride !== false : options.level !== null;
  const moves = MOTION_LOOKS.some((look) => look === options.captions);
  const asked: readonly (readonly [Feature & FinalCutFeature, unknown])[] = [
    ["fades", isFull],
    ["effects", true],
    ["ride", rides],
    ["look", options.look],
    ["retouch", options.retouch],
    ["title", options.captionTitle && hasCaptions(options)],
    ["motion", isStudio && hasCaptions(options) && (moves || options.captionOverrides?.motion)],
    ["zoomTitle", context.zoomTitle && isFull && hasZooms(options)],
    [
      "patch",
      context.patchMode && Number.isInteger(context.revision) && (context.revision ?? 0) > 1,
    ],
  ];
  const missing = asked.filter(([feature, isAsked]) => isAsked && !editorHas(editor, feature));
  return [
    ...missing.map(([feature]) => FINAL_CUT_ONLY[feature]),
    ...(isStudio ? studioFinalCutAsks(options).map((feature) => FINAL_CUT_ONLY[feature]) : []),
  ];
}

export function premiereLeavesOut(
  options: VideoOptions,
  context: LeftOutContext,
  isStudio: boolean,
): LeftOut[] {
  const isFull = !options.captionsOnly;
  const hasTitle = Boolean(options.captionTitle) && hasCaptions(options);
  const changesLook =
    options.captions !== DEFAULT_LOOK ||
    (isStudio && options.captionOverrides) ||
    (isFull && options.reference === "style");
  const asked: readonly (readonly [keyof typeof PREMIERE_FEATURES, unknown])[] = [
    ["look", options.look],
    ["title", hasTitle],
    ["captionLook", !hasTitle && hasCaptions(options) && changesLook],
    ["zoomTitle", context.zoomTitle && isFull && hasZooms(options)],
  ];
  const { why } = PREMIERE_FEATURES.native;
  return [
    ...asked
      .filter(([feature, isAsked]) => isAsked && !editorHas("premiere", feature))
      .map(([feature]) => PREMIERE_FEATURES[feature]),
    ...(isStudio && isFull && options.transitions
      ? [{ what: "the fades and dissolves", why: "Final Cut's own transitions" }]
      : []),
    ...options.native.map((recipe) => ({
      what: `Final Cut's own ${NATIVE_SAID.get(recipe) ?? "feature"}`,
      why,
    })),
    ...(isStudio && options.texts?.length
      ? [{ what: "the titles on screen", why: "Premiere Pro takes no titles from this edit yet" }]
      : []),
    ...(isStudio
      ? studioFinalCutAsks(options).map((feature) => ({ what: FINAL_CUT_ONLY[feature], why }))
      : []),
  ];
}

/** The Edit Studio's choices that only Final Cut carries out, in the card's order. */
export function studioFinalCutAsks(options: VideoOptions): FinalCutFeature[] {
  const isFull = !options.captionsOnly;
  const { layout } = options;
  const asked: readonly (readonly [FinalCutFeature, unknown])[] = [
    ["clean", options.clean],
    ["mute", options.muteWords?.length],
    ["fit", isFull && layout === "fit"],
    ["layout", isFull && layout && layout !== "fit" && layout !== "fill"],
    ["scenes", isFull && options.layoutScenes?.length],
    ["together", options.clips > 0 && options.clipsTogether],
    ["follow", isFull && options.follow && layout !== "fit"],
    ["pip", isFull && options.brollLayout === "pip" && options.broll],
    ["face", isFull && options.towardFace && (hasZooms(options) || options.zoomMask)],
    ["soundEffects", options.soundEffects && options.soundEffects !== "off"],
  ];
  return asked.filter(([, isAsked]) => isAsked).map(([feature]) => feature);
}
