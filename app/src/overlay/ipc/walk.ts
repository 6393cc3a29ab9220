/**
 * NAME     walk: handles an overlay page's reports about steps and controls
 * PURPOSE  The main process needs their positions to interpret global clicks.
 * SCOPE    Exports registerWalkIpc, and WalkTarget and ControlBoxes for hit-testing.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { PageContents, ShellWindow } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { hardlyMoved, readBox } from "../boxes.ts";

const CTL_MAX_BOXES = 24;
const CTL_MAX_W = 480;
const CTL_MAX_H = 160;
/** A control that moves no further than this counts as unmoved. */
const CTL_MOVE_PX = 2;
const ID_MAX = 64;
const HIT_RADIUS = 64;

/** A step's target in native pixels of its display; `any`: its mark is not on screen yet, so every click may matter. */
export type WalkTarget = { speaking: boolean; win: ShellWindow } & (
  | { any: true }
  | { any?: never; x: number; y: number; hitRadius: number; box?: Box | null }
);

export interface ControlBox extends Box {
  id: string;
  /** When it appeared or last moved. */
  since: number;
}
/** In the window's own points. */
export type ControlBoxes = Map<ShellWindow, ControlBox[]>;

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  windowOf: (sender: Pick<PageContents, "id">) => ShellWindow | null;
  clock: Pick<Clock, "now" | "monotonic">;
  controls: ControlBoxes;
  setWalkTarget: (target: WalkTarget | null) => void;
  /** The user has reached this step, so the earlier ones are done. */
  reachedStep: (index: number, at: number) => void;
  /** The user closed the last step. */
  seenThrough: () => void;
  painted: (win: ShellWindow, areas: unknown) => void;
  /** The overlay has confirmed that an action arrived. */
  actionSeen: (token: string) => void;
  /** Logs each control's position, in development runs. */
  log: (line: string) => void;
}

export function registerWalkIpc(deps: Deps): void {
  const { channels, fromTrustedAppFrame: check, windowOf, clock, controls } = deps;

  channels.listen("overlay:walk-step", check, ({ sender }, step) => {
    const win = windowOf(sender);
    if (isRecord(step) && step["done"] === true) deps.seenThrough();
    deps.setWalkTarget(win && isRecord(step) && step["live"] === true ? readStep(step, win) : null);
  });

  function readStep(step: UnknownRecord, win: ShellWindow): WalkTarget | null {
    const { index, target, hitRadius, unmarked } = step;
    if (isNumber(index)) deps.reachedStep(index, clock.now());
    const speaking = step["speaking"] === true;
    const { x, y } = isRecord(target) ? target : {};
    if (!isNumber(x) || !isNumber(y))
      return unmarked === true ? { any: true, speaking, win } : null;
    const radius = isNumber(hitRadius) && hitRadius > 0 ? hitRadius : HIT_RADIUS;
    return {
      x,
      y,
      hitRadius: radius,
      box: readBox(step["box"], { w: Infinity, h: Infinity }),
      speaking,
      win,
    };
  }

  channels.listen("overlay:ctl-bounds", check, ({ sender }, sent) => {
    const win = windowOf(sender);
    if (!win) return;
    const before = controls.get(win) ?? [];
    const now = clock.monotonic();
    const boxes = (Array.isArray(sent) ? sent.slice(0, CTL_MAX_BOXES) : []).flatMap((one) => {
      const box = readControl(one);
      if (!box) return [];
      const old = before.find(({ id }) => id === box.id);
      return [{ ...box, since: old && hardlyMoved(old, box, CTL_MOVE_PX) ? old.since : now }];
    });
    if (boxes.length > 0) controls.set(win, boxes);
    else controls.delete(win);
    deps.log?.(
      `[ctl-bridge] ${sender.id}: ${boxes.map(({ id, x, y, w, h }) => `${id} ${x},${y} ${w}x${h}`).join("; ")}`,
    );
  });

  channels.listen("overlay:painted", check, ({ sender }, areas) => {
    const win = windowOf(sender);
    if (win) deps.painted(win, areas);
  });

  channels.listen("overlay:action-ack", check, (_event, ack) => {
    const token = isRecord(ack) ? ack["token"] : null;
    if (typeof token === "string" || typeof token === "number") deps.actionSeen(String(token));
  });
}

function readControl(value: unknown): (Box & { id: string }) | null {
  const id = isRecord(value) ? value["id"] : null;
  const box = readBox(value, { w: CTL_MAX_W, h: CTL_MAX_H });
  return box && typeof id === "string" && id !== "" && id.length <= ID_MAX ? { id, ...box } : null;
}
