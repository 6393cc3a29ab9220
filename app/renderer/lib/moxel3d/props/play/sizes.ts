/**
 * NAME     sizes: the times and sizes that the plays and their things share
 * PURPOSE  The clips are keyed to these numbers and the things are built from them.
 * SCOPE    Data only. Lengths are rig units, times seconds of the clip.
 */

export const ROPE = "#E0C08A";
export const ROPE_DARK = "#B8935A";
export const ICE = "#CBEAF6";
export const ICE_EDGE = "#8CC6DF";

/** The throw: the ball rises `height` above the line between its ends and bows `ahead` of the face. */
export const TOSS = { release: 1.02, catch: 2.02, height: 1.05, ahead: 0.36 } as const;

/** The ride. */
export const ZIP = { grab: 1.6, letGo: 3.5 } as const;
/** The hanger's bar from the grip to its corner; beyond the ear, so that the rod passes it. */
export const HANGER_OUT = 0.24;
export const LINE_Y = 2;
export const LINE_R = 0.008;
export const WHEEL_R = 0.024;
export const AXLE_Y = LINE_Y + LINE_R + WHEEL_R;
export const CORNER_Y = 0.86;

export const LADDER_TOP = 0.6;
export const LADDER_COT = 0.42;
export const RAIL_Z = 0.24;
export const LADDER_STEPS = [0.15, 0.3, 0.45] as const;

export const PAD_H = 0.12;
export const PAD_PRESS = 0.08;

export const STAKE_X = -1.2;
export const ROPE_Z = 0.25;

/** Half of the crate's width. */
export const CRATE_HALF = 0.23;
export const KICK_BALL_R = 0.078;
