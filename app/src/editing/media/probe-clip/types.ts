/**
 * NAME     types: what a recording's own file says about it
 * NOTES    A fact that no source gives is null, never a default. Fields are written in this order.
 */
import type { FrameRate } from "../camera-xml.ts";
import type { CameraFamily, Encoding } from "../encoding/index.ts";
import type { Place } from "./clock-and-place.ts";
import type { Take } from "./take.ts";

export interface MediaFacts {
  v: 2;
  file: string;
  bytes: number | null;
  /** Whole seconds since 1970. */
  mtime: number | null;
  duration_s: number | null;
  duration_from: "avfoundation" | "mvhd" | null;
  take: Take;
  camera: CameraFacts | null;
  family: CameraFamily | null;
  /** Null for a file without a picture. */
  encoding: Omit<Encoding, "conflicts"> | null;
  video: VideoFacts;
  audio: AudioFacts | null;
  time: TimeFacts | null;
  gps: PlaceFacts | null;
  telemetry: TelemetrySummary | null;
  stabilisation: { in_camera: boolean; from: string } | null;
  protected: boolean | null;
  protected_from: "avfoundation" | "stsd" | null;
  removable_volume: boolean;
  volume_from: "path";
  /** Always empty. */
  assumed: never[];
  /** Where two sources disagree. The stronger one's value stands. */
  conflicts: string[];
  problems: string[];
}

export interface CameraFacts {
  make: string | null;
  model: string | null;
  serial: string | null;
  from: string;
}

export interface VideoFacts {
  /** What the file plays at, with every source that gives or confirms it. */
  fps: (FrameRate & { from: string[] }) | null;
  capture_fps: (FrameRate & { from: string }) | null;
  playback_intent: PlaybackIntent | null;
  vfr_segments: (FrameRate & { from_s: number; to_s: number; frames: number; from: string })[];
  /** The picture as shown. */
  width: number | null;
  height: number | null;
  /** 0, 90, 180 or 270. */
  rotation: number | null;
  codec: string | null;
  size_from: "avfoundation" | "stsd" | null;
  codec_from: "avfoundation" | "stsd" | null;
  tc: (FrameRate & { start_frame: number; drop: boolean; from: "tmcd" }) | null;
  ltc:
    | (FrameRate & { tc: string; frames: number; drop: boolean; half_step: boolean; from: string })
    | null;
}

export interface PlaybackIntent {
  kind: "slow-motion-in-camera" | "fast-motion-in-camera" | "real-time" | "slow-motion";
  /** Null when the file does not say how much slower it is meant to play. */
  factor: number | null;
  from: string;
}

export interface AudioFacts {
  tracks: number;
  /** Of the first track, as is `rate`, in Hz. */
  channels: number | null;
  rate: number | null;
  from: "avfoundation" | "stsd";
}

export interface TimeFacts {
  created_utc: string | null;
  /** The clock's reading where the clip was filmed. */
  local: string | null;
  offset: string | null;
  tz_source: "gps-utc" | "file" | "unknown";
  confidence: "high" | "medium" | "camera-clock" | "low";
  from: string;
}

export type PlaceFacts = Place & { from: string };

export interface TelemetrySummary {
  gyro: boolean | null;
  accel: boolean | null;
  faces: boolean | null;
  hilights_ms: number[];
  from: string;
}
