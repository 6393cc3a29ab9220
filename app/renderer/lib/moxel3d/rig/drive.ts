/**
 * NAME     drive: solves a clip's pointing with the app's own pointing code
 * PURPOSE  The 3D character points exactly as the 2D pen cursor does.
 * SCOPE    Exports useApp, solveDrive and driveValue.
 * NOTES    Until a page calls useApp, pointing clips play their keys alone.
 */
import type { Point } from "../../common/geometry.ts";
import type * as TeachPlay from "../../moxel/ink/teach-play/cursor-life.ts";
import type * as TeachStyle from "../../moxel/ink/teach-style.ts";
import { type ChannelName, CHANNELS, type Pose } from "./channels.ts";
import { critical } from "./springs.ts";
import type { Drive } from "./types.ts";

export interface PointingCode {
  TS: Pick<typeof TeachStyle, "cursorBox" | "pointPose" | "GLYPH_VB" | "ARC">;
  TP: Pick<typeof TeachPlay, "holdFor" | "gazeAt">;
}

export interface SolvedDrive extends Pick<Drive, "at" | "on" | "off"> {
  side: "l" | "r";
  deg: number;
  clamped: boolean;
  goal: Partial<Pose>;
  hold: Record<string, number>;
  gaze: Point;
}

/** Half-lives in seconds: the eyes lead, then the head, the arm and the body. */
const HOLD_HL = Object.freeze({ eyes: 0.04, head: 0.07, arm: 0.08, body: 0.12 });

const GLYPH_UNITS = 100;

let _app: PointingCode | null = null;

/** Hands in the pointing code for every rig of the page. */
export function useApp(app: PointingCode | null): void {
  _app = app;
}

export function solveDrive(drive: Drive | undefined): SolvedDrive | null {
  if (!_app || drive?.kind !== "point" || drive.at.length !== 2) return null;
  const { TS, TP } = _app;
  const { at, on, off } = drive;
  const frame = TS.cursorBox({ x: 0, y: 0 }, 1);
  if (!frame) return null;
  const scale = frame.w / TS.GLYPH_VB.w;
  const aim = {
    x: frame.x + (at[0] - TS.GLYPH_VB.x) * scale,
    y: frame.y + (at[1] - TS.GLYPH_VB.y) * scale,
  };
  const pointing = TS.pointPose(frame, aim);
  if (!pointing) return null;
  const { side, shoulderDeg: deg, clamped } = pointing;
  const [lowest, highest] = TS.ARC[side];
  if (deg < lowest || deg > highest) return null;

  const hold = TP.holdFor(pointing);
  const gaze = TP.gazeAt(frame, aim, 1) ?? { x: 0, y: 0 };
  // The app's turns are clockwise with y down; the rig's y is up.
  const goal: Partial<Pose> = {
    "head.roll": -(hold["head.r"] ?? 0),
    "body.roll": -(hold["rig.r"] ?? 0),
    "eyes.x": gaze.x / GLYPH_UNITS,
    "eyes.y": -gaze.y / GLYPH_UNITS,
  };
  if (side === "l") goal["armL.raise"] = hold["arm-l.r"] ?? 0;
  else goal["armR.raise"] = -(hold["arm-r.r"] ?? 0);
  return { side, deg, clamped, on, off, at, goal, hold, gaze };
}

/** Depends on `t` alone, so a scrubbed clip shows the pointing too. */
export function driveValue(
  { goal, on, off }: SolvedDrive,
  channel: ChannelName,
  t: number,
): number {
  const rest = CHANNELS[channel].def;
  if (t <= on) return rest;
  const halfLife = holdHalfLife(channel);
  const raised = critical(rest, 0, goal[channel] ?? rest, halfLife, Math.min(t, off) - on);
  return t <= off ? raised.x : critical(raised.x, raised.v, rest, halfLife, t - off).x;
}

function holdHalfLife(channel: ChannelName): number {
  if (channel.startsWith("arm")) return HOLD_HL.arm;
  if (channel.startsWith("eyes")) return HOLD_HL.eyes;
  return channel.startsWith("head") ? HOLD_HL.head : HOLD_HL.body;
}
