/**
 * NAME     sections: reads the sections of a render spec that describe its picture, sound and output
 * NOTES    The order in which fields are read decides which fault a spec with several reports.
 */
import { readTitleStyle } from "./looks.ts";
import { MAX_FRAME, type Node } from "./node.ts";
import type {
  Cue,
  Cutaway,
  Layout,
  Logo,
  Media,
  Music,
  Output,
  Place,
  SoundClip,
  Span,
  SpineClip,
  Title,
  Transition,
  Zoom,
  ZoomKey,
} from "./types.ts";

const CONTAINERS = ["mp4", "mov"] as const;
export const CODECS = ["h264", "hevc"] as const;
const CAPTION_MODES = ["burned", "sidecar", "none"] as const;
const FITS = ["fill", "fit"] as const;

const MAX_ID = 64;
const MAX_TEXT = 1000;
const MAX_KEYS = 10_000;
/**
 * Lets fractions rounded by the sender pass: x = 0.3333334 and w = 0.6666667 add up to 1.0000001,
 * which is still inside the frame.
 */
const ROUNDING = 1e-6;

/**
 * Checks the file, the container and the size before the optional fields. The codec is read last,
 * so its fault is reported only when nothing else is wrong.
 */
export function readOutput(node: Node, isBedOnly: boolean): Output {
  const { at, given, maybe } = node.object(
    ["file", "container", "codec", "width", "height"],
    ["bitrate", "colour", "audio", "captions"],
  );
  const file = at("file").filePath();
  const container = at("container").enumeration(CONTAINERS);
  // A bed is written as .m4a, yet `container` must still be given as mp4 or mov.
  const extension = isBedOnly ? "m4a" : container;
  // Capitals don't matter: "Cut.MOV" fits the container mov.
  if (!file.toLowerCase().endsWith(`.${extension}`)) {
    at("file").fail(`the file must end in .${extension}`);
  }
  const width = at("width").int(16, 8192);
  const height = at("height").int(16, 8192);
  // The fault is put on the whole output, since either side may be the odd one.
  if (width % 2 !== 0 || height % 2 !== 0) node.fail("width and height must be even");

  const bitrate = bitrateOf(maybe("bitrate"));
  const colour = given("colour");
  // The value is checked and then dropped, so the result has no colour field.
  if (colour && colour.string(16) !== "rec709") colour.fail("v1 makes Rec. 709 SDR only");
  return {
    file,
    container,
    width,
    height,
    bitrate,
    audio: audioOf(maybe("audio")),
    captions: given("captions")?.enumeration(CAPTION_MODES) ?? "none",
    codec: at("codec").enumeration(CODECS),
  };
}

/**
 * Null stands for an automatic rate, whether the key is absent, null or "auto". Any other text
 * gets its own message, since `int` would just ask for a whole number.
 */
function bitrateOf(node: Node | null): number | null {
  if (!node || node.value === "auto") return null;
  if (typeof node.value === "string") node.fail('bitrate is "auto" or bits a second');
  return node.int(500_000, 400_000_000);
}

/**
 * Rate and channels accept a single value each, so a spec may state them but not change them.
 * Without an audio section the result is 48,000 Hz, two channels and 256 kbps.
 */
function audioOf(node: Node | null): Output["audio"] {
  const fields = node?.object([], ["codec", "rate", "channels", "kbps"]);
  const codec = fields?.given("codec");
  if (codec && codec.string(8) !== "aac") codec.fail("v1 writes AAC");
  return {
    sampleRate: fields?.given("rate")?.int(48_000, 48_000) ?? 48_000,
    channels: fields?.given("channels")?.int(2, 2) ?? 2,
    kbps: fields?.given("kbps")?.int(64, 320) ?? 256,
  };
}

/** The engine asks the host for the file by its id, and never keeps its path. */
export function readMedia(node: Node, version: number): Media {
  const { at } = node.object(["id", "file", "kind"]);
  at("file").filePath();
  // A loop is known from version 2 on. In a version 1 spec it is refused like any unknown kind.
  const kinds = [
    "video",
    "audio",
    "image",
    "lut",
    ...(version >= 2 ? ["loop" as const] : []),
  ] as const;
  return { id: at("id").string(MAX_ID), kind: at("kind").enumeration(kinds) };
}

/** Checks that a section names media of one of these kinds. */
export type MediaNamed = (node: Node, ...kinds: Media["kind"][]) => string;

/**
 * Builds the lookup once, and the readers of clips, music, logo and the rest share the returned
 * check. If two media have the same id, the later one decides the kind.
 */
export function mediaNames(media: readonly Media[]): MediaNamed {
  const kindOf = new Map(media.map(({ id, kind }) => [id, kind]));
  return (node, ...kinds) => {
    const id = node.string(MAX_ID);
    const kind = kindOf.get(id);
    if (!kind) node.fail(`no media has the id ${id}`);
    // `fail` has already thrown for an unknown id, so this tests the kind. An audio id used for a
    // cutaway gives "must name video or image media".
    return kind && kinds.includes(kind) ? id : node.fail(`must name ${kinds.join(" or ")} media`);
  };
}

export function readSpineClip(node: Node, duration: number, named: MediaNamed): SpineClip {
  const { at, maybe } = node.object(["media", "seq", "src"], ["zoom", "layout"]);
  // Read ahead of the rest because the zoom keys are checked against it. No movie length is
  // passed, since the span counts in the source and may lie beyond the movie's end.
  const src = at("src").span();
  const zoom = maybe("zoom");
  const layout = maybe("layout");
  return {
    media: named(at("media"), "video"),
    seq: at("seq").span(duration),
    src,
    zoom: zoom && readZoom(zoom, src),
    layout: layout && readLayout(layout),
  };
}

/**
 * A zoom can have keys, a constant scale or both. An empty list of keys counts as none, so it
 * needs the constant.
 */
export function readZoom(node: Node, src: Span): Zoom {
  const { maybe } = node.object([], ["keys", "anchor", "constant"]);
  const anchor = maybe("anchor")?.frac() ?? null;
  const constant = maybe("constant")?.number(1, 3) ?? null;
  const keys: ZoomKey[] = [];
  for (const item of maybe("keys")?.array(MAX_KEYS) ?? []) {
    // Each key is checked against the one before it. The first is compared with -1, so frame 0 is
    // allowed.
    keys.push(readZoomKey(item, src, keys.at(-1)?.frame ?? -1));
  }
  if (keys.length === 0 && constant === null) node.fail("a zoom needs keys or a constant scale");
  return { keys, anchor, constant };
}

function readZoomKey(node: Node, src: Span, after: number): ZoomKey {
  const { at, maybe } = node.object(["frame", "scale"], ["interp", "anchor"]);
  // The end of a span is exclusive: a source span from 100 to 160 takes keys on frames 100 to 159.
  const frame = at("frame").int(src.start, src.end - 1);
  // Equal frames are refused too, so no frame has two scales.
  if (frame <= after) at("frame").fail("zoom keys must rise, one a frame");
  const interp = maybe("interp");
  const kind = interp?.string(16) ?? "ease";
  // Without `interp` the kind is "ease" and this test passes, so the fault has a node to report
  // whenever it is reached.
  if (kind !== "linear" && kind !== "ease") interp?.fail("interp is linear or ease");
  return {
    frame,
    linear: kind === "linear",
    scale: at("scale").number(1, 3),
    anchor: maybe("anchor")?.frac() ?? null,
  };
}

/**
 * Position and size are first held to the frame one by one, then their sums are checked. The least
 * size of 0.01 rules out an empty crop.
 */
export function readLayout(node: Node): Layout {
  const { at, given } = node.object(["crop"], ["fit"]);
  const crop = at("crop").object(["x", "y", "w", "h"]);
  const x = crop.at("x").number(0, 1);
  const y = crop.at("y").number(0, 1);
  const w = crop.at("w").number(0.01, 1);
  const h = crop.at("h").number(0.01, 1);
  if (x + w > 1 + ROUNDING || y + h > 1 + ROUNDING) {
    at("crop").fail("the crop must lie inside the source frame");
  }
  return { crop: { x, y, w, h }, fit: given("fit")?.enumeration(FITS) ?? "fill" };
}

/**
 * A transition may stand on the very first frame or at the very end, so `at` goes up to the
 * duration itself. It lasts at least one frame.
 */
export function readTransition(node: Node, duration: number): Transition {
  const { at } = node.object(["at", "kind", "frames"]);
  return {
    at: at("at").int(0, duration),
    kind: at("kind").enumeration(["dissolve", "black"]),
    frames: at("frames").int(1, duration),
  };
}

/**
 * Takes stills as well as video. `seq` must lie inside the movie, while `src` has no such limit.
 */
export function readCutaway(node: Node, duration: number, named: MediaNamed): Cutaway {
  const { at } = node.object(["media", "seq", "src", "place"]);
  return {
    media: named(at("media"), "video", "image"),
    seq: at("seq").span(duration),
    src: at("src").span(),
    place: readPlace(at("place")),
  };
}

/**
 * Accepts two forms: the text "full", or an object such as {"pip": {"x": 0.5, "y": 0.5, "scale":
 * 0.3}}. The bare text "pip" is refused, as it lacks a position.
 */
export function readPlace(node: Node): Place {
  if (typeof node.value === "string") {
    return node.value === "full" ? { kind: "full" } : node.fail("a cutaway is full or pip");
  }
  const { at } = node.object(["pip"]).at("pip").object(["x", "y", "scale"]);
  // Read before x and y, so a bad scale is the first fault reported.
  const scale = at("scale").number(0.05, 1);
  return { kind: "pip", x: at("x").number(0, 1), y: at("y").number(0, 1), scale };
}

const GAIN_DB = [-96, 24] as const;

/**
 * Fades count in samples here and may be up to `MAX_FRAME`. In `readMusic` they count in frames
 * and are held to the movie's length.
 */
export function readSoundClip(node: Node, duration: number, named: MediaNamed): SoundClip {
  const { at, given } = node.object(["media", "seq", "src"], ["gain_db", "fade_in", "fade_out"]);
  return {
    media: named(at("media"), "video", "audio"),
    seq: at("seq").span(duration),
    src: at("src").span(),
    gainDB: given("gain_db")?.number(...GAIN_DB) ?? 0,
    fadeInSamples: given("fade_in")?.int(0, MAX_FRAME) ?? 0,
    fadeOutSamples: given("fade_out")?.int(0, MAX_FRAME) ?? 0,
  };
}

export function readMusic(node: Node, duration: number, version: number, named: MediaNamed): Music {
  // Must come before `object`, which would report `pieces` as an unknown field. That is what a
  // version 1 spec gets.
  if (version >= 2 && node.value instanceof Object && "pieces" in node.value) {
    node.fail("a bed of loops can't be exported on this computer");
  }
  const { at, given } = node.object(["seq"], ["media", "gain_db", "fade_in", "fade_out", "duck"]);
  // Unlike a sound clip, music may leave out its media, but a null is refused.
  const media = given("media");
  return {
    media: media ? named(media, "audio", "video") : "",
    seq: at("seq").span(duration),
    gainDB: given("gain_db")?.number(...GAIN_DB) ?? 0,
    fadeInFrames: given("fade_in")?.int(0, duration) ?? 0,
    fadeOutFrames: given("fade_out")?.int(0, duration) ?? 0,
    duck: (given("duck")?.array(MAX_KEYS) ?? []).map((item) => {
      // A dip can lower the music or leave it as it is, since its gain ends at 0 dB. An absent
      // list gives no dips.
      const dip = item.object(["seq", "ramp", "db"]);
      return {
        seq: dip.at("seq").span(duration),
        rampFrames: dip.at("ramp").int(0, duration),
        db: dip.at("db").number(GAIN_DB[0], 0),
      };
    }),
  };
}

/**
 * The words are optional, and a cue without them gets an empty list. Each word has its own span,
 * which must lie inside the movie.
 */
export function readCue(node: Node, duration: number): Cue {
  const { at, given } = node.object(["seq", "text"], ["words"]);
  return {
    seq: at("seq").span(duration),
    text: at("text").string(MAX_TEXT),
    words: (given("words")?.array(MAX_TEXT) ?? []).map((item) => {
      const word = item.object(["seq", "text"]);
      return { seq: word.at("seq").span(duration), text: word.at("text").string(MAX_TEXT) };
    }),
  };
}

export function readTitle(node: Node, duration: number): Title {
  // `sub` may be null or absent, with the same result. `kind` may be absent, but a null is
  // refused.
  const { at, given, maybe } = node.object(["seq", "text", "style"], ["sub", "kind"]);
  given("kind")?.enumeration(["headline", "overlay", "lower-third"]); // the Edit Studio reads it
  return {
    seq: at("seq").span(duration),
    text: at("text").string(MAX_TEXT),
    sub: maybe("sub")?.string(MAX_TEXT) ?? null,
    style: readTitleStyle(at("style")),
  };
}

/**
 * All four fields are required, so there are no defaults here. An opacity under 0.2 is refused,
 * and with it a logo that can't be seen.
 */
export function readLogo(node: Node, named: MediaNamed): Logo {
  const { at } = node.object(["media", "corner", "width_pct", "opacity"]);
  return {
    media: named(at("media"), "image"),
    corner: at("corner").enumeration(["top-left", "top-right", "bottom-left", "bottom-right"]),
    widthPct: at("width_pct").number(0.01, 100),
    opacity: at("opacity").number(0.2, 1),
  };
}
