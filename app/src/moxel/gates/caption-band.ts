/**
 * NAME     caption-band: whether a turn's words are painted as the bottom subtitle
 * PURPOSE  The model keeps that band free of ink only on turns that use it.
 * SCOPE    turnCaptioned, for the talk data; pure
 */
import { CAPTIONS_ON_SCREEN } from "#page/lib/common/captions.ts";

/** A turn that will not be heard is always captioned. */
export function turnCaptioned({
  spoken,
  captionsOnScreen = CAPTIONS_ON_SCREEN,
}: {
  spoken?: boolean | undefined;
  captionsOnScreen?: boolean;
}): boolean {
  return captionsOnScreen || spoken !== true;
}
