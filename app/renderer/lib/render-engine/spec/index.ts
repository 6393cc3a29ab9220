/**
 * NAME     spec: reads a render spec from its line of JSON
 * PURPOSE  Every rule is checked before any file is opened. The first fault ends the export.
 * SCOPE    readSpec. The wire form is `render-spec-wire.ts`, the result `types.ts`.
 */
import { isRecord } from "#page/lib/common/records.ts";
import { readLook } from "./looks.ts";
import { MAX_FRAME, Node, RenderError } from "./node.ts";
import {
  mediaNames,
  readCue,
  readCutaway,
  readLogo,
  readMedia,
  readMusic,
  readOutput,
  readSoundClip,
  readSpineClip,
  readTitle,
  readTransition,
} from "./sections.ts";
import type { RenderSpec, SpineClip } from "./types.ts";

export { MAX_FRAME, Node, pathParts, RenderError } from "./node.ts";
export type * from "./types.ts";

const VERSIONS = 3;
const MAX_ITEMS = 100_000;

const OPTIONAL = [
  "transitions",
  "overlays",
  "audio",
  "music",
  "fades",
  "captions",
  "titles",
  "logo",
  "lut",
  "chapters",
] as const;

/** Throws a RenderError that names the first value at fault. */
export function readSpec(line: string, isBedOnly = false): RenderSpec {
  const root = new Node(parse(line));
  const version = versionOf(root);
  const { at, given, maybe } = root.object(
    ["v", "output", "rate", "duration", "media", "video"],
    [...OPTIONAL, ...(version >= 3 ? ["loudness" as const] : [])],
  );
  const output = readOutput(at("output"), isBedOnly);
  const rate = at("rate").object(["num", "den"]);
  const duration = at("duration").int(1, MAX_FRAME);
  const media = at("media")
    .array(MAX_ITEMS)
    .map((item) => readMedia(item, version));
  const named = mediaNames(media);
  const list = (key: (typeof OPTIONAL)[number]) => given(key)?.array(MAX_ITEMS) ?? [];

  const music = maybe("music");
  const fades = maybe("fades")?.object(["in", "out"]);
  const captions = maybe("captions")?.object(["cues", "look"]);
  const logo = maybe("logo");
  const lut = maybe("lut")?.object(["media"], ["strength"]);
  const loudness = version >= 3 ? maybe("loudness")?.object(["lufs", "true_peak_db"]) : null;
  return {
    version,
    output,
    rate: { num: rate.at("num").int(1, 1_000_000), den: rate.at("den").int(1, 1_000_000) },
    duration,
    media,
    video: readSpine(at("video"), duration, (item) => readSpineClip(item, duration, named)),
    transitions: list("transitions").map((item) => readTransition(item, duration)),
    overlays: list("overlays").map((item) => readCutaway(item, duration, named)),
    audio: list("audio").map((item) => readSoundClip(item, duration, named)),
    music: music && readMusic(music, duration, version, named),
    fades: fades
      ? { inFrames: fades.at("in").int(0, duration), outFrames: fades.at("out").int(0, duration) }
      : null,
    captions: captions
      ? {
          cues: captions
            .at("cues")
            .array(MAX_ITEMS)
            .map((item) => readCue(item, duration)),
          look: readLook(captions.at("look")),
        }
      : null,
    titles: list("titles").map((item) => readTitle(item, duration)),
    logo: logo && readLogo(logo, named),
    lut: lut
      ? { media: named(lut.at("media"), "lut"), strength: lut.given("strength")?.number(0, 1) ?? 1 }
      : null,
    chapters: list("chapters").map((item) => {
      const chapter = item.object(["start", "name"]);
      return {
        start: chapter.at("start").int(0, duration - 1),
        name: chapter.at("name").string(200),
      };
    }),
    loudness: loudness
      ? {
          lufs: loudness.at("lufs").number(-70, 0),
          truePeakDB: loudness.at("true_peak_db").number(-20, 0),
        }
      : null,
  };
}

function parse(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    throw new RenderError("spec_invalid", "$: must be an object");
  }
}

/** Read before the other keys, since the version decides which of them exist. */
function versionOf({ value, path }: Node): number {
  if (!isRecord(value) || !("v" in value)) return 1;
  return new Node(value["v"], `${path}.v`).int(1, VERSIONS);
}

/** The frame plan counts on a spine without gaps. */
function readSpine(node: Node, duration: number, read: (item: Node) => SpineClip): SpineClip[] {
  const items = node.array(MAX_ITEMS);
  let at = 0;
  const clips = items.map((item) => {
    const clip = read(item);
    if (clip.seq.start !== at) item.fail(`must start at frame ${at}`);
    at = clip.seq.end;
    return clip;
  });
  if (at !== duration) node.fail(`must end with the movie (${duration})`);
  return clips;
}
