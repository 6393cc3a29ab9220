/**
 * NAME     caption-params: the captions of an edit as the engine takes them
 */
import type { CaptionChoices } from "#main/shared/video-wire.ts";
import type { VideoOptions } from "./types.ts";

export function captionStyleOf(options: VideoOptions): CaptionChoices {
  if (options.captions === "none") return { burn: false };
  const { captionTitle: title, captionOverrides: own = {}, packItem } = options;
  const passes = (
    [
      ["proofread", options.proofread],
      ["keywords", options.keywords],
      ["emoji", options.emoji],
      ["speakers", own.speakers],
      ["kids", options.audience === "kids"],
    ] as const
  ).flatMap(([pass, isOn]) => (isOn ? [pass] : []));
  const colours = {
    ...(own.shadow !== undefined && { shadow: own.shadow ?? "none" }),
    ...(own.glow !== undefined && { glow: own.glow ?? "none" }),
  };
  const script = options.captionScript;
  return {
    burn: true,
    style: options.captions,
    ...(options.languages.length > 0 && { languages: options.languages }),
    ...(options.burnLang && { burn_language: options.burnLang }),
    ...(options.captionFont && { font: options.captionFont }),
    ...((title === "finalcut" || title === "pack") && {
      title: { kind: title, ...(packItem && { item: packItem }) },
    }),
    ...(options.animate && { animate: options.animate }),
    ...(passes.length > 0 && { passes }),
    ...((script === "roman" || script === "native") && { script }),
    ...(options.bilingual && { bilingual: options.bilingual }),
    ...(options.glossary && { glossary: options.glossary }),
    ...(own.position && { position: own.position }),
    ...(own.uppercase !== undefined && { uppercase: own.uppercase }),
    ...(own.motion !== undefined && { motion: own.motion ?? "none" }),
    ...(own.lines && { lines: own.lines }),
    ...(own.hotBox !== undefined && { word_box: own.hotBox }),
    ...(Object.keys(colours).length > 0 && { colours }),
  };
}
