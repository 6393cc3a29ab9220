/**
 * NAME     edited-timeline: a made edit's tracks, with the items that can be changed by hand
 */
import type { EditLayout } from "../edited/index.ts";
import { percentAt } from "../edited/ruler.ts";
import { cutWords } from "./hand-card.ts";
import { isHot, TRACKS } from "./plan-timeline.ts";
import type { HandInput, HandItem, HandTrack, Timeline, TimelineItem, Track } from "./types.ts";
import { joined, lengthOf, plural } from "./values.ts";

type Items = Partial<Record<HandTrack, Required<Pick<Track, "items">> & Pick<Track, "stop">>>;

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
    playhead: percentAt(at, edit.frames),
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
      ...(own?.items.length && own),
    };
  });
}

/**
 * In a long edit, many items are too narrow to be clicked. So Tab goes to what the picture shows, and the arrow keys go
 * on from there.
 */
export function handTimelineOf(
  { model, select, reached }: Pick<HandInput, "model" | "select" | "reached">,
  frame: number,
): Items {
  const trackOf = (track: HandTrack) => {
    const own = model.items[track];
    const last = reached?.[track];
    const stop =
      own.find(({ id }) => id === last?.id && frame === last.frame) ??
      own.findLast((item) => "start" in item && item.start <= frame) ??
      own[0];
    const items = own.map((item): TimelineItem => ({
      key: `tl.${item.id}`,
      id: item.id,
      kind: item.kind,
      name: itemName(item, model.fps),
      selected: item.id === select,
      ...("from" in item ? { from: item.from, to: item.to } : { at: item.at }),
      // Whole: the page cuts it where its block ends.
      ...(item.kind === "caption" && { label: item.text }),
    }));
    return { items, stop: stop && `tl.${stop.id}` };
  };
  return { video: trackOf("video"), captions: trackOf("captions") };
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
