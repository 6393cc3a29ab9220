/**
 * NAME     asks-for-video: whether words ask for a video edit, with that app in front
 * PURPOSE  An edit gets a plan and a price. Words that could be about what an app shows never lead there.
 * SCOPE    asksForVideo, for the routing of turns
 */
import { holds } from "../patterns.ts";
import { kindOfApp } from "./apps.ts";
import { type EditAsk, editAsked } from "./edit-asked.ts";
import { ELSEWHERE } from "./movie-parts.ts";

export interface VideoFront {
  app?: string | null | undefined;
  /** The Edit Studio is in front. */
  studioFront?: boolean | undefined;
  /** Nothing in front holds a document. */
  quietFront?: boolean | undefined;
  call?: boolean | undefined;
  /** The words are known to ask for something to be done. */
  isTask?: boolean | undefined;
}

type Place = ReturnType<typeof kindOfApp> | "studio" | "quiet";

const NAMED: readonly EditAsk[] = ["own", "recording"];
/** What may be meant there. */
const MEANT: ReadonlyMap<Place, readonly EditAsk[]> = new Map<Place, readonly EditAsk[]>([
  ["studio", [...NAMED, "movie", "likely", "part", "wish", "remark"]],
  ["editor", [...NAMED, "movie", "likely", "part"]],
  ["quiet", [...NAMED, "movie", "likely"]],
  ["document", NAMED],
  ["call", []],
]);
const MEANT_ELSEWHERE: readonly EditAsk[] = [...NAMED, "movie"];

/** What plays a video has them, too. */
const PLAYED = holds`captions|subtitles|subs|speed|slow|faster|slower|louder|quieter|bigger|larger|smaller`;
const EDITED = holds`edit|cut|trim|shorten|tighten`;

export function asksForVideo(text: string, front: VideoFront): boolean {
  const words = text.toLowerCase();
  const place = placeOf(front);
  const ask = editAsked(text, { isOverEditor: place === "editor" });
  if (!ask) return false;
  // With the Studio in front, every task that names nothing of another app's is the Studio's.
  if (ask === "order") return place === "studio" && front.isTask === true && !ELSEWHERE.test(words);
  const isPlayed =
    (place === "browser" || place === "player") &&
    ask !== "own" &&
    PLAYED.test(words) &&
    !EDITED.test(words);
  return !isPlayed && (MEANT.get(place) ?? MEANT_ELSEWHERE).includes(ask);
}

function placeOf({ app, studioFront, quietFront, call }: VideoFront): Place {
  if (studioFront) return "studio";
  if (call) return "call";
  return quietFront ? "quiet" : kindOfApp(app ?? "");
}
