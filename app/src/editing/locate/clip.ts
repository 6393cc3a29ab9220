/**
 * NAME     clip: the clip that the user means, from Final Cut's timeline or from the request
 * PURPOSE  Two different clips selected mean none: the wrong recording is never guessed.
 */
import { editorOfBundle } from "#main/jobs/video-options/editors.ts";
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import { said } from "./said.ts";

export interface Clip {
  name: string;
  /** What its file would be called. */
  base: string;
  /** "sync": Final Cut joined it with a separate sound. */
  kind: "sync" | "clip";
  seconds: number | null;
  /** The length counts frames at the project's own rate. */
  exact: boolean;
}

type Length = Pick<Clip, "seconds" | "exact">;
export interface TimelineScene {
  app: string;
  targets: readonly AxTarget[];
}

const MAX_NAME = 200;
const SYNCHRONIZED = / - Synchronized Clip$/i;

const ONLY_TIME = /^[-+]?\d+(?:[:;.,]\d+)*$/;
/** What an item without a recording is called, such as "Gap:Gap". */
const NOT_FILMED = /^\s*(?:gap|title|generator)\s*:/i;
/** Points that a part may stick out of its item. */
const INSIDE_SLOP = 2;

/** Returns null when no clip, or more than one, is meant. */
export function clipFromScene(scene: unknown, frameDuration?: Rational | null): Clip | null {
  if (!isScene(scene) || editorOfBundle(scene.app) !== "finalcut") return null;
  const targets = scene.targets.filter((target) => isRecord(target));
  const clips = targets
    .filter(({ role }) => role === "AXLayoutItem")
    .flatMap((item) => clipItem(item, targets) ?? []);
  const selected = clips.filter((clip) => clip.selected);
  const meant = selected.length > 0 ? selected : clips;
  const [name, ...others] = new Set(meant.map((clip) => clip.name));
  if (!name || others.length > 0) return null;

  const lengths = clips
    .filter((clip) => clip.name === name)
    .flatMap(({ time }) => timecodeSeconds(time, frameDuration) ?? []);
  const longest = lengths.toSorted((a, b) => b.seconds - a.seconds)[0];
  return named(name, longest ?? { seconds: null, exact: false });
}

export function clipOfRequest(given: unknown): Clip | null {
  const { name, seconds, exact } = isRecord(given)
    ? given
    : { name: given, seconds: null, exact: false };
  const plain = typeof name === "string" ? said(name) : "";
  if (!plain || plain.length > MAX_NAME) return null;
  const length = isNumber(seconds) && seconds > 0 ? seconds : null;
  return named(plain, { seconds: length, exact: exact === true && length !== null });
}

function named(name: string, length: Length): Clip {
  const base = name.replace(SYNCHRONIZED, "").trim();
  const isSync = base !== "" && SYNCHRONIZED.test(name);
  return { name, base: isSync ? base : name, kind: isSync ? "sync" : "clip", ...length };
}

function isScene(scene: unknown): scene is TimelineScene {
  return isRecord(scene) && typeof scene["app"] === "string" && Array.isArray(scene["targets"]);
}

interface TimelineClip {
  name: string;
  time: string;
  selected: boolean;
}

function clipItem(item: AxTarget, targets: readonly AxTarget[]): TimelineClip | null {
  const value = (item.value ?? "").trim();
  const label = item.label.trim();
  const parts = label
    ? targets.filter((target) => target !== item && isPartOf(target, item, item.label))
    : [];
  const fields = parts.filter(({ role }) => role === "AXTextField");
  const field = fields.find(({ help }) => help === "item name") ?? fields[0];
  const hasPicture = parts.some(({ role }) => role === "AXImage");
  const isNameless =
    !label || label === value || ONLY_TIME.test(label) || NOT_FILMED.test(item.label);
  if (field ? !hasPicture : isNameless) return null;

  const name = said(field ? field.value || field.label : label);
  if (!name || name.length > MAX_NAME) return null;
  const time = [value, label].find((text) => ONLY_TIME.test(text)) ?? "";
  return { name, time, selected: item.selected === true };
}

/** Clips of one name share their parts' paths. Only the place tells them apart. */
function isPartOf(target: AxTarget, item: AxTarget, label: string): boolean {
  if (target.path !== label && !target.path.endsWith(` > ${label}`)) return false;
  const [inner, outer] = [target.bounds, item.bounds];
  if (!inner || !outer) return true;
  return (
    inner.x >= outer.x - INSIDE_SLOP &&
    inner.y >= outer.y - INSIDE_SLOP &&
    inner.x + inner.w <= outer.x + outer.w + INSIDE_SLOP &&
    inner.y + inner.h <= outer.y + outer.h + INSIDE_SLOP
  );
}

const TIMECODE = /^(\d{1,2}):(\d{2}):(\d{2})([:;])(\d{2,3})$/;

/** Reads "00:08:50:06". Without a frame duration, the frames are left out. */
export function timecodeSeconds(
  label: string,
  frameDuration?: Rational | null,
): { seconds: number; exact: boolean } | null {
  const [, ...parts] = TIMECODE.exec(label.trim()) ?? [];
  const [hours, minutes, seconds, , frames] = parts.map(Number);
  if (hours === undefined || minutes === undefined || seconds === undefined) return null;
  const whole = hours * 3600 + minutes * 60 + seconds;
  if (!frameDuration || !(frameDuration.num > 0)) return { seconds: whole, exact: false };

  const { num, den } = frameDuration;
  const nominal = Math.round(den / num);
  if (!(nominal > 0) || frames === undefined || frames >= nominal) return null;
  // Drop-frame timecode skips labels, not frames: none in every tenth minute.
  const minute = hours * 60 + minutes;
  const isDrop = parts[3] === ";" && nominal % 30 === 0;
  const skipped = isDrop ? (nominal / 15) * (minute - Math.floor(minute / 10)) : 0;
  return { seconds: ((whole * nominal + frames - skipped) * num) / den, exact: true };
}
