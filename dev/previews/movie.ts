/**
 * NAME     movie: exports sample movies, and saves frames of them
 * PURPOSE  Shows each caption look, titles, the logo, cutaways and transitions as an export draws them.
 * SCOPE    node dist/dev/previews/movie.js FOLDER [LOOK …]
 */
import { mkdirSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import type { RenderSpecWire, TitleStyleWire } from "#main/shared/render-spec-wire.ts";
import { CAPTION_STYLES } from "#page/lib/edit-studio/looks/caption-styles.ts";
import { captionLookOf } from "#dev/gateway/video/caption-look.ts";
import { startExporter } from "#dev/test-kit/exporter.ts";
import { ffmpeg } from "#dev/test-kit/ffmpeg.ts";

/**
 * The first argument is the folder, and the rest name caption looks. Without looks, all of them
 * are exported.
 */
const [given = "movie-preview", ...looks] = process.argv.slice(2);
const folder = resolve(given);
const inFolder = (name: string) => join(folder, name);
/**
 * In frames. Neighbouring spans share a number: one ends at 48 and the next starts at 48.
 */
const span = (start: number, end: number) => ({ start, end });
const FPS = 24;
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
/**
 * Font, face, colour, shadow and motion come from TITLE, so a change there shows in both.
 */
const LOWER_THIRD: TitleStyleWire = {
  ...TITLE,
  size_pct: 5,
  place: { x: 0.05, y: 0.6 },
  align: "left",
  plate: "#1c1c1ad0",
};
const SAID = ["Here", "is", "how", "your", "words", "look"];
/**
 * Six frames a word, so "how" runs from 12 to 18 and the whole line lasts 36 frames, or 1.5 s.
 */
const words = SAID.map((text, at) => ({ text, seq: span(at * 6, at * 6 + 6) }));
const SAID_LENGTH = SAID.length * 6;

mkdirSync(folder, { recursive: true });
const picture = "-pix_fmt yuv420p -c:v libx264 -crf 16 -f mov";
// Eight seconds are 192 frames, twice the longest movie here, so no span runs past the end of its
// source.
ffmpeg(`-f lavfi -i mandelbrot=s=1280x720:r=${FPS} -t 8 ${picture}`, inFolder("talk.mov"));
ffmpeg(`-f lavfi -i testsrc2=s=1280x720:r=${FPS} -t 8 ${picture}`, inFolder("other.mov"));
// The alpha formula cuts an ellipse out of the rectangle, 98 pixels to each side of the centre and
// about 39 up and down. The commas inside it are escaped because a bare comma would start a new
// filter.
ffmpeg(
  "-f lavfi -i color=0x17b5a6:s=200x80,format=rgba,geq=r=23:g=181:b=166:a=255*lt(hypot(X-100\\,(Y-40)*2.5)\\,98) -frames:v 1 -c:v png -f image2",
  inFolder("logo.png"),
);

const exporter = await startExporter();
for (const name of looks.length > 0 ? looks : CAPTION_STYLES.keys()) {
  for (const [width, height] of [
    [1280, 720],
    [608, 1080],
  ] as const) {
    // Frame 20 falls in the fourth word, "your", which runs from 18 to 24, so the still catches
    // the line partly spoken.
    await save(`${name} ${height > width ? "tall" : "wide"}`, [20], {
      width,
      height,
      length: SAID_LENGTH,
      more: {
        captions: {
          cues: [{ seq: span(0, SAID_LENGTH), text: "Here is how\nyour words look", words }],
          look: captionLookOf({ style: name }, { width, height }),
        },
        logo: { media: "logo", corner: "top-right", width_pct: 14, opacity: 0.9 },
      },
    });
  }
}
// The early still is an eighth of a second in, while the later one is at 1.25 s, so the two can
// show the motion and the resting place.
await save("titles", [3, 30], {
  more: {
    titles: [
      { seq: span(0, LENGTH), text: "A day in the hills", sub: "Spring 2026", style: TITLE },
      { seq: span(0, LENGTH), text: "Ann Carver", sub: "Shepherd", style: LOWER_THIRD },
    ],
  },
});
// Frame 10 lies inside the overlay's span of 0 to 20, and frame 48 is where the two clips meet.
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
await exporter.stop();

interface Shown {
  width?: number;
  height?: number;
  /** In frames. */
  length?: number;
  /**
   * Spread over the default spec, so a field given here replaces the default whole and is not
   * merged with it.
   */
  more: Partial<RenderSpecWire>;
}

async function save(
  name: string,
  frames: readonly number[],
  { width = 1280, height = 720, length = LENGTH, more }: Shown,
): Promise<void> {
  const file = inFolder(`${name}.mp4`);
  // Without this, an export that fails would leave the last run's movie in place, and the stills
  // would be taken from it.
  rmSync(file, { force: true });
  const { code, lines } = await exporter.render({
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
  });
  // The exit code and the exporter's messages are printed but not acted on. Progress lines are
  // left out to keep the output short.
  console.log(name, code, JSON.stringify(lines.filter(({ type }) => type !== "progress")));
  for (const frame of frames) {
    const still = inFolder(`${name} ${frame}.png`);
    // Frames count from 0, so 48 is the first frame of the second clip's span.
    ffmpeg(`-i FILE -vf select=eq(n\\,${frame}) -frames:v 1`, file, still);
  }
}
