/**
 * NAME     edited-timeline: a made edit's tracks, with the items that can be changed by hand
 */
import type { EditLayout } from "../edited/index.ts";
import { cutWords } from "./hand-card.ts";
import { isHot, TRACKS } from "./plan-timeline.ts";
import type { HandInput, HandItem, HandTrack, Timeline, TimelineItem, Track } from "./types.ts";
import { hundredths, joined, lengthOf, plural } from "./values.ts";

type Items = Partial<Record<HandTrack, TimelineItem[]>>;

export function editedTimelineOf(
  edit: EditLayout,
  frame: number | undefined,
  version: number | null,
): Timeline {
  const at = Math.min(Math.max(0, Math.floor(frame || 0)), edit.frames);
  return {
    title: "Your edit",
    length: `${lengthOf(edit.seconds)} edited`,
    note: joined([
      version && `Version ${version}`,
      edit.cuts > 0 && plural(edit.cuts, "cut", "cuts"),
      edit.punches > 0 && plural(edit.punches, "punch-in", "punch-ins"),
    ]),
    ticks: edit.ticks,
    lanes: [],
    empty: null,
    playhead: hundredths((at / edit.frames) * 100),
    frame: at,
  };
}

export function editedTracksOf(edit: EditLayout, current: string, items: Items): Track[] {
  return TRACKS.map((track) => {
    const { id, label } = track;
    const spans = edit.tracks[id].map((span) => ({
      label: span.label,
      from: span.from,
      to: span.to,
      at: span.at,
      punch: "punch" in span && span.punch,
      ...("dips" in span && span.dips && { dips: span.dips }),
    }));
    const own = id === "video" || id === "captions" ? items[id] : undefined;
    return {
      key: `track.${id}`,
      id,
      label,
      on: spans.length > 0,
      hot: isHot(track, current),
      note: null,
      spans,
      whole: false,
      ...(id === "video" && { clips: true as const }),
      ...(own?.length && { items: own }),
    };
  });
}

export function handTimelineOf({
  model,
  select,
  roving,
}: Pick<HandInput, "model" | "select" | "roving">): Items {
  const itemsOf = (track: HandTrack): TimelineItem[] => {
    const items = model.items[track];
    const stop =
      [roving?.[track], select].find((id) => items.some((item) => item.id === id)) ?? items[0]?.id;
    return items.map((item) => ({
      key: `tl.${item.id}`,
      id: item.id,
      kind: item.kind,
      name: itemName(item, model.fps),
      selected: item.id === select,
      stop: item.id === stop,
      ...("from" in item ? { from: item.from, to: item.to } : { at: item.at }),
      // Whole: the page cuts it where its block ends.
      ...(item.kind === "caption" && { label: item.text }),
    }));
  };
  return { video: itemsOf("video"), captions: itemsOf("captions") };
}

/** What a screen reader says. */
export function itemName(item: HandItem, fps: number): string {
  const time = (frame: number) => lengthOf(frame / fps);
  switch (item.kind) {
    case "clip":
      return `Clip ${item.n}, ${item.at || `${time(item.start)} to ${time(item.end)}`}`;
    case "cut": {
      const words = cutWords(item.kinds);
      return words ? `Cut, ${words} at ${time(item.frame)}` : `Cut at ${time(item.frame)}`;
    }
    case "punch":
      return `Punch-in at ${time(item.frame)}`;
    case "caption":
      return `Caption: ${item.text}`;
  }
}
