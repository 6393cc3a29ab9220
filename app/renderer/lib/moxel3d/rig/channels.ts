/**
 * NAME     channels: the pose channels with their rest values, limits and spring groups
 * PURPOSE  A pose is one number per channel; clips key these names.
 * SCOPE    The table, its name lists and the rest pose.
 * NOTES    Lengths are rig units (100 glyph units), angles degrees. The floor is y 0, +y is up and
 *          +z is toward the viewer. L and R are as seen from the front: L is at negative x.
 */
import { deepFreeze } from "../../common/deep-freeze.ts";

export type SpringGroup =
  | "root"
  | "rootY"
  | "yaw"
  | "spin"
  | "hang"
  | "body"
  | "head"
  | "eyes"
  | "eyeS"
  | "arm"
  | "leg"
  | "nub"
  | "prop"
  | "gait";

function row(def: number, min: number, max: number, group: SpringGroup) {
  return { def, min, max, group } as const;
}

export const CHANNELS = deepFreeze({
  "root.x": row(0, -12, 12, "root"),
  "root.y": row(0, -0.6, 3.4, "rootY"),
  "root.z": row(0, -12, 12, "root"),
  "root.yaw": row(0, -1080, 1080, "yaw"),
  // Tumbles about the middle of the figure: a flip about x, a bank about z.
  "root.flip": row(0, -1080, 1080, "spin"),
  "root.bank": row(0, -720, 720, "spin"),
  // Swings about the crown.
  "hang.pitch": row(0, -70, 70, "hang"),
  "hang.roll": row(0, -70, 70, "hang"),
  "body.pitch": row(0, -35, 50, "body"),
  "body.roll": row(0, -32, 32, "body"),
  "trunk.crouch": row(0, -0.075, 0.06, "body"),
  "head.yaw": row(0, -75, 75, "head"),
  "head.pitch": row(0, -32, 32, "head"),
  "head.roll": row(0, -30, 30, "head"),
  "eyes.x": row(0, -0.15, 0.15, "eyes"),
  "eyes.y": row(0, -0.1, 0.1, "eyes"),
  "eyes.sx": row(1, 0.4, 1.45, "eyeS"),
  "eyes.sy": row(1, 0, 1.5, "eyeS"),
  // Top lids, bottom lids, and their slant.
  "eyes.lidT": row(0, 0, 1, "eyeS"),
  "eyes.lidB": row(0, 0, 1, "eyeS"),
  "eyes.lidA": row(0, -30, 30, "eyeS"),
  // On either arm a positive swing goes forward and a positive raise goes outward.
  "armL.swing": row(0, -180, 180, "arm"),
  "armL.raise": row(6, -10, 112, "arm"),
  "armR.swing": row(0, -180, 180, "arm"),
  "armR.raise": row(6, -10, 112, "arm"),
  "legL.lift": row(0, -0.005, 0.18, "leg"),
  "legL.stride": row(0, -0.17, 0.17, "leg"),
  "legL.strideX": row(0, -0.11, 0.11, "leg"),
  "legL.tilt": row(0, -55, 55, "leg"),
  "legR.lift": row(0, -0.005, 0.18, "leg"),
  "legR.stride": row(0, -0.17, 0.17, "leg"),
  "legR.strideX": row(0, -0.11, 0.11, "leg"),
  "legR.tilt": row(0, -55, 55, "leg"),
  "nub.y": row(0, -0.045, 0.045, "nub"),
  // A prop's size (0 gone, 1 full) and its turn in the grip.
  "propL.show": row(0, 0, 1.15, "prop"),
  "propL.rx": row(0, -180, 180, "prop"),
  "propL.ry": row(0, -180, 180, "prop"),
  "propL.rz": row(0, -180, 180, "prop"),
  "propR.show": row(0, 0, 1.15, "prop"),
  "propR.rx": row(0, -180, 180, "prop"),
  "propR.ry": row(0, -180, 180, "prop"),
  "propR.rz": row(0, -180, 180, "prop"),
  "propH.show": row(0, 0, 1.15, "prop"),
  // Inputs of the gait layer, never drawn. Speeds are rig units a second; plant 1 stops the steps.
  "gait.speed": row(0, -1.6, 4, "gait"),
  "gait.side": row(0, -1.5, 1.5, "gait"),
  "gait.plant": row(0, 0, 1, "gait"),
  "gait.lift": row(1, 0, 3, "gait"),
  "gait.stride": row(1, 0, 2, "gait"),
  "gait.bob": row(1, 0, 3, "gait"),
  "gait.arms": row(1, 0, 2, "gait"),
} as const);

export type ChannelName = keyof typeof CHANNELS;
export type Pose = Record<ChannelName, number>;

export const CHANNEL_NAMES = Object.freeze(Object.keys(CHANNELS) as ChannelName[]);

/** The channels that are drawn. */
export const POSE_NAMES = Object.freeze(
  CHANNEL_NAMES.filter((name) => CHANNELS[name].group !== "gait"),
);

/** Builds a record with one value per channel. */
export function perChannel<T>(make: (name: ChannelName) => T): Record<ChannelName, T> {
  return Object.fromEntries(CHANNEL_NAMES.map((name) => [name, make(name)])) as Record<
    ChannelName,
    T
  >;
}

export function restPose(): Pose {
  return perChannel((name) => CHANNELS[name].def);
}
