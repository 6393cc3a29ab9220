/**
 * NAME     movie: exports sample movies, and saves frames of them beside the Edit Studio's player
 * PURPOSE  Shows each caption look, titles, the logo, cutaways and transitions as an export draws them,
 *          at the left, and what the user sees of them before, at the right.
 * SCOPE    node dist/dev/previews/video/movie.js FOLDER [LOOK …], after a build
 */
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import sharp from "sharp";
import type { RenderSpecWire, TitleStyleWire } from "#main/shared/render-spec-wire.ts";
import { CAPTION_STYLES } from "#page/lib/edit-studio/looks/caption-styles.ts";
import { captionLookOf } from "#dev/gateway/video/edit/caption-look.ts";
import { startExporter } from "#dev/test-kit/video/exporter.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { openStudioPlayer } from "./studio-player.ts";

/**
 * Looks named after the folder narrow the first caption loop alone; the Hindi, title, crop and
 * transition movies are made on each run.
 */
const [given = "movie-preview", ...looks] = process.argv.slice(2);
const folder = resolve(given);
const inFolder = (name: string) => join(folder, name);
const span = (start: number, end: number) => ({ start, end });
const FPS = 24;
/** Between the two pictures. */
const GAP = 16;
/**
 * 96 frames. The sample videos run 5 seconds, 120 frames at this rate, so a clip of this length
 * stays inside its source.
 */
const LENGTH = 4 * FPS;

const TITLE: TitleStyleWire = {
  font: "Futura",
  face: "Bold",
  size_pct: 9,
  color: "#ffffff",
  place: { x: 0.5, y: 0.12 },
  shadow: "#00000090",
  motion: "rise",
};
const LOWER_THIRD: TitleStyleWire = {
  ...TITLE,
  size_pct: 5,
  place: { x: 0.05, y: 0.6 },
  align: "left",
  plate: "#1c1c1ad0",
};
const SIZES = [
  [1280, 720],
  [608, 1080],
] as const;
const ENGLISH = "Here is how\nyour words look";
const HINDI = "आपके शब्द वीडियो\nमें ऐसे दिखते हैं";
const WORD_FRAMES = 6;
/**
 * Gives each word six frames, back to back from frame 0. ENGLISH has six words and so ends at
 * frame 36, HINDI has seven and ends at 42. A line break parts words just as a space does, but
 * stays in `text`.
 */
const cueOf = (text: string) => {
  const words = text.split(/\s/);
  const at = (word: number) => word * WORD_FRAMES;
  return {
    seq: span(0, at(words.length)),
    text,
    words: words.map((word, index) => ({ text: word, seq: span(at(index), at(index + 1)) })),
  };
};

mkdirSync(folder, { recursive: true });
const picture = "-pix_fmt yuv420p -c:v libx264 -crf 26 -f mov";
// One still, half of it bright: words must be readable on both halves.
const halfBright = "drawbox=x=iw/2:w=iw/2:h=ih:color=white@0.85:t=fill,loop=-1:1";
ffmpeg(
  `-f lavfi -i mandelbrot=s=1280x720:r=${FPS},${halfBright} -t 5 ${picture}`,
  inFolder("talk.mov"),
);
ffmpeg(`-f lavfi -i testsrc2=s=1280x720:r=${FPS} -t 5 ${picture}`, inFolder("other.mov"));
// The alpha term cuts an ellipse out of the rectangle: the centre has distance 0 and is opaque,
// while the corner at 0, 0 has about 141, over 98, and is transparent.
ffmpeg(
  "-f lavfi -i color=0x17b5a6:s=200x80,format=rgba,geq=r=23:g=181:b=166:a=255*lt(hypot(X-100\\,(Y-40)*2.5)\\,98) -frames:v 1 -c:v png -f image2",
  inFolder("logo.png"),
);

const exporter = await startExporter();
const player = await openStudioPlayer(
  Object.fromEntries(exporter.platform.video.fontStandIns() ?? []),
);
for (const name of looks.length > 0 ? looks : CAPTION_STYLES.keys()) {
  await saveCaption(name, name, ENGLISH);
}
// Has a name of its own, so that its files do not replace those of the karaoke look in English.
await saveCaption("Hindi", "karaoke", HINDI);
for (const [width, height] of SIZES) {
  await save(`titles ${height > width ? "tall" : "wide"}`, [3, 30], {
    width,
    height,
    more: {
      titles: [
        { seq: span(0, LENGTH), text: "A day in\nthe hills", sub: "Spring 2026", style: TITLE },
        { seq: span(0, LENGTH), text: "Ann Carver", sub: "Shepherd", style: LOWER_THIRD },
      ],
    },
  });
}
const clip = { media: "talk", seq: span(0, LENGTH), src: span(0, LENGTH) };
const anchor = { x: 0.3, y: 0.55 };
await save("punch-in", [30], { more: { video: [{ ...clip, zoom: { constant: 1.6, anchor } }] } });
/**
 * As shares of a 1280 by 720 source this is 384 by 576, a ratio of 0.67, while the output's is
 * 0.56: the crop and the frame differ in shape.
 */
const crop = { x: 0.1, y: 0.2, w: 0.3, h: 0.8 };
await save("crop", [30], {
  width: 608,
  height: 1080,
  more: { video: [{ ...clip, layout: { crop } }] },
});
/**
 * 384 by 720 of the source in a 1280 by 720 frame: far narrower than the output, which is what
 * leaves room for bars.
 */
const layout = { crop: { x: 0.2, y: 0, w: 0.3, h: 1 }, fit: "fit" } as const;
await save("crop with bars", [30], { more: { video: [{ ...clip, media: "other", layout }] } });
// Frame 10 lies within the overlay's 0 to 20, and frame 48 is the cut that the dissolve is set at.
await save("cutaway and dissolve", [10, 48], {
  more: {
    video: [
      { media: "talk", seq: span(0, 48), src: span(0, 48) },
      { media: "other", seq: span(48, LENGTH), src: span(48, LENGTH) },
    ],
    transitions: [{ at: 48, kind: "dissolve", frames: 24 }],
    overlays: [
      {
        media: "other",
        seq: span(0, 20),
        src: span(0, 20),
        place: { pip: { x: 0.68, y: 0.66, scale: 0.28 } },
      },
    ],
  },
});
// Every save above shares these two, so they end after the last one.
await exporter.stop();
await player.close();

async function saveCaption(name: string, style: string, text: string): Promise<void> {
  const cue = cueOf(text);
  for (const [width, height] of SIZES) {
    // The movie is as long as its cue. Frame 20 falls to the fourth word, frames 18 to 24, so the
    // still has words before and after the spoken one. The look is worked out anew for each size.
    await save(`${name} ${height > width ? "tall" : "wide"}`, [20], {
      width,
      height,
      length: cue.seq.end,
      more: {
        captions: { cues: [cue], look: captionLookOf({ style }, { width, height }) },
        logo: { media: "logo", corner: "top-right", width_pct: 14, opacity: 0.9 },
      },
    });
  }
}

interface Shown {
  width?: number;
  height?: number;
  /** In frames. */
  length?: number;
  /**
   * Spread last over the spec, so a field given here replaces the default whole: a `video` list
   * takes the place of the single talk clip and is not joined to it.
   */
  more: Partial<RenderSpecWire>;
}

/**
 * Exports one movie, then for each frame puts the exported picture and the player's side by side.
 * Both come from the same spec, so a difference lies in the drawing and not in the edit.
 */
async function save(
  name: string,
  frames: readonly number[],
  { width = 1280, height = 720, length = LENGTH, more }: Shown,
): Promise<void> {
  const file = inFolder(`${name}.mp4`);
  // Otherwise a movie from an earlier run could be taken for this one's result.
  rmSync(file, { force: true });
  const spec: RenderSpecWire = {
    v: 1,
    output: { file, container: "mp4", codec: "h264", width, height, captions: "burned" },
    rate: { num: FPS, den: 1 },
    duration: length,
    media: [
      { id: "talk", file: inFolder("talk.mov"), kind: "video" },
      { id: "other", file: inFolder("other.mov"), kind: "video" },
      { id: "logo", file: inFolder("logo.png"), kind: "image" },
    ],
    video: [{ media: "talk", seq: span(0, length), src: span(0, length) }],
    ...more,
  };
  const { code, lines } = await exporter.render(spec);
  console.log(name, code, JSON.stringify(lines.filter(({ type }) => type !== "progress")));
  for (const frame of frames) {
    const still = inFolder(`${name} ${frame}.png`);
    // Frames are counted from 0, as in the spec. The comma is escaped because a bare one would end
    // the filter.
    ffmpeg(`-i FILE -vf select=eq(n\\,${frame}) -frames:v 1`, file, still);
    // Read into memory first, since the finished sheet is written to this same path.
    const exported = readFileSync(still);
    const played = sharp(await player.picture(spec, frame));
    // At 1280 wide the sheet is 2576 across and the player's picture starts at 1296. That picture
    // comes in screen size and is brought to the output's.
    await sharp({
      create: { width: 2 * width + GAP, height, channels: 3, background: "white" },
    })
      .composite([
        { input: exported, left: 0, top: 0 },
        { input: await played.resize(width, height).toBuffer(), left: width + GAP, top: 0 },
      ])
      .toFile(still);
  }
}
