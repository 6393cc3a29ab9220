/**
 * NAME     plan-timeline: what each part of a plan will add, over the recording's length
 * NOTES    Moxel decides most of the exact moments while it edits.
 */
import { isRecord, valueAt } from "#page/lib/common/records.ts";
import type { Section, SectionId, Spec, StudioContext } from "../sections/contract.ts";
import { isCaptionsOnly, isOn, listAt, textAt } from "../sections/helpers.ts";
import { titles } from "../sections/titles.ts";
import { shorten } from "../text.ts";
import type { Lane, Span, Timeline, Track } from "./types.ts";
import { durationOf, hundredths, isText, joined, lengthOf } from "./values.ts";

type LaneId = "cuts" | "captions" | "titles" | "zoom" | "music" | "broll";

const LATER = "placed when Moxel edits";
const LABEL_MAX = 40;
const STEPS_S = [5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600];
const MAX_STEPS = 8;

const LANES: readonly { id: LaneId; label: string; marks: Lane["marks"] }[] = [
  { id: "cuts", label: "Cuts", marks: "later" },
  { id: "captions", label: "Captions", marks: "whole" },
  { id: "titles", label: "Titles", marks: "texts" },
  { id: "zoom", label: "Zoom", marks: "later" },
  { id: "music", label: "Music", marks: "whole" },
  { id: "broll", label: "B-roll", marks: "later" },
];

/** Top to bottom. `parts` change what the track shows. */
export const TRACKS: readonly {
  id: "titles" | "captions" | "broll" | "video" | "voice" | "music";
  label: string;
  lane: LaneId | null;
  always: boolean;
  parts: readonly SectionId[];
}[] = [
  { id: "titles", label: "Titles", lane: "titles", always: false, parts: ["titles"] },
  { id: "captions", label: "Captions", lane: "captions", always: false, parts: ["captions"] },
  { id: "broll", label: "B-roll", lane: "broll", always: false, parts: ["broll"] },
  {
    id: "video",
    label: "Video",
    lane: "cuts",
    always: true,
    parts: ["cuts", "zoom", "colour", "skin", "clips"],
  },
  { id: "voice", label: "Voice", lane: null, always: true, parts: ["sound"] },
  { id: "music", label: "Music", lane: "music", always: false, parts: ["music"] },
];

export const isHot = (track: (typeof TRACKS)[number], part: string): boolean =>
  track.parts.some((id) => id === part);

export function ticksOf(duration: number | null): Timeline["ticks"] {
  if (!duration) return [];
  const step =
    STEPS_S.find((seconds) => duration / seconds <= MAX_STEPS) ??
    Math.ceil(duration / MAX_STEPS / 3600) * 3600;
  return Array.from({ length: Math.floor(duration / step + 1e-9) + 1 }, (_, at) => ({
    s: at * step,
    label: lengthOf(at * step),
    pct: hundredths(((at * step) / duration) * 100),
  }));
}

function laneOn(id: LaneId, spec: Spec): boolean {
  const whole = !isCaptionsOnly(spec);
  const isSet = (path: string, off: string) => {
    const value = textAt(spec, path);
    return isText(value) && value !== off;
  };
  switch (id) {
    case "cuts":
      return (
        whole &&
        (["cut.pauses", "cut.fillers", "cut.retakes"].some((path) => isOn(spec, path)) ||
          isSet("cut.clarity", "off"))
      );
    case "captions":
      return isSet("captions.look", "none");
    case "titles":
      return listAt(spec, "texts").length > 0 || isOn(spec, "outputs.chapters");
    case "zoom":
      return whole && isSet("motion.zooms", "off");
    case "music":
      return whole && isOn(spec, "sound.music.on");
    case "broll":
      return whole && Boolean(valueAt(spec, "broll.from"));
  }
}

/** `atS` is the second of the recording that the preview shows. */
export function timelineOf(
  byId: ReadonlyMap<string, Section>,
  spec: Spec,
  ctx: StudioContext,
  atS: number | null,
): Timeline {
  const duration = durationOf(ctx.source);
  const lanes = LANES.flatMap(({ id, label, marks }): Lane[] => {
    const page = byId.get(id);
    if (!page || !laneOn(id, spec)) return [];
    const summary = page.summary(spec, ctx);
    const spans = marks === "texts" ? textSpans(spec, duration) : [];
    const note =
      marks === "texts"
        ? textsNote(spec, summary, spans, duration)
        : marks === "later"
          ? joined([summary, LATER])
          : null;
    return [{ key: `lane.${id}`, id, label, summary, marks, spans, note }];
  });
  return {
    title: "Your edit",
    length: duration ? `${lengthOf(duration)} recorded` : "Length not read yet",
    note: "The exact marks are placed when Moxel edits",
    ticks: ticksOf(duration),
    lanes,
    empty: lanes.length === 0 ? "Nothing is added yet" : null,
    playhead:
      duration && atS !== null
        ? hundredths((Math.min(Math.max(0, atS), duration) / duration) * 100)
        : null,
  };
}

function textSpans(spec: Spec, duration: number | null): Span[] {
  if (!duration) return [];
  return listAt(spec, "texts").flatMap((item): Span[] => {
    const { kind, text: words, fromS, toS } = isRecord(item) ? item : {};
    if (typeof fromS !== "number" || typeof toS !== "number" || fromS >= duration) return [];
    const label = titles.TEXTS.find((it) => it.kind === kind)?.label ?? "Text";
    const end = Math.min(toS, duration);
    return [
      {
        label: isText(words) ? `${label}: ${shorten(words.trim(), LABEL_MAX)}` : label,
        from: hundredths((fromS / duration) * 100),
        to: hundredths((end / duration) * 100),
        at: `${lengthOf(fromS)} to ${lengthOf(end)}`,
      },
    ];
  });
}

function textsNote(
  spec: Spec,
  summary: string,
  spans: readonly Span[],
  duration: number | null,
): string | null {
  if (isOn(spec, "outputs.chapters")) return joined(["Chapter markers", LATER]);
  if (spans.length > 0) return null;
  return joined([summary, duration ? LATER : "shown once the recording’s length is read"]);
}

export function tracksOf(
  timeline: Timeline,
  current: string,
  byId: ReadonlyMap<string, Section>,
  spec: Spec,
  ctx: StudioContext,
): Track[] {
  const laneOf = (id: string | null) => timeline.lanes.find((lane) => lane.id === id);
  return TRACKS.map((track) => {
    const { id, label, always } = track;
    const lane = laneOf(track.lane);
    const on = always || lane !== undefined;
    const voice = id === "voice" ? byId.get("sound")?.summary(spec, ctx) : null;
    const summary = lane && lane.spans.length === 0 ? lane.summary : null;
    const said = on ? lane?.note || summary || voice || null : "Off";
    const zoom = id === "video" ? laneOf("zoom")?.summary : null;
    return {
      key: `track.${id}`,
      id,
      label,
      on,
      hot: isHot(track, current),
      note: joined([said, zoom]) || null,
      spans: lane?.spans ?? [],
      whole: always || lane?.marks === "whole",
    };
  });
}
