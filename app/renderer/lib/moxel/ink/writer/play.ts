/**
 * NAME     play: plays a writing plan
 * PURPOSE  Ink, body and arm move together on the page's frames, and the last frame leaves every
 *          stroke whole.
 * SCOPE    play
 */
import { minJerk } from "../motion.ts";
import { type Ending, run, type Timing } from "../teach-play/index.ts";
import type { Body } from "./body.ts";
import type { Plan } from "./plan.ts";

export interface PlayOptions extends Timing {
  plan: Plan;
  body: Body;
  /** Inks a stroke up to a length. */
  ink: (i: number, s: number) => void;
  /** Moves the pivot. */
  place: (x: number, y: number) => void;
  /** Turns the arm and hand layers, in degrees. */
  pose: (arm: number, hand: number) => void;
  /** Turns Moxel's eyes to the nib. */
  look?: (x: number, y: number) => void;
  /** The arm swings out of its rest while the plan settles. */
  settleFromRest?: boolean;
}

export async function play(options: PlayOptions): Promise<Ending> {
  const { plan, body, ink, place, look } = options;
  let whole = 0;
  const inkTo = (count: number) => {
    for (; whole < count; whole++) ink(whole, plan.strokes[whole]?.L ?? 0);
  };
  const stand = (ms: number) => {
    const { x, y } = body.at(ms);
    place(x, y);
  };
  if (options.reduceMotion || plan.segs.length === 0) {
    inkTo(plan.strokes.length);
    stand(plan.T);
    return "done";
  }
  const [first] = plan.segs;
  const settled = options.settleFromRest && first?.kind === "wait" ? first.t1 : 0;
  const reach = (ms: number) => {
    const { arm, hand } = body.pose(ms);
    const share = ms < settled ? minJerk(ms / settled) : 1;
    options.pose(arm * share, hand * share);
  };
  return run({
    ...options,
    total: plan.T,
    step(ms) {
      const nib = plan.nibAt(ms);
      inkTo(nib.down ? nib.i : nib.i + 1);
      if (nib.down) ink(nib.i, nib.s);
      stand(ms);
      reach(ms);
      look?.(nib.x, nib.y);
    },
    end() {
      inkTo(plan.strokes.length);
      stand(plan.T);
      reach(plan.T);
    },
  });
}
