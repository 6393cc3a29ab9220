/**
 * NAME     caption-look: the look of an edit's captions, as its render spec carries it
 */
import type { CaptionLookWire } from "#main/shared/render-spec-wire.ts";
import type { CaptionChoices } from "#main/shared/video-wire.ts";
import { resolveStyle } from "#page/lib/edit-studio/looks/caption-styles.ts";
import { placeOf } from "#page/lib/edit-studio/looks/look-preview.ts";
import { safeAreaOf } from "#page/lib/render-engine/graphics/layout.ts";

/**
 * A choice of "none" becomes an explicit null, which resolveStyle gets as an override; a choice
 * that was never made is not passed at all.
 */
const unlessNone = (value: string) => (value === "none" ? null : value);

export function captionLookOf(
  choices: CaptionChoices,
  { width, height }: { width: number; height: number },
): CaptionLookWire {
  // Without a chosen style the look starts from "clean".
  const { style: name = "clean", font, animate, position, uppercase, motion, lines } = choices;
  const { shadow, glow } = choices.colours ?? {};
  // Each override is spread in only when it was chosen, so a missing one adds no key. `uppercase`
  // and `word_box` are compared with undefined because false is a real choice there; a plain truth
  // test would drop it.
  const { style } = resolveStyle(name, {
    ...(font && { font }),
    ...(animate && { animate }),
    ...(position && { position }),
    ...(uppercase !== undefined && { uppercase }),
    ...(motion && { motion: unlessNone(motion) }),
    ...(lines && { lines }),
    ...(shadow && { shadow: unlessNone(shadow) }),
    ...(glow && { glow: unlessNone(glow) }),
    ...(choices.word_box !== undefined && { hotBox: choices.word_box }),
  });
  // The place and the safe side depend on the picture's size, so the same choices can give another
  // look in an upright video. A stroke's width goes along only with its colour.
  return {
    font: style.font,
    face: style.face,
    size_pct: style.sizePct,
    color: style.color ?? "#FFFFFF",
    place: placeOf(style.position, width, height),
    stroke: style.stroke ? { color: style.stroke, pct: style.strokePct } : null,
    box: style.background,
    shadow: style.shadow,
    glow: style.glow,
    uppercase: style.uppercase,
    safe: { side: safeAreaOf(width, height).side },
    highlight: style.highlight,
    animate: style.animate,
    motion: style.motion,
    lines: style.lines ?? 1,
    typed: style.reveal === "typed",
    hot_box: style.hotBox,
  };
}
