/**
 * NAME     shapes: screenshots of the overlay's marks, free shapes and labels in the running app
 * PURPOSE  Whether a ring hugs its words and a label stands well can only be judged by eye.
 * SCOPE    node dist/dev/previews/drawing/shapes.js FOLDER PAGE [asks | clean | hand | lesson | boxes …]
 * NOTES    PAGE is one of the marked pages. "boxes" is "asks" with the page's words and edges outlined.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { PageMap, SceneBeat } from "#bridge/types/overlay.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { createDesktopPort } from "#dev/desktop/port.ts";
import { finishSetup } from "#dev/driver/launch.ts";
import { createPerson } from "#dev/driver/person.ts";
import { type Marked, markedPages, markPage } from "#dev/fixtures/marked-pages.ts";
import { createShell } from "#dev/shell/index.ts";
import { boot } from "#main/main-impl/index.ts";
import { growBox } from "#page/lib/common/geometry.ts";
import { KINDS, markFor } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { readPage } from "../read-page.ts";

/**
 * Given out by position to the beats a page asks for. A fifth beat and those after it get an empty
 * label.
 */
const LABELS = ["Start here", "The key point", "Check this", "Then this"];
/**
 * Points here are unscaled; lessonBeats multiplies those of shapes and texts by the page's scale.
 */
const LESSON = [
  "[SHAPE:polygon:200,240;200,350;300,350:c:turquoise]",
  "[SHAPE:square:200,240;200,350;100,280:a²:orange]",
  "[SHAPE:square:200,350;300,350;250,400:b²:yellow]",
  "[SHAPE:circle:420,250;428,250:centre:purple]",
  "[SHAPE:rect:360,350;480,420:mass]",
  "[SHAPE:arrow:500,400;620,340:force:turquoise]",
  "[SHAPE:line:540,200;700,270:slope:yellow]",
  "[SHAPE:curve:120,560;200,460;260,660;340,540:wave:purple]",
  "[SHAPE:path:400,560;430,520;470,500;510,520;540,560;580,500:bounce]",
  "[TEXT:620,470:a² + b² = c²:orange]",
  "[SHAPE:ellipse:690,463;82,22::turquoise]",
  "[SKETCH:640,530;740,610:M 5 90 C 20 20 40 20 55 60 C 65 30 85 30 95 90 m -20 -75 a 8 8 0 1 0 0.1 0:a hill:yellow]",
];

const [folder = "previews", name, ...views] = process.argv.slice(2);
const page = markedPages.find((candidate) => candidate.name === name);
// A missing name and an unknown one both end here, before any folder is made or app started, and
// the message lists the names to choose from.
if (!page) throw new Error(`Name a page: ${markedPages.map((each) => each.name).join(", ")}`);
const marked = markPage(page);
/**
 * The functions at the end of the file read k and size from here, so this must run before the loop
 * calls them.
 */
const { desktop, k, size, controls } = marked;
mkdirSync(folder, { recursive: true });

const data = mkdtempSync(join(tmpdir(), "ottervale-preview-"));
finishSetup(data);
/**
 * The painter serves both the desktop port and the picture that is read for occupancy, so the app
 * and the page map see the same desktop.
 */
const painter = createPainter(desktop);
const port = createDesktopPort(desktop, painter);
const dev = await createShell({ data, desktop: port, platform: "darwin", log: () => {} });
try {
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("Another copy of the app runs.");
  await booted.home;
  const { state, overlays } = (await booted.wired).core;
  const overlay = overlays.fleet.ensureMoxelOverlay();
  const picture = await painter.picture(1);
  if (!overlay || !picture) throw new Error("There is no overlay.");
  while (!overlays.fleet.hasLoaded(overlay)) await pause(50);
  // Read once, before any view is drawn, and used for all of them, so ink from one view never
  // counts as part of the page for the next.
  const occupancy = await readPage(picture, k);
  const person = createPerson(dev);
  // Keys follow the order of the page's controls: t0, t1 and so on. All are given as buttons
  // without a label.
  const axTargets = Object.fromEntries(
    controls.map((bounds, i) => [`t${i}`, { bounds, role: "AXButton", label: "" }]),
  );

  // All views share one app and one overlay. With no view named, only "asks" is taken.
  for (const view of views.length > 0 ? views : ["asks"]) {
    const beats = beatsOf(view, marked);
    const lane = view === "hand" || view === "lesson" ? "teach" : "point";
    const show = { beats, lane, occupancy, axTargets, viewBox: size, holdForTurn: true };
    // Clears the drawing of the view before, since the overlay stays open between pictures.
    overlays.fleet.sendOverlayEvent(overlay, "overlay:clear", {});
    overlays.fleet.sendOverlayEvent(overlay, "overlay:show", {
      ...show,
      paintedCount: beats.length,
    });
    overlay.showInactive();
    // Gives the overlay time to draw. The outlines below also need it, because they go into the
    // overlay's svg element and fail if there is none yet.
    await pause(1500);
    // The outlines are added in the page itself after the beats are shown, so they have no part in
    // how marks and labels are placed.
    if (view === "boxes") await person.evaluate("overlay.html", outlinesOf(occupancy));
    state.win?.hide();
    const file = join(folder, `${page.name}-${view}.png`);
    await person.look(file, 1);
    console.log(file);
  }
} finally {
  // The shell stops before the painter closes, as its desktop port draws on the painter.
  await dev.stop();
  await painter.close();
  rmSync(data, { recursive: true, force: true, maxRetries: 5 });
}
process.exit(0);

/**
 * Chooses what a view draws: the fixed lesson, the page's own asked beats with new labels, or one
 * mark of each kind spread over the page. Any name other than "lesson", "clean" and "hand" gives
 * the asked beats, which is how "boxes" gets the same drawing as "asks".
 */
function beatsOf(view: string, { asked, words }: Marked): SceneBeat[] {
  if (view === "lesson") return lessonBeats(LESSON);
  if (view !== "clean" && view !== "hand") {
    return asked.map((beat, i) => ({ ...beat, label: LABELS[i] ?? "" }));
  }
  // Every kind but the snip, which would dim the others.
  const kinds = KINDS.filter((kind) => kind !== "snip");
  // Leaves out words near the top and very short ones. At scale 2, a word must start below 240 and
  // be wider than 48.
  const apart = words.filter(({ y, w }) => y > 120 * k && w > 24 * k);
  const marks = kinds.flatMap((kind, i) => {
    // Spreads the kinds evenly over the words. With 40 words and 8 kinds the picks are 1, 6, 11
    // and so on up to 36. The index stays below the length, but with fewer words than kinds some
    // words are picked twice, and with none the kind is dropped below.
    const word = apart[Math.floor(((i + 0.3) * apart.length) / kinds.length)];
    const context = {
      kind,
      k,
      viewBox: size,
      color: "coral",
      ...(kind === "badge" ? { step: 3 } : {}),
    } as const;
    // An empty list makes flatMap leave the kind out, both when there is no word and when markFor
    // gives nothing.
    return (word && markFor({ box: growBox(word, k), label: kind }, context)) ?? [];
  });
  // A constructed square makes any page a lesson.
  return view === "hand" ? [...lessonBeats(["[SHAPE:square:8,60;28,60;18,70]"]), ...marks] : marks;
}

/**
 * Turns script lines into beats and brings their points to the page's scale: at scale 2, the point
 * 200,240 becomes 400,480. Text has a single point, a shape a list of them.
 */
function lessonBeats(lines: readonly string[]): SceneBeat[] {
  const { beats } = extractBeats(["```moxel", ...lines, "```"].join("\n"));
  return beats.map((beat) => {
    if (beat.kind === "text") return { ...beat, x: beat.x * k, y: beat.y * k };
    if (beat.kind !== "shape") return beat;
    return { ...beat, coords: beat.coords.map(([x, y]) => [x * k, y * k] as const) };
  });
}

/** Returns a script that outlines what the page map holds. */
function outlinesOf({ words, edges, vedges }: PageMap): string {
  // The position in this list picks the colour: words are blue, both kinds of edges red. A missing
  // list counts as empty, and a side of 0 is drawn as 1 because SVG does not show a rect without
  // width or height.
  const rects = [words, edges, vedges].flatMap((boxes, i) =>
    (boxes ?? []).map(
      ({ x, y, w, h }) =>
        `<rect x="${x}" y="${y}" width="${w || 1}" height="${h || 1}" fill="none" stroke="${i ? "red" : "blue"}"/>`,
    ),
  );
  // Quoting as JSON makes the markup a valid string inside the script, with the quotes of its
  // attributes escaped.
  const markup = JSON.stringify(rects.join(""));
  // Inserted as the first children of the svg, so the outlines lie beneath the ink.
  return `document.querySelector(".moxel-overlay-svg").insertAdjacentHTML("afterbegin", ${markup})`;
}
