/**
 * NAME     edge-scenes: the team hides behind the edges of the screen, and comes out at one call
 * PURPOSE  These scenes need no words, so they play when the voice may not.
 * SCOPE    together and rollcall; calm for reduced motion
 */
import type { Point } from "#page/lib/common/geometry.ts";
import type { Actor, Builder, Thread } from "../builder.ts";
import { type ActorState, CROWN, FEET, worldOf } from "../geometry.ts";
import { type Home, SPOTS, type Team } from "../team.ts";
import { EASE, setAt, tweenAt } from "../track.ts";
import { FADE_MS, fadeHome, goHome, offstage, slots } from "./steps.ts";

/**
 * Plans a wordless scene in three versions by writing timed moves, looks and gestures for five
 * actors and one thread onto the builder, and returns the scene's length in milliseconds. Each
 * version starts from cast, which puts the four team members beyond the edges and Moxel, still
 * transparent, in the middle. The moving versions then bring the four into a row, let them greet,
 * and send them out again, while the calm one only fades and blinks. Times returned by one move
 * set the start of the next, and positions are read back from the builder, so a move must be
 * planned before the code that reads its result.
 */
interface Cast extends Record<keyof Team, Actor> {
  thread: Thread;
}

/** Where each looks from behind its edge to see Moxel. */
const AT_MOXEL: Readonly<Record<(typeof SPOTS)[number], Point>> = {
  left: { x: 2.3, y: 0.4 },
  right: { x: -2.3, y: 0.4 },
  bottom: { x: -2, y: -1.8 },
  top: { x: -2.2, y: -1.6 },
};
/**
 * Distance from the edge while peeking. It serves as cx at the sides, mirrored as B.W - 26 on the
 * right, and as cy for the one at the top.
 */
const PEEK_CX = 26;
const PEEK_BELOW = 7;
/**
 * Degrees of tilt towards the middle: 24 for the left one and -24 for the right.
 */
const LEAN = 24;
const PEEK_MS = 460;
const OFF_MS = 120;

/** Everyone hides beyond an edge, and Moxel is about to appear in the middle. */
function cast(B: Builder, team: Team, bottomX = B.W / 2 + 330, topX = B.W / 2 - 350): Cast {
  const { left, right, bottom, top } = offstage(B);
  const peekY = peekHeight(B);
  const hidden = { shadow: 0, z: 2 };
  // Turned by 180, so it hangs head down. It is made before the thread, which needs the actor to
  // hold and grips it at FEET.
  const hanging = B.actor("top", team.top, { ...hidden, cx: topX, cy: top, rot: 180 });
  return {
    moxel: B.actor("moxel", team.moxel, { cx: B.W / 2, cy: B.STAND, op: 0, sc: 0.6, z: 3 }),
    left: B.actor("left", team.left, { ...hidden, cx: left, cy: peekY, rot: LEAN, z: 4 }),
    right: B.actor("right", team.right, { ...hidden, cx: right, cy: peekY, rot: -LEAN, z: 4 }),
    bottom: B.actor("bottom", team.bottom, { ...hidden, cx: bottomX, cy: bottom, rot: -6 }),
    top: hanging,
    thread: B.thread(topX, { to: hanging, gp: FEET }),
  };
}

export function together(B: Builder, team: Team, home: Home): number {
  const { thread, moxel, left, right, bottom, top } = cast(B, team);
  const four = [left, right, bottom, top];
  const row = [moxel, left, top, bottom, right];
  const [s0, s1, , s3, s4] = slots(B.W);
  const away = offstage(B);
  // Read back from the start of the scene, so that the leap, the drop and the exits use the same
  // columns that cast chose.
  const [bottomX, topX] = [B.posAt(bottom, 0).cx, B.posAt(top, 0).cx];

  popIn(B, moxel, 300);
  B.gesture(moxel, 760, "wave");
  peek(B, left, 1500, { cx: PEEK_CX }, AT_MOXEL.left);
  peek(B, right, 1900, { cx: B.W - PEEK_CX }, AT_MOXEL.right);
  peek(B, bottom, 2300, { cy: B.H - PEEK_BELOW }, AT_MOXEL.bottom);
  peek(B, top, 2700, { cy: PEEK_CX }, AT_MOXEL.top);
  B.look(moxel, 3250, -2.4, 0.2, 520);
  B.gesture(left, 3300, "bashful");
  B.look(moxel, 3780, 2.4, 0.2, 480);
  B.gesture(moxel, 3560, "open");
  B.feel(moxel, 4900, "excited");
  B.gesture(moxel, 5050, "hop");
  // The perks run 110 ms apart, at 5850, 5960, 6070 and 6180, just ahead of the moves that bring
  // the four out.
  for (const [i, actor] of four.entries()) {
    B.gesture(actor, 5850 + 110 * i, "perk");
    B.feel(actor, 5850 + 110 * i, "excited");
  }

  // Undoes what hiding set: the tilt goes back to 0 and the floor shadow returns during the hop.
  const upright = { rot: 0, shadow: 1 };
  B.gesture(left, 6080, "crouch");
  joinRow(B, left, B.hop(left, 6150, 430, 145, B.STAND, 55, upright), 60, s0);
  B.gesture(right, 6230, "crouch");
  joinRow(B, right, B.hop(right, 6300, 430, B.W - 145, B.STAND, 55, upright), 60, s4);
  // A wind-up: it sinks out of sight until 6590, then leaps at 6600 from the same column.
  B.tween(bottom, 6420, 170, { cy: B.H + 19 });
  joinRow(B, bottom, B.hop(bottom, 6600, 600, bottomX, B.STAND, 156, upright), 80, s3);
  // Three tweens that meet end to end: down until 7850, 18 px lower until 8020, and back up until
  // 8280. The drop at 8400 then starts from rest.
  B.tween(top, 6500, 1350, { cy: B.STAND - 168 });
  B.tween(top, 7850, 170, { cy: B.STAND - 150 });
  B.tween(top, 8020, 260, { cy: B.STAND - 168 });
  B.look(top, 7980, 0, -2);
  letGo(thread, 8400, B.posAt(top, 8400).cy);
  const dropped = B.hop(top, 8400, 620, topX, B.STAND, 50, { rot: 360, shadow: 1 });
  // The drop turns on from 180 to 360, which looks the same as 0. Resetting it keeps a later
  // change of angle from unwinding a full turn.
  B.set(top, dropped, { rot: 0 });
  joinRow(B, top, dropped, 80, s1);

  B.lookBack(moxel, 9300);
  B.feel(moxel, 9300, "happy");
  for (const [i, actor] of row.entries()) {
    greet(B, actor, 9950 + 70 * i, actor === moxel ? "wave" : "wave-small");
    B.gesture(actor, 11_750 + 40 * i, "cheer");
    B.feel(actor, 11_750, "excited");
    B.feel(actor, 13_700, "happy");
  }
  B.gesture(moxel, 14_200, "nod");
  for (const [i, actor] of four.entries()) {
    B.gesture(actor, 15_000 + 90 * i, "nod-small");
    greet(B, actor, 16_050 + 80 * i, "wave-small");
  }

  const atEdge = B.walk(bottom, 16_700, bottomX);
  // The shadow starts to fade 60 ms before the leap, because there is no floor under the figure
  // once it dives below the edge.
  B.tween(bottom, atEdge, OFF_MS, { shadow: 0 });
  const isHome = goHome(B, moxel, 17_600, home);
  B.feel(moxel, isHome, null);
  const exits = [
    B.hop(bottom, atEdge + 60, 520, bottomX, away.bottom, 70, { rot: -6 }),
    B.walk(left, 16_750, away.left),
    B.walk(right, 16_850, away.right),
    pullUp(B, thread, top, B.walk(top, 16_800, topX) + 100),
  ];
  // The scene lasts until the latest exit or Moxel's arrival, plus 600 ms.
  return Math.max(isHome, ...exits) + 600;
}

/** The four are already there when Moxel comes. Each is pointed at in turn, and enters in its own way. */
export function rollcall(B: Builder, team: Team, home: Home): number {
  // The columns lie further out than in the other moving scene, since here the top one ends in the
  // outer place s0 and the bottom one in s4.
  const { thread, moxel, left, right, bottom, top } = cast(B, team, B.W / 2 + 540, B.W / 2 - 530);
  const [s0, s1, , s3, s4] = slots(B.W);
  const away = offstage(B);
  const [bottomX, topX] = [B.posAt(bottom, 0).cx, B.posAt(top, 0).cx];
  const upright = { rot: 0, shadow: 1 };

  // Moxel's arrival startles them behind their edges, until they grow curious.
  const hiding = [
    { actor: left, place: { cx: PEEK_CX }, shy: { cx: 4 }, at: AT_MOXEL.left },
    { actor: right, place: { cx: B.W - PEEK_CX }, shy: { cx: B.W - 4 }, at: AT_MOXEL.right },
    {
      actor: bottom,
      place: { cy: B.H - PEEK_BELOW },
      shy: { cy: B.H + 17 },
      at: AT_MOXEL.bottom,
    },
    { actor: top, place: { cy: PEEK_CX }, shy: { cy: 4 }, at: AT_MOXEL.top },
  ];
  // Here the four peek from time 0. Moxel pops in at 400, they startle from 420, and shrink back
  // to the shy places from 430. They return one after another: the left one from 1500 to 2100, the
  // top one from 1950 to 2550.
  for (const [i, { actor, place, shy, at }] of hiding.entries()) {
    B.set(actor, 0, place);
    B.mode(actor, 0, "linger");
    B.look(actor, 0, at.x, at.y);
    B.gesture(actor, 420 + 30 * i, "startle");
    B.tween(actor, 430 + 10 * i, 260, shy);
    B.tween(actor, 1500 + 150 * i, 600, place);
    B.feel(actor, 1500, "curious");
  }
  popIn(B, moxel, 400);
  B.gesture(moxel, 860, "wave");
  B.gesture(moxel, 3650, "open");

  // Each call follows one pattern: Moxel looks, the one called perks up 350 to 450 ms later, and
  // only then moves.
  B.look(moxel, 5150, -2.4, 0, 1300);
  B.gesture(moxel, 5170, "point-l");
  perkUp(B, left, 5600);
  const flown = B.fly(left, 5900, 180, B.STAND, 90, upright);
  B.gesture(left, joinRow(B, left, flown, 40, s1) + 60, "bow");

  B.look(moxel, 7000, 2.4, 0, 1300);
  B.gesture(moxel, 7020, "point");
  perkUp(B, right, 7450);
  // Leans further out than the peek, from -24 to -34 degrees, and is done at 7860, 40 ms before
  // the hop.
  B.tween(right, 7600, 260, { cx: B.W - 46, rot: -34 });
  const hopped = B.hop(right, 7900, 460, B.W - 180, B.STAND, 84, upright);
  B.gesture(right, joinRow(B, right, hopped, 60, s3) + 60, "wave-small");

  B.look(moxel, 8900, 2.2, 1.6, 1400);
  perkUp(B, bottom, 9300);
  B.tween(bottom, 9600, 180, { cy: B.H + 24 });
  const jumped = B.hop(bottom, 9800, 760, bottomX, B.STAND, 270, upright);
  B.gesture(bottom, joinRow(B, bottom, jumped, 80, s4) + 40, "hop");

  B.look(moxel, 10_800, -2.2, -1.8, 1400);
  perkUp(B, top, 11_150);
  // The swing on the thread passes 192 and 170 degrees and settles at 180 by 13,080, so the figure
  // hangs straight when the thread lets go at 13,120.
  B.tween(top, 11_300, 900, { cy: B.STAND - 190 });
  B.tween(top, 12_200, 200, { cy: B.STAND - 162, rot: 192 });
  B.tween(top, 12_400, 380, { cy: B.STAND - 180, rot: 170 });
  B.tween(top, 12_780, 300, { cy: B.STAND - 176, rot: 180 });
  letGo(thread, 13_120, B.posAt(top, 13_120).cy);
  const dropped = B.hop(top, 13_120, 640, topX - 30, B.STAND, 72, { rot: 360, shadow: 1 });
  B.set(top, dropped, { rot: 0 });
  // Everything after this is timed from the last arrival, so a change to the top one's entry moves
  // the rest of the scene along. The cheer comes 2700 ms later and the goodbye 3500 ms after that.
  const complete = joinRow(B, top, dropped, 80, s0);
  B.gesture(top, complete + 60, "wave");
  B.lookBack(moxel, complete - 400);
  B.feel(moxel, complete - 400, "happy");

  const cheer = complete + 2700;
  for (const [i, actor] of [moxel, top, left, right, bottom].entries()) {
    greet(B, actor, complete + 900 + 60 * i, actor === moxel ? "wave" : "wave-small");
    B.gesture(actor, cheer + 40 * i, "cheer");
    B.feel(actor, cheer, "excited");
    B.feel(actor, cheer + 1900, "happy");
  }
  B.gesture(moxel, cheer + 2450, "nod");
  const bye = cheer + 3500;
  for (const [i, actor] of [top, left, right, bottom].entries())
    greet(B, actor, bye + 80 * i, "wave-small");

  // The one on the thread leaves first, because the left one's way out leads through that place.
  const lifted = pullUp(B, thread, top, B.walk(top, bye + 600, topX) + 80);
  // The lift takes 720 ms, so 700 ms before its end the top one is already rising and has begun to
  // clear the way.
  const leftEdge = B.walk(left, lifted - 700, 34, { face: 1 });
  hideAgain(B, left, leftEdge, { cx: PEEK_CX, rot: LEAN }, AT_MOXEL.left);
  const rightEdge = B.walk(right, bye + 1000, B.W - 34, { face: -1 });
  hideAgain(B, right, rightEdge, { cx: B.W - PEEK_CX, rot: -LEAN }, AT_MOXEL.right);
  const below = B.walk(bottom, bye + 620, bottomX);
  B.tween(bottom, below, 100, { shadow: 0 });
  const ducked = B.hop(bottom, below + 40, 520, bottomX, B.H - PEEK_BELOW, 60, { rot: -6 });
  B.look(bottom, ducked, AT_MOXEL.bottom.x, AT_MOXEL.bottom.y);
  const isHome = goHome(B, moxel, bye + 1900, home);
  B.feel(moxel, isHome, null);
  // After a last peek, the three slide out along the axis of their own edge. The left one is back
  // behind its edge at leftEdge + 300 and leaves at leftEdge + 900.
  const exits = [
    lifted,
    B.tween(left, leftEdge + 900, 360, { cx: away.left }),
    B.tween(right, rightEdge + 1000, 360, { cx: away.right }),
    B.tween(bottom, ducked + 900, 340, { cy: away.bottom }),
  ];
  return Math.max(isHome, ...exits) + 600;
}

/** The same without motion: everyone appears and disappears in place. */
export function calm(B: Builder, team: Team, home: Home): number {
  const { thread, ...actors } = cast(B, team);
  const { moxel, left, right, bottom, top } = actors;
  const four = SPOTS.map((spot) => actors[spot]);
  const fade = (actor: Actor, t: number, op: number) =>
    B.tween(actor, t, FADE_MS, { op }, EASE.linear);

  // Nothing else in this version writes the thread's track, so its end stays above the screen
  // throughout.
  setAt(thread.track, 0, { held: 0, endY: -12 });
  B.set(moxel, 0, { op: 0, sc: 1 });
  fade(moxel, 300, 1);
  B.set(left, 0, { op: 0, cx: PEEK_CX });
  B.set(right, 0, { op: 0, cx: B.W - PEEK_CX });
  B.set(bottom, 0, { op: 0, cy: B.H - PEEK_BELOW });
  B.set(top, 0, { op: 0, cy: PEEK_CX });
  const [s0, s1, , s3, s4] = slots(B.W);
  for (const [i, actor] of four.entries()) {
    fade(actor, 1500 + 400 * i, 1);
    const gone = fade(actor, 6000 + 300 * i, 0);
    // The places are matched by index, so this list must follow the order of SPOTS: left, right,
    // bottom, top.
    const cx = [s0, s4, s3, s1][i] ?? s0;
    // The jump from the edge to the row, with its change of angle, happens at opacity 0, so no
    // movement is seen.
    B.set(actor, gone, { cx, cy: B.STAND, rot: 0, shadow: 1 });
    fade(actor, gone + 40, 1);
    fade(actor, 14_100 + 120 * i, 0);
  }
  for (const [actor, t] of [
    [moxel, 2600],
    [left, 4200],
    [right, 4900],
    [moxel, 7900],
    [bottom, 8300],
    [top, 9400],
    [moxel, 12_700],
    [right, 13_300],
  ] as const) {
    // Closes in 90 ms, stays shut for 40 and opens in 130. The first blink runs from 2600 to 2860.
    B.tween(actor, t, 90, { blink: 1 });
    B.tween(actor, t + 130, 130, { blink: 0 });
  }
  fadeHome(B, moxel, 14_700, home);
  return 14_700 + 2 * FADE_MS + 300;
}

/**
 * Relies on the start that cast gives Moxel, opacity 0 and scale 0.6. The fade ends well before
 * the spring, so the growth is seen.
 */
function popIn(B: Builder, moxel: Actor, t: number): void {
  B.mode(moxel, t, "linger");
  B.tween(moxel, t, 160, { op: 1 }, EASE.linear);
  B.tween(moxel, t, 380, { sc: 1 }, EASE.spring);
}

/** Comes out from behind an edge, and looks at Moxel. */
function peek(B: Builder, actor: Actor, t: number, to: { cx?: number; cy?: number }, at: Point) {
  B.mode(actor, t, "linger");
  B.tween(actor, t, PEEK_MS, to, EASE.spring);
  B.look(actor, t, at.x, at.y);
}

/** Lands, then walks to a place in the row. Returns the arrival. */
function joinRow(B: Builder, actor: Actor, landed: number, pauseMs: number, spot: number): number {
  B.gesture(actor, landed, "land");
  B.lookBack(actor, landed);
  // The pause leaves time for the landing gesture before the first step.
  const arrival = B.walk(actor, landed + pauseMs, spot);
  B.mode(actor, arrival, "linger");
  return arrival;
}

function perkUp(B: Builder, actor: Actor, t: number): void {
  B.gesture(actor, t, "perk");
  B.feel(actor, t, "excited");
}

/** Peeks out from behind the edge once more. */
function hideAgain(B: Builder, actor: Actor, t: number, to: Partial<ActorState>, at: Point): void {
  // The sides walked here at floor height, so this also lifts them to the peeking height and
  // removes the shadow.
  B.tween(actor, t, 300, { ...to, cy: peekHeight(B), shadow: 0 });
  B.look(actor, t + 300, at.x, at.y);
}

/** A little higher than standing, since those at the sides lean in. */
function peekHeight({ STAND }: Builder): number {
  return STAND - 17;
}

/** Everyone waves with the arm on their own side, away from Moxel. */
function greet(B: Builder, actor: Actor, t: number, wave: "wave" | "wave-small"): void {
  // The side is worked out now, from where the actor will be at t, so the walk there must already
  // be planned. Moxel, exactly in the middle, gets 1.
  B.gesture(actor, t, wave, { dir: B.posAt(actor, t).cx < B.W / 2 ? -1 : 1 });
}

function letGo({ track }: Thread, t: number, endY: number): void {
  // A free thread is drawn to endY instead of to the figure. Starting from the figure's height at
  // t avoids a jump before it retracts.
  setAt(track, t, { held: 0, endY });
  tweenAt(track, t, 500, { endY: -12 });
}

/** The thread comes down to a standing figure, and takes it away by the crown. */
function pullUp(B: Builder, { track }: Thread, actor: Actor, t: number): number {
  // The crown is measured at t, but the thread arrives 620 ms later, so the actor has to stand
  // still in between.
  const crown = worldOf(B.posAt(actor, t), CROWN);
  setAt(track, t, { held: 0, endY: -12, x0: crown.x });
  const reached = tweenAt(track, t, 620, { endY: crown.y });
  // Moves the grip from the feet to the crown. From here the thread's end is worked out from the
  // figure, so it follows the lift by itself.
  setAt(track, reached, { held: 1, gripX: CROWN.x, gripY: CROWN.y });
  B.gesture(actor, reached - 120, "perk");
  // Starts slowly and leaves at speed: halfway through the time, 0.25 * 1.3 gives about a third of
  // the way.
  const lift = (u: number) => u * u * (1.6 - 0.6 * u);
  return B.tween(actor, reached + 60, 720, { cy: offstage(B).top, shadow: 0 }, lift);
}
