/**
 * NAME     attach: brings a drawing of Moxel to life
 * PURPOSE  Joins a core to a drawing, the page's frame driver and a watchdog, behind one handle.
 * SCOPE    Exports attach and of. The page must load moxel.css, which holds the pivots.
 * NOTES    No call on a handle throws.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { createApplier, isAtRest } from "./applier.ts";
import { createCore, type LifeControls } from "./core.ts";
import { createDriver, type DrivenLife, type Driver } from "./driver.ts";
import type { LifeEvent } from "./gaze-and-blinks.ts";
import { createWatchdog, type TripReason } from "./watchdog.ts";

export interface LifeStats {
  ticks: number;
  writes: number;
  p95Ms: number;
  errors: number;
  failed: TripReason | null;
}

export interface LifeHandle extends LifeControls {
  /** True under reduced motion: every call is accepted and does nothing. */
  readonly inert: boolean;
  tick(t: number): void;
  stats(): LifeStats;
}

export interface AttachOptions {
  /** Called once, after the watchdog has stopped the life. */
  onFail?: ((reason: TripReason) => void) | undefined;
  onEvent?: ((event: LifeEvent) => void) | undefined;
  /** The system's preference by default. */
  reduceMotion?: boolean | undefined;
  /** For a host with a clock of its own. The driver's frame times must be on `now`. */
  seed?: number;
  now?: () => number;
  wall?: () => number;
  driver?: Driver;
}

const INERT: LifeHandle = Object.freeze<LifeHandle>({
  inert: true,
  mode: () => false,
  gesture: () => null,
  cancel: () => false,
  expr: () => false,
  look() {},
  hold() {},
  own: () => ({ arms: false, blinks: false, body: false, head: false }),
  user() {},
  voice: () => false,
  speaking: () => false,
  release() {},
  sleep() {},
  wake() {},
  stop() {},
  tick() {},
  active: () => false,
  state: () => ({ mode: "rest", inert: true, voice: null, feeling: null, gestures: [] }),
  stats: () => ({ ticks: 0, writes: 0, p95Ms: 0, errors: 0, failed: null }),
});

const log = createLog("life");
const attached = new WeakMap<Element, LifeHandle>();
let pageDriver: Driver | null = null;

/** Returns the running life of a host, or null. */
export function of(host: Element): LifeHandle | null {
  return attached.get(host) ?? null;
}

/** `host` is the figure's container and `drawing` holds its parts. Stops the host's earlier life. */
export function attach(host: Element, drawing: Element, options: AttachOptions = {}): LifeHandle {
  of(host)?.stop();
  if (options.reduceMotion ?? matchMedia("(prefers-reduced-motion: reduce)").matches) return INERT;
  const handle = createHandle(host, drawing, options);
  attached.set(host, handle);
  return handle;
}

function createHandle(host: Element, drawing: Element, options: AttachOptions): LifeHandle {
  const { now = () => performance.now(), wall = Date.now, driver = sharedDriver() } = options;
  const core = createCore({ seed: options.seed ?? Math.random() * 2 ** 32, now, wall });
  const applier = createApplier(host, drawing);
  const watchdog = createWatchdog(now, (reason) => {
    log.warn("stopped by the watchdog:", reason);
    stop();
    attempt(() => options.onFail?.(reason));
  });
  let [isStopped, hz, ticks] = [false, 60, 0];
  const driven: DrivenLife = { wants: () => core.active(), hz: () => hz, tick };

  function tick(t: number): void {
    if (isStopped) return;
    try {
      const startedAt = now();
      const output = core.step(t);
      hz = output.hz;
      ticks++;
      if (!output.active && isAtRest(output)) applier.clear();
      else applier.write(output);
      for (const event of output.events) attempt(() => options.onEvent?.(event));
      watchdog.ticked(now() - startedAt);
    } catch (error) {
      applier.markUnsure();
      fail(error);
    }
  }

  function fail(error: unknown): void {
    log.warn("failed:", error);
    watchdog.threw();
  }

  /** Runs an operation on the core and wakes the driver. A stopped life answers as an inert one. */
  function forward<Result>(operation: (life: LifeControls) => Result): Result {
    if (isStopped) return operation(INERT);
    try {
      const result = operation(core);
      hz = 60;
      if (core.active()) driver.wake(driven);
      return result;
    } catch (error) {
      fail(error);
      return operation(INERT);
    }
  }

  function sleep(): void {
    if (isStopped) return;
    core.sleep();
    driver.drop(driven);
    attempt(() => applier.clear());
  }

  function stop(): void {
    if (isStopped) return;
    sleep();
    isStopped = true;
    core.stop();
    attached.delete(host);
  }

  return {
    inert: false,
    mode: (...args) => forward((life) => life.mode(...args)),
    gesture: (...args) => forward((life) => life.gesture(...args)),
    cancel: (...args) => forward((life) => life.cancel(...args)),
    expr: (...args) => forward((life) => life.expr(...args)),
    look: (...args) => forward((life) => life.look(...args)),
    hold: (...args) => forward((life) => life.hold(...args)),
    own: (...args) => forward((life) => life.own(...args)),
    user: (...args) => forward((life) => life.user(...args)),
    voice: (...args) => forward((life) => life.voice(...args)),
    speaking: (...args) => forward((life) => life.speaking(...args)),
    release: () => forward((life) => life.release()),
    wake: () => forward((life) => life.wake()),
    sleep,
    stop,
    tick,
    active: () => core.active(),
    state: () => core.state(),
    stats: () => ({ ticks, writes: applier.writes(), ...watchdog.stats() }),
  };
}

function sharedDriver(): Driver {
  return (pageDriver ??= createDriver({
    raf: (run) => requestAnimationFrame(run),
    caf: (id) => cancelAnimationFrame(id),
    now: () => performance.now(),
    doc: document,
  }));
}
