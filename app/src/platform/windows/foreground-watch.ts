/**
 * NAME     foreground-watch: reports which app came to the front
 * PURPOSE  Overlays hide for certain apps by name. Window titles are never read.
 * SCOPE    watchForeground
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#main/shared/values.ts";
import type { PlatformIo } from "../io.ts";
import type { InputHelper } from "./helpers/input-helper.ts";
import { createKeptWatch, type KeptWatch } from "./helpers/kept-watch.ts";

/** Shorter than the input tap's restart delay, so that no foreground change is missed. */
const FG_RESTART_MS = 100;
const MAX_ID = 200;
const MAX_NAME = 80;

export interface FrontApp {
  pid: number;
  /** Its AppUserModelID, else its program's file name. */
  app: string;
  name: string;
  /** Input cannot reach it. */
  elevated: boolean;
}

export function watchForeground(
  helper: InputHelper,
  clock: Pick<PlatformIo["clock"], "after">,
): KeptWatch<FrontApp> {
  return createKeptWatch(helper, clock, {
    verb: "fg.watch",
    event: "fg",
    read: readFront,
    restartMs: FG_RESTART_MS,
  });
}

function readFront(data: unknown): FrontApp | null {
  const { pid, app, name, elevated } = isRecord(data) ? data : {};
  if (typeof pid !== "number" || !Number.isInteger(pid) || pid <= 0) return null;
  const text = (value: unknown, max: number) =>
    typeof value === "string" ? cutText(value, max) : "";
  return { pid, app: text(app, MAX_ID), name: text(name, MAX_NAME), elevated: elevated === true };
}
