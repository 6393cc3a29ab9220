/**
 * NAME     meet: the scene in which Team Moxel walk in and introduce themselves
 * PURPOSE  Plays after setup, and from Settings. Under reduced motion nobody travels or gestures.
 * SCOPE    Exports meet.
 * NOTES    Both versions say every line at the same time, so that they share one recording.
 */
import type { Actor, Builder } from "../builder.ts";
import type { Home, Team } from "../team.ts";
import { EASE } from "../track.ts";
import { CLIP_2D, type LeadLine, MEET_CHEER, MEET_REACT, meetCast } from "./meet-lines.ts";
import { FADE_MS, fadeHome, goHome, offstage, slots } from "./steps.ts";

/**
 * Plans the spoken scene by moving one running time, t, through the script: Moxel arrives and
 * calls, the four come in, everyone speaks, and they leave one by one. Each spoken line goes
 * through say, which returns when the next may begin, so the length of a line shifts all that
 * follows. The set of those present decides who listens, and is read while planning, so it must
 * change in script order. The calm version takes the same steps through time, but with fades in
 * place of travel.
 */
const DROP_MS = 600;
const CHEER_MS = 3600;

interface Said {
  short?: boolean;
  react?: ReadonlyMap<string, string>;
}

export function meet(B: Builder, team: Team, home: Home, isCalm: boolean): number {
  const spots = slots(B.W);
  const moxel = B.actor("moxel", team.moxel, {
    cx: spots[2],
    cy: isCalm ? B.STAND : offstage(B).top,
    op: isCalm ? 0 : 1,
    z: 3,
  });
  const others = meetCast(team.moxel).map(({ role, skin }) => {
    const spot = spots[role.slot] ?? spots[2];
    const door = role.from < 0 ? offstage(B).left : offstage(B).right;
    const actor = B.actor(role.role, skin, {
      cx: isCalm ? spot : door,
      cy: B.STAND,
      op: isCalm ? 0 : 1,
      z: 2,
    });
    return { role, skin, spot, door, actor, walkMs: B.walkMs(door, spot) };
  });
  const everyone = [moxel, ...others.map(({ actor }) => actor)];
  const present = new Set([moxel]);

  function act(actor: Actor, t: number, clip: string): void {
    // The one gate for clips: under reduced motion none is planned, though the lines still are.
    if (!isCalm) B.clip(actor, t, clip, CLIP_2D.get(clip));
  }

  /** The others turn to whoever speaks. Returns when the next line may begin. */
  function say(actor: Actor, t: number, line: string, clip: string, { short, react }: Said = {}) {
    const end = B.speak(actor, t, line);
    act(actor, t, clip);
    const speakerX = B.posAt(actor, t).cx;
    const audience = everyone.filter((it) => it !== actor && present.has(it));
    // Listeners react one after another, at 350, 500 and 650 ms into the line, and turn back when
    // it ends.
    for (const [k, listener] of isCalm ? [] : audience.entries()) {
      const side = speakerX >= B.posAt(listener, t).cx ? 1 : -1;
      B.look(listener, t, 2 * side, 0.2, end - t);
      B.tween(listener, t, 300, { turn: 0.35 * side });
      B.tween(listener, end, 300, { turn: 0 });
      const reaction = react?.get(listener.id);
      if (reaction) act(listener, t + 350 + 150 * k, reaction);
    }
    return end + (short ? 200 : 400);
  }
  const leads = (t: number, line: LeadLine, clip: string, more?: Said) =>
    say(moxel, t, `meet_${line}_${team.moxel}`, clip, more);

  let t = 300;
  B.mode(moxel, t, "linger");
  if (isCalm) t = B.tween(moxel, t, DROP_MS, { op: 1 }, EASE.linear);
  else {
    t = B.tween(moxel, t, DROP_MS, { cy: B.STAND }, EASE.fall);
    B.gesture(moxel, t, "land");
  }
  t = leads(t + 500, "hi", "wave-hello");
  t = leads(t, "me", "proud");
  t = leads(t, "call", "beckon");

  const arrivals = others.map(({ role, actor, spot, walkMs }) => {
    const start = t + role.delay;
    // Both versions count the walking time, even when nobody walks. The calm fade ends at the
    // moment the walk would, which keeps the later lines at equal times.
    const arrival = start + walkMs;
    B.mode(actor, start, "linger");
    if (isCalm) B.tween(actor, arrival - FADE_MS, FADE_MS, { op: 1 }, EASE.linear);
    else {
      B.walk(actor, start, spot);
      act(actor, arrival, role.arrive);
    }
    B.feel(actor, arrival, "happy");
    return arrival;
  });
  // Added only once the entrances are planned, so nobody off screen listens to Moxel's opening
  // lines.
  for (const { actor } of others) present.add(actor);
  t = Math.max(...arrivals) + 400;

  for (const { role, skin, actor } of others)
    t = say(actor, t, `meet_hello_${skin}`, role.hello, { short: true });
  t = leads(t + 300, "meet", "talk");
  for (const { role, skin, actor } of others)
    t = say(actor, t, `meet_${role.role}_${skin}`, role.job, { react: MEET_REACT[role.role] });
  t = leads(t, "lead", "talk", { react: MEET_REACT.lead });

  for (const [i, [id, clip]] of isCalm ? [] : MEET_CHEER.entries()) {
    const actor = everyone.find((it) => it.id === id);
    if (!actor) continue;
    act(actor, t + 350 * i, clip);
    B.feel(actor, t + 350 * i, "excited");
  }
  // Added in both versions, whether or not anyone cheers. The last of the five cheers starts at
  // 1400 ms, well within it.
  t += CHEER_MS;
  for (const actor of everyone) B.feel(actor, t, "happy");

  // The goodbyes run in sequence because t moves on inside the callback. Whoever has spoken leaves
  // the audience at once and walks off during the next goodbye.
  const exits = others.map(({ role, skin, actor, door }) => {
    t = say(actor, t, `meet_bye_${skin}`, role.bye, { short: true });
    present.delete(actor);
    return isCalm ? B.tween(actor, t, FADE_MS, { op: 0 }, EASE.linear) : B.walk(actor, t, door);
  });
  t = leads(t + 800, "start", "wave-hello");
  const isHome = isCalm ? fadeHome(B, moxel, t, home) : goHome(B, moxel, t, home);
  B.feel(moxel, isHome, null);
  return Math.max(isHome, ...exits) + 600;
}
