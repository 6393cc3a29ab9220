/**
 * NAME     to-options: turns an edit spec into the options that an edit is planned from
 * PURPOSE  The one answer to what an edit does: a choice that has no effect is not in it. The card, the price and every
 *          comparison of choices ask here, also for an edit that was made in the Studio.
 * SCOPE    optionsFromSpec, captionOverridesOf
 * NOTES    With captions only, everything that edits the picture goes out off or absent.
 */
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import type { CaptionOverrides, VideoOptions } from "#main/jobs/video-options/types.ts";
import { orThrow } from "./layers.ts";
import { studioOptionsOf } from "./studio-options.ts";
import type { CaptionFields, EditSpec } from "./types.ts";

const MOVING: ReadonlySet<string> = new Set(
  OPTION_SETS.animations.filter((animation) => animation !== "highlight"),
);

export function optionsFromSpec(given: unknown): VideoOptions {
  const spec = orThrow(given, "not an edit spec: ");
  const { captions, colour, cut, motion, outputs, sound, style } = spec;
  const { clips } = outputs;
  const isFullEdit = cut.scope === "edit";
  const count = isFullEdit ? clips.count : 0;
  const movesWords = MOVING.has(captions.animate ?? "");
  const leavesToStyle = style.mine || style.reference === "style";
  const grade = isFullEdit ? colour.grade : null;
  return {
    language: spec.language,
    aspect: spec.shape.aspect,
    captionsOnly: !isFullEdit,
    clarity: isFullEdit ? cut.clarity : "off",
    ...(isFullEdit && cutPartsOf(cut)),
    captions: captions.look,
    captionTitle: captions.title ?? (movesWords ? "finalcut" : null),
    packItem: captions.title === "pack" ? captions.packItem : null,
    animate: captions.animate,
    languages: [...captions.languages],
    burnLang: captions.burnLang,
    audience: captions.audience,
    ...(captions.look !== "none" && captionPassesOf(captions)),
    zooms: isFullEdit ? motion.zooms : "off",
    level: sound.level,
    isolate: sound.isolate,
    music: sound.music.on,
    musicLevel: sound.music.on ? sound.music.under : null,
    musicFrom: sound.music.on ? sound.music.from : null,
    musicMood: sound.music.on ? sound.music.mood : null,
    ...(grade && { grade }),
    ...(grade === "lut" && colour.lutName && { lutName: colour.lutName }),
    ...(colour.look && { look: colour.look }),
    ...(colour.strength && (colour.look || grade) && { colourStrength: colour.strength }),
    retouch: spec.skin.retouch,
    broll: isFullEdit ? spec.broll.from : null,
    cameras: isFullEdit && spec.cameras,
    style: style.mine ? "mine" : null,
    ...(isFullEdit && style.reference && { reference: style.reference }),
    ...(isFullEdit && leavesToStyle && { said: saidOf(spec) }),
    chapters: outputs.chapters,
    write: outputs.write,
    clips: count,
    clipsAspect: count > 0 ? clips.aspect : null,
    reel: count > 0 && clips.reel,
    native: [...spec.native],
    unsupported: [], // a spec holds no words, so it asks for nothing that can't be done
    ...studioOptionsOf(spec, captionOverridesOf(captions)),
  };
}

function cutPartsOf({ pauses, fillers, retakes }: EditSpec["cut"]): Pick<VideoOptions, "cutParts"> {
  if (pauses && fillers && retakes) return {};
  return {
    cutParts: {
      ...(!pauses && { pauses: false }),
      ...(!fillers && { fillers: false }),
      ...(!retakes && { retakes: false }),
    },
  };
}

function captionPassesOf(captions: CaptionFields): Partial<VideoOptions> {
  return {
    ...(captions.script && { captionScript: captions.script }),
    ...(captions.bilingual && { bilingual: captions.bilingual }),
    ...(captions.proofread && { proofread: true }),
    ...(captions.keywords && { keywords: true }),
    ...(captions.emoji && { emoji: true }),
    ...(captions.font && { captionFont: captions.font }),
  };
}

function saidOf({ fixed }: EditSpec): NonNullable<VideoOptions["said"]> {
  return {
    aspect: fixed["shape.aspect"] === true,
    captions: fixed["captions.look"] === true,
    zooms: fixed["motion.zooms"] === true,
  };
}

/** What the user changed of a caption look. A field left to the look gives no key. */
export function captionOverridesOf(captions: CaptionFields): CaptionOverrides {
  const offAsNull = (value: string) => (value === "none" ? null : value);
  return {
    ...(captions.position && { position: captions.position }),
    ...(captions.uppercase !== null && { uppercase: captions.uppercase }),
    ...(captions.motion && { motion: offAsNull(captions.motion) }),
    ...(captions.shadow && { shadow: offAsNull(captions.shadow) }),
    ...(captions.glow && { glow: offAsNull(captions.glow) }),
    ...(captions.wordBox !== null && { hotBox: captions.wordBox }),
    ...(captions.lines && { lines: captions.lines }),
    ...(captions.speakers && { speakers: true }),
  };
}
