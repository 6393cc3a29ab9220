/**
 * NAME     presence: decides whether the day, a job or the user has Moxel
 * PURPOSE  Turns and the voice share one way of taking the character from the day and giving it back.
 * SCOPE    Exports Presence, for this folder only.
 * NOTES    Every call on the day, life or the stage goes through `guard`, which counts its throws.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { DAY_IDS } from "../activity-ids.ts";
import type { GestureId, LifeControls, Mode, Ownership } from "../life/index.ts";
import { createWatchdog, type Watchdog } from "../life/watchdog.ts";
import { NamedTimers, pageClock, type TimerClock } from "../named-timers.ts";
import type { Stage, StageDay } from "../perform/stage.ts";
import { HEAD_GESTURES, TIMING } from "./tables.ts";

export interface DirectorOptions {
  world: Pick<StageDay, "settle" | "start"> & { current(): { id: string } | null };
  life: Pick<
    LifeControls,
    | "mode"
    | "gesture"
    | "cancel"
    | "expr"
    | "own"
    | "user"
    | "voice"
    | "speaking"
    | "release"
    | "sleep"
    | "wake"
    | "state"
  >;
  stage?: Stage | null | undefined;
  /** Life belongs to the 3D figure, which plays whole clips. */
  isIn3d?: boolean;
  /** Called once, just before the watchdog stops the director. */
  onFail?: ((reason: "errors") => void) | undefined;
  /** The states that a moment may hand Moxel back to. The plain day's by default. */
  days?: readonly string[] | null | undefined;
  clock?: DirectorClock;
}

interface DirectorClock extends TimerClock {
  /** The wall clock, in which voice messages are stamped. */
  now(): number;
}

type TimerName = "day" | "click" | "arms" | "mode" | "close" | "watch" | "poll" | "reply" | "cue";

const BODY_ONLY = { arms: false, blinks: false, body: true };

export class Presence {
  /** Moxel has turned to the user, for a turn or a wave. */
  social = false;
  /** A lesson or the dock has Moxel. */
  away = false;
  /** Moxel talks with face and head only, while the day goes on. */
  overDay = false;
  stopped = false;
  mode: Mode = "rest";
  /** The day state to return to. Null if Moxel was resting. */
  back: string | null = null;
  readonly timers: NamedTimers<TimerName>;
  readonly clock: DirectorClock;
  /** When Moxel last gestured, on the monotonic clock. A reaction of the head alone does not count. */
  gesturedAt = -Infinity;

  readonly #options: DirectorOptions;
  readonly #watchdog: Watchdog;
  readonly #onTrip: () => void;
  #armsFree = false;
  #queued: GestureId | null = null;
  #tripped = false;
  #depth = 0;

  constructor(options: DirectorOptions, onTrip: () => void) {
    this.#options = options;
    this.#onTrip = onTrip;
    this.clock = options.clock ?? { ...pageClock, now: () => Date.now() };
    this.timers = new NamedTimers(this.clock);
    this.#watchdog = createWatchdog(
      () => this.clock.monotonic(),
      () => (this.#tripped = true),
    );
  }

  /** Runs one message or timer. A trip of the watchdog is acted on once the work is over. */
  run<T>(work: () => T): T | undefined {
    if (this.stopped) return undefined;
    this.#depth++;
    const result = this.guard(work);
    if (--this.#depth === 0 && this.#tripped && !this.stopped) this.#onTrip();
    return result;
  }

  guard<T>(call: () => T): T | undefined {
    const outcome = attempt(function directorCall() {
      return { value: call() };
    });
    if (!outcome && !this.stopped && !this.#tripped) this.#watchdog.threw();
    return outcome?.value;
  }

  life<T>(call: (life: DirectorOptions["life"]) => T): T | undefined {
    return this.guard(() => call(this.#options.life));
  }

  stage<T>(call: (stage: Stage) => T): T | undefined {
    const { stage } = this.#options;
    return stage ? this.guard(() => call(stage)) : undefined;
  }

  after(name: TimerName, ms: number, task: () => void): void {
    if (!this.stopped && !this.#tripped) this.timers.set(name, ms, () => this.run(task));
  }

  enter(mode: Mode): void {
    this.mode = mode;
    this.life((life) => life.mode(mode));
  }

  play(gesture: GestureId): void {
    if (this.social && !this.#armsFree && !HEAD_GESTURES.has(gesture)) this.#queued = gesture;
    else {
      if (!HEAD_GESTURES.has(gesture)) this.gesturedAt = this.clock.monotonic();
      this.life((life) => life.gesture(gesture));
    }
  }

  get isIn3d(): boolean {
    return this.#options.isIn3d === true;
  }

  /** False while Moxel talks over the day, whose activity may hold something. */
  get hasArms(): boolean {
    return this.#armsFree;
  }

  turnToUser(): void {
    if (!this.social) this.noteBack();
    this.timers.cancel("day", "click");
    if (this.social) return;
    this.overDay = false;
    this.social = true;
    this.#armsFree = false;
    const keepProps = Boolean(this.stage((stage) => stage.current()?.state));
    const blendMs = this.away
      ? 0
      : (this.guard(() => this.#options.world.settle(TIMING.restMs, { keepProps })) ?? 0);
    this.#syncStage();
    this.#own({ arms: false, blinks: true, body: true });
    if (blendMs > 0) this.after("arms", blendMs, () => this.#freeArms());
    else this.#freeArms();
  }

  /** Ends the moment. The day resumes once life has eased back to rest. */
  leaveUser(): void {
    const wasSocial = this.social;
    this.timers.cancel("arms", "mode", "close", "watch", "poll", "click");
    this.releaseBody();
    if (wasSocial && !this.away) this.after("day", TIMING.returnMs, () => this.#resumeDay());
    else this.#syncStage();
  }

  releaseBody(): void {
    this.#queued = null;
    this.social = this.#armsFree = this.overDay = false;
    this.mode = "rest";
    this.life((life) => life.release());
    this.#own(BODY_ONLY);
  }

  talkOverDay(): void {
    this.overDay = true;
    this.#own({ arms: false, blinks: false, body: false });
    this.enter("speak");
  }

  endTalkOverDay(): void {
    if (!this.overDay) return;
    this.overDay = false;
    this.enter("rest");
    this.#own(BODY_ONLY);
  }

  goAway(hasTurn: boolean): void {
    if (!this.social) this.noteBack();
    this.timers.cancel("click", "day", "arms");
    this.#queued = null;
    if (this.social && !hasTurn) {
      this.timers.cancel("close");
      this.releaseBody();
    }
    this.endTalkOverDay();
    this.away = true;
    this.life((life) => life.sleep());
    this.#syncStage();
  }

  comeBack(): void {
    this.away = false;
    this.life((life) => life.wake());
    if (this.social) {
      this.#freeArms();
      this.#syncStage();
      return;
    }
    // A job's end that was cut off by the lesson may have left life with the arms.
    this.#own(BODY_ONLY);
    this.#resumeDay();
  }

  /** Keeps the earlier note while something other than the day has Moxel. */
  noteBack(): void {
    if (this.away || this.timers.has("day") || this.stage((stage) => stage.current())) return;
    const id = this.guard(() => this.#options.world.current()?.id);
    const days: readonly string[] = this.#options.days ?? DAY_IDS;
    this.back = id !== undefined && days.includes(id) ? id : null;
  }

  /** The world leaves a running day alone. */
  startDay(): void {
    const { back } = this;
    this.guard(() => this.#options.world.start(back === null ? { rest: true } : { state: back }));
  }

  #resumeDay(): void {
    this.#syncStage();
    if (this.stage((stage) => stage.current())) this.stage((stage) => stage.replay());
    else this.startDay();
  }

  #syncStage(): void {
    this.stage((stage) => stage.hold(this.social || this.away || this.timers.has("day")));
  }

  #freeArms(): void {
    const gesture = this.#queued;
    this.#queued = null;
    this.#armsFree = true;
    this.#own({ arms: true });
    if (gesture) this.play(gesture);
  }

  #own(flags: Partial<Ownership>): void {
    this.life((life) => life.own(flags));
  }
}
