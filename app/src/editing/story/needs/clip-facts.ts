/**
 * NAME     clip-facts: describes a clip to the video engine in numbers
 * PURPOSE  The engine plans a film and writes its project without ever opening a clip.
 * SCOPE    clipFactsOf and cameraIdsOf are pure. stableKey reads the start of a file.
 */
import { createHash } from "node:crypto";
import { open } from "node:fs/promises";
import type { ClipFact, StableKey } from "#main/shared/story-wire.ts";
import { isCount, isNumber, isPositiveCount } from "#main/shared/values.ts";
import type { FrameRate } from "../../media/camera-xml.ts";
import type { MediaFacts } from "../../media/probe-clip/index.ts";
import type { PileClip } from "../ingest/index.ts";
import { HEAD_BYTES, MAX_HIGHLIGHTS } from "./limits.ts";

const MODEL = /^[A-Za-z0-9][A-Za-z0-9 ._+-]{0,39}$/;
const ENCODING = /^[a-z0-9-]{1,24}$/;

export function clipFactsOf(clip: PileClip, camera: string, key: StableKey | null): ClipFact {
  const { facts } = clip;
  const { video, audio, time, gps, telemetry, encoding } = facts;
  const { fps, capture_fps } = video;
  const isPlaced = gps && isNumber(gps.lat) && isNumber(gps.lon);
  return {
    id: clip.id,
    camera,
    file: clip.file,
    duration_s: clip.duration_s || facts.duration_s,
    fps: isRate(fps) ? [fps.num, fps.den] : null,
    width: whole(video.width),
    height: whole(video.height),
    tc_start_s: startTimecode(video),
    has_audio: (audio?.tracks ?? 0) > 0 || (audio?.channels ?? 0) > 0,
    audio_channels: whole(audio?.channels),
    audio_rate: whole(audio?.rate),
    time: time && {
      created_utc: time.created_utc,
      local: time.local,
      tz_source: time.tz_source,
      confidence: time.confidence,
      offset: time.offset,
      from: time.from,
    },
    gps: isPlaced ? { lat: gps.lat, lon: gps.lon } : null,
    hilights_ms: telemetry?.hilights_ms.slice(0, MAX_HIGHLIGHTS) ?? [],
    protected: facts.protected === true,
    capture_fps: isRate(capture_fps) ? capture_fps.num / capture_fps.den : null,
    encoding: matching(ENCODING, encoding?.name),
    model: matching(MODEL, facts.camera?.model),
    key,
  };
}

/** In seconds, to the microsecond. The recording's own timecode goes before the one in the camera's notes. */
function startTimecode({ tc, ltc }: MediaFacts["video"]): number {
  const starts = [
    { frames: tc?.start_frame, rate: tc },
    { frames: ltc?.frames, rate: ltc },
  ];
  for (const { frames, rate } of starts) {
    if (isCount(frames) && isRate(rate))
      return Math.round(((frames * rate.den) / rate.num) * 1e6) / 1e6;
  }
  return 0;
}

function isRate<T extends FrameRate>(rate: T | null | undefined): rate is T {
  return isPositiveCount(rate?.num) && isPositiveCount(rate.den);
}

function whole(value: number | null | undefined): number | null {
  return isCount(value) ? value : null;
}

function matching(form: RegExp, name: string | null | undefined): string | null {
  return name && form.test(name) ? name : null;
}

/** "k1" for the first camera of the pile, and on. Clips that name no camera are told apart by its family. */
export function cameraIdsOf(
  clips: readonly { id: string; facts: Pick<MediaFacts, "camera" | "family"> }[],
): Map<string, string> {
  const cameras = new Map<string, string>();
  return new Map(
    clips.map(({ id, facts: { camera, family } }) => {
      const { make, model, serial } = camera ?? {};
      const isNamed = Boolean(make || model || serial);
      const name = isNamed
        ? [make, model, serial].map((part) => part ?? "").join("|")
        : `family:${family ?? "unknown"}`;
      const own = cameras.get(name) ?? `k${cameras.size + 1}`;
      cameras.set(name, own);
      return [id, own];
    }),
  );
}

/** Returns null for a file that can't be read, or whose ids a number can't hold. */
export async function stableKey(file: string): Promise<StableKey | null> {
  try {
    const handle = await open(file, "r");
    try {
      const { dev, ino, size } = await handle.stat({ bigint: true });
      const [device, inode] = [Number(dev), Number(ino)];
      if (!isCount(device) || !isCount(inode)) return null;
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
      const head = createHash("sha256").update(buffer.subarray(0, bytesRead)).digest("hex");
      return { device, inode, size: Number(size), head };
    } finally {
      await handle.close();
    }
  } catch {
    return null;
  }
}
