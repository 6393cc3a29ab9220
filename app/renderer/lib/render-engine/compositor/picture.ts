/**
 * NAME     picture: what the compositor draws, and how it has to be turned
 * SCOPE    uprightPicture, for frames of recordings
 */
import type { VideoSource } from "../media/index.ts";
import { type Planes, readPlanes } from "./planes.ts";

export interface Picture {
  img: TexImageSource | Planes;
  /** The size of the upright picture. */
  sw: number;
  sh: number;
  /** By how many degrees the stored picture is turned clockwise to stand upright. */
  turn: number;
  /** Left and right change places once it is turned. */
  mirrored: boolean;
}

/** `last`: a picture that is no longer drawn. Its memory is used again. */
export async function uprightPicture(
  frame: VideoFrame,
  { size, rotation, mirrored }: Pick<VideoSource, "size" | "rotation" | "mirrored">,
  last?: Picture,
): Promise<Picture> {
  const buffer = last && "matrix" in last.img ? last.img.data : null;
  const [sw, sh] = rotation % 180 === 0 ? size : size.toReversed();
  const img = (await readPlanes(frame, buffer)) ?? frame;
  return { img, sw: sw ?? 0, sh: sh ?? 0, turn: rotation, mirrored };
}
