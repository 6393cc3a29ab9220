/**
 * NAME     marker: remembers the page's discussion across a relaunch
 * PURPOSE  Page storage is not sealed, so the marker holds an id, a time and flags, never a word or a name.
 * SCOPE    readMark and writeMark. A storage that fails costs only the marker.
 */
import { attempt } from "../../common/attempt.ts";
import type { PageDiscussion } from "./rules.ts";

export const MARK_KEY = "ottervale.notes.discussion";

export function readMark(storage: Pick<Storage, "getItem"> | null): PageDiscussion | null {
  const stored = attempt((): unknown => JSON.parse(storage?.getItem(MARK_KEY) ?? "null"));
  if (typeof stored !== "object" || stored === null) return null;
  const {
    id,
    startedAt,
    captured,
    stopped,
    restored,
  }: { [Field in keyof PageDiscussion]?: unknown } = stored;
  if (typeof startedAt !== "number" || !Number.isFinite(startedAt)) return null;
  return {
    id: typeof id === "string" && id !== "" ? id : null,
    startedAt,
    captured: captured === true,
    stopped: stopped === true,
    ...(restored === true && { restored }),
  };
}

export function writeMark(
  storage: Pick<Storage, "setItem" | "removeItem"> | null,
  discussion: PageDiscussion | null,
): void {
  attempt(() => {
    if (!discussion) return storage?.removeItem(MARK_KEY);
    const { id, startedAt, captured, stopped, restored } = discussion;
    storage?.setItem(MARK_KEY, JSON.stringify({ id, startedAt, captured, stopped, restored }));
  });
}
