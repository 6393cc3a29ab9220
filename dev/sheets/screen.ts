/**
 * NAME     screen: what the app sees of a simulated desktop, and how it types into it
 * PURPOSE  whoever changes a reader, a capture or the inserter can look at the outcome
 * SCOPE    node dist/dev/sheets/screen.js FOLDER [scene], after a build; saves each display with the boxes of its elements
 *          (orange) and words (blue)
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openDesktop } from "#dev/desktop/port.ts";
import { createShell } from "#dev/shell/index.ts";
import { readPicture } from "#dev/shell/pixels.ts";
import { writePng } from "#dev/shell/png.ts";
import { boot } from "#main/main-impl/index.ts";
import type {} from "#main/main-impl/wire-screen.ts";
import { dipBoundsToSceneLocal } from "#main/moxel/action-scene.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import type { CaptureMeta } from "#main/screen/capture/screen.ts";
import { inApp } from "#main/shared/app-root.ts";
import { type Colour, outline } from "./outline.ts";

const ORANGE: Colour = [232, 93, 4];
const BLUE: Colour = [0, 92, 230];

/**
 * The first argument is the folder and the second the scene; without them, the "morning" scene is
 * saved to `sheets` under the current directory.
 */
const [folder = "sheets", scene = "morning"] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
/**
 * A data folder for this run alone, removed at the end, so no state from an earlier run shapes the
 * picture.
 */
const data = mkdtempSync(join(tmpdir(), "ottervale-screen-"));
const helpers = inApp("native", "bin");
// The static imports have run by now, so these two reach only code that reads the environment when
// it is called.
process.env["OTTERVALE_PLATFORM"] = "darwin";
process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
const desk = await openDesktop({ scene, system: "mac", helpers });
const { desktop } = desk;
const dev = await createShell({ data, desktop: desk.port, platform: "darwin", log: () => {} });
const booted = await boot(dev.shell);
await booted?.home;
const { axReader, captureScreenshot, textInput } = booted?.root.services ?? {};
if (!axReader || !captureScreenshot || !textInput) throw new Error("The app sees no screen.");
// The app's own window would otherwise be in the captures. The scene's first app then comes to the
// front, because the reader below reads whichever app is frontmost.
booted?.root.state.win?.hide();
desktop.bringToFront(desktop.state.scene.apps[0]?.pid ?? 0);

const front = await axReader.readFrontmostScene();
/**
 * What remains in `head` is printed as it is; the three lists get tables or lines of their own.
 */
const { targets, menus, windows, ...head } = front;
console.log(head);
console.table(windows.map(({ title, focused, bounds }) => ({ title, focused, ...bounds })));
console.table(
  targets.map(({ role, label, value, focused, path, bounds }) => ({
    role,
    label: label.slice(0, 30),
    value: value.slice(0, 20),
    focused,
    path: path.slice(0, 40),
    ...bounds,
  })),
);
console.log(menus.map(({ path, shortcut }) => `${path} ${shortcut}`).join("\n"));

/**
 * Read from every app of the scene, not just the front one, so windows further back get their
 * boxes too.
 */
const elements = (
  await Promise.all(
    desktop.state.scene.apps.map(({ pid }) => axReader.runAxReader(pid, ["--all-roles"])),
  )
).flatMap((document) => normalizeScene(document).targets);
for (const display of dev.shell.screen.getAllDisplays()) {
  // Handed over empty and printed after the capture, so the log shows what the capture wrote into
  // it.
  const meta: Partial<CaptureMeta> = {};
  const sized = { displayId: display.id, downscale: true, longestEdge: 1568, meta };
  save(`display-${display.id}.jpg`, await captureScreenshot(sized));
  console.log(meta);
  // A second capture without the downscaling, since the boxes are drawn on the full picture.
  const whole = save(
    `display-${display.id}.png`,
    await captureScreenshot({ displayId: display.id }),
  );
  const picture = readPicture(whole);
  if (!picture) throw new Error("The capture is no picture.");
  // Elements aren't sorted by display: each box is converted to this display's coordinates and
  // given to `outline`, wherever it lies.
  for (const { bounds } of elements)
    if (bounds) outline(picture, dipBoundsToSceneLocal(bounds, display), ORANGE);
  // Words carry `width` and `height`, and the conversion wants `w` and `h`.
  for (const { at } of desktop.words())
    outline(picture, dipBoundsToSceneLocal({ ...at, w: at.width, h: at.height }, display), BLUE);
  save(`display-${display.id}-boxes.png`, writePng(picture));
}

console.log("types:", await textInput.insertText("Hello from Moxl"));
// Needs the line before it: the 4 is the length of "Moxl", the last word typed there.
console.log("swaps:", await textInput.replaceText("Moxel 👋", "Moxl".length));
console.log("reads:", await textInput.readFieldContext());

// The shell stops before the desktop it runs on closes, and the data folder goes last, when the
// shell no longer uses it.
await dev.stop();
await desk.close();
rmSync(data, { recursive: true, force: true, maxRetries: 5 });
process.exit(0);

/**
 * A string is taken as a data URL, and the part after its comma is decoded. A Buffer is saved
 * unchanged, and null throws with the picture's name.
 */
function save(name: string, picture: string | Buffer | null): Buffer {
  const bytes =
    typeof picture === "string" ? Buffer.from(picture.split(",")[1] ?? "", "base64") : picture;
  if (!bytes) throw new Error(`There is no picture for ${name}.`);
  const file = join(folder, name);
  writeFileSync(file, bytes);
  console.log(`${file}: ${Math.round(bytes.length / 1024)} KB`);
  return bytes;
}
