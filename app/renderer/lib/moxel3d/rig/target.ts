/**
 * NAME     target: the pose that a clip and a personality ask for at a clip time
 * PURPOSE  Lays style, gestures, gait, voice, the eyes' lead and pointing over the clip's keys.
 * SCOPE    Pure in clip time; needs no live character.
 */
import { type ChannelName, type Pose, POSE_NAMES } from "./channels.ts";
import { driveValue } from "./drive.ts";
import { applyGait, type GaitTables } from "./gait.ts";
import { clamp, lerp } from "./maths.ts";
import { DIM } from "./measures.ts";
import { addKeys, sampleChannel, sampleClip } from "./sampling.ts";
import type { Clip, Personality } from "./types.ts";

/** Loudness and beat, each 0 to 1. */
export interface VoiceLevel {
  e: number;
  beat: number;
}

const EYE_LEAD_S = 0.13;

export function evalTarget(
  clip: Clip,
  pers: Personality,
  tables: GaitTables,
  t: number,
  phaseOff: number,
  out: Pose,
  live?: VoiceLevel | null,
): Pose {
  applyStyle(sampleClip(clip, t, out), pers);
  for (const slot of clip.slots ?? []) {
    const gesture = pers.gestures?.[slot.kind];
    const local = t - slot.t;
    if (gesture && local >= 0 && local <= gesture.dur) addKeys(out, gesture.keys, local);
  }
  if (clip.layers.gait) applyGait(out, pers, tables, t, phaseOff);
  if (clip.layers.voice) {
    if (live) applyVoice(out, pers, live.e, live.beat);
    else if (clip.voice) {
      const { e, beat } = clip.voice;
      applyVoice(
        out,
        pers,
        clamp(sampleChannel(e, t, 0), 0, 1),
        clamp(sampleChannel(beat, t, 0), 0, 1),
      );
    }
  }

  const { head } = pers.style;
  out["eyes.x"] += clamp(
    head * upcoming(clip, "head.yaw", t) * 0.0021 + upcoming(clip, "root.yaw", t) * 0.0009,
    -0.055,
    0.055,
  );
  out["eyes.y"] += clamp(-head * upcoming(clip, "head.pitch", t) * 0.0019, -0.03, 0.03);

  const { drive } = tables;
  if (!drive) return out;
  for (const name of POSE_NAMES) if (name in drive.goal) out[name] = driveValue(drive, name, t);
  return out;
}

export function applyStyle(pose: Pose, { style }: Personality): void {
  if (pose["root.y"] > 0) pose["root.y"] *= style.bounce;
  pose["trunk.crouch"] = Math.max(-0.074, pose["trunk.crouch"] * style.crouch);
  // Props are placed for the keyed arms: a wider swing would lift a pot into the head.
  const held = clamp(Math.max(pose["propL.show"], pose["propR.show"]), 0, 1);
  const arms = lerp(style.arms, 1, held);
  pose["armL.swing"] *= arms;
  pose["armR.swing"] *= arms;
  pose["armL.raise"] = DIM.restRaise + (pose["armL.raise"] - DIM.restRaise) * arms;
  pose["armR.raise"] = DIM.restRaise + (pose["armR.raise"] - DIM.restRaise) * arms;
  pose["head.yaw"] *= style.head;
  pose["head.pitch"] = pose["head.pitch"] * style.head + style.headPitch;
  pose["head.roll"] = pose["head.roll"] * style.head + style.headRoll;
  pose["eyes.sx"] = 1 + (pose["eyes.sx"] - 1) * style.eyes;
  pose["eyes.sy"] = 1 + (pose["eyes.sy"] - 1) * style.eyes;
  pose["body.pitch"] += style.lean;
}

export function applyVoice(pose: Pose, { voice }: Personality, e: number, beat: number): void {
  pose["head.pitch"] += (3.2 * (e - 0.35) + 4.5 * beat) * voice.head;
  pose["head.roll"] += 1.6 * Math.sin(5.1 * e) * voice.head;
  pose["eyes.sy"] *= 1 - 0.07 * e * voice.eyes;
  pose["eyes.sx"] *= 1 + 0.035 * e * voice.eyes;
  pose["eyes.y"] += 0.004 * e;
  pose["nub.y"] += 0.006 * e;
  pose["trunk.crouch"] -= 0.004 * e;
  pose["body.pitch"] += 1.2 * e;
  const arms = beat * voice.arms;
  pose["armR.raise"] += 13 * arms;
  pose["armR.swing"] += 16 * arms;
  pose["armL.raise"] += 6 * arms * voice.both;
  pose["armL.swing"] += 10 * arms * voice.both;
}

/** How far a turn is about to change. */
function upcoming(clip: Clip, name: ChannelName, t: number): number {
  const spec = clip.keys[name];
  return (
    sampleChannel(spec, Math.min(clip.duration, t + EYE_LEAD_S), 0) - sampleChannel(spec, t, 0)
  );
}
