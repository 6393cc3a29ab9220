/**
 * NAME     fonts: the app's own fonts in the export page
 * SCOPE    bundledFonts loads them, fontTester tells whether the page can draw a font
 */
import type { StandIns } from "../graphics/fonts.ts";

interface FontFile {
  file: string;
  style: "normal" | "italic";
  unicodeRange: string;
}

const LATIN = "U+0000-00FF, U+2000-206F, U+20AC, U+2122";
const LATIN_EXTENDED = "U+0100-02BA, U+1E00-1E9F";

/** In the page's own folder. */
const BUNDLED: ReadonlyMap<string, readonly FontFile[]> = new Map([
  [
    "Urbanist",
    (["normal", "italic"] as const).flatMap((style) => [
      { style, file: `fonts/urbanist-latin-wght-${style}.woff2`, unicodeRange: LATIN },
      { style, file: `fonts/urbanist-latin-ext-wght-${style}.woff2`, unicodeRange: LATIN_EXTENDED },
    ]),
  ],
]);

/** Loads the fonts of ours that stand in for others. One that fails is drawn in another font. */
export async function bundledFonts(standIns: StandIns): Promise<void> {
  const families = new Set(Object.values(standIns));
  const files = [...BUNDLED].filter(([family]) => families.has(family));
  const loads = files.flatMap(([family, fonts]) =>
    fonts.map(async ({ file, style, unicodeRange }) => {
      const look = { style, unicodeRange, weight: "100 900" };
      document.fonts.add(await new FontFace(family, `url(${file})`, look).load());
    }),
  );
  await Promise.allSettled(loads);
}

const SAMPLE = "mmmiiiWWW 0123";

/**
 * Returns a function that takes a canvas context's `font`. A text in a missing font has the width of
 * the next font in the list; `document.fonts.check` finds every font of the system present.
 */
export function fontTester(
  context: Pick<OffscreenCanvasRenderingContext2D, "font" | "measureText">,
): (description: string) => boolean {
  const widthIn = (font: string) => {
    context.font = font;
    return context.measureText(SAMPLE).width;
  };
  return (description) => {
    const [, look = "", family = ""] = /^([^"]*)("[^"]*")/.exec(description) ?? [];
    return ["monospace", "serif"].some(
      (other) => widthIn(`${look}${family}, ${other}`) !== widthIn(`${look}${other}`),
    );
  };
}
