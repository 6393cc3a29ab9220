/**
 * NAME     ranges: checks a render spec against the files that it names
 * SCOPE    checkRanges, once the files are open
 */
import type { OpenMedia } from "../media/index.ts";
import type { PicturePlan } from "../plan.ts";
import { RenderError } from "../spec/node.ts";
import type { RenderSpec } from "../spec/types.ts";

export type Catalog = ReadonlyMap<string, OpenMedia>;

type Checked = Pick<RenderSpec, "video" | "overlays" | "audio" | "music">;

/** Throws an error for the first range that its file doesn't hold. */
export function checkRanges(
  { video, overlays, audio, music }: Checked,
  plan: Pick<PicturePlan, "handles">,
  catalog: Catalog,
): void {
  const framesOf = (media: string) => catalog.get(media)?.frames ?? 0;

  video.forEach(({ media, src }, index) => {
    const { before, after } = plan.handles(index);
    const frames = framesOf(media);
    const path = `$.video[${index}].src`;
    if (src.start < before) {
      refuse(
        path,
        `the dissolve before this clip needs ${before} frames before it in the recording`,
      );
    }
    if (src.end + after <= frames) return;
    refuse(
      path,
      after > 0
        ? `the dissolve after this clip needs ${after} frames the recording doesn't have`
        : `ends after its recording (${frames} frames)`,
    );
  });
  overlays.forEach(({ media, src }, index) => {
    if (src.end > framesOf(media)) refuse(`$.overlays[${index}].src`, "ends after its recording");
  });
  audio.forEach(({ media, src }, index) => {
    mustSound(media, "a clip's sound file has no sound");
    if (src.end > framesOf(media)) refuse(`$.audio[${index}].src`, "ends after its sound file");
  });
  if (music?.media) mustSound(music.media, "the music has no sound");

  function mustSound(media: string, why: string): void {
    if (!catalog.get(media)?.audio) throw new RenderError("media_unreadable", why, { media });
  }
}

function refuse(path: string, why: string): never {
  throw new RenderError("spec_invalid", `${path}: ${why}`);
}
