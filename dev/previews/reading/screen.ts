/**
 * NAME     screen: shows what the app reads from a simulated desktop, and how it types into it
 * PURPOSE  For checking a change to a reader, a capture or the inserter by eye.
 * SCOPE    node dist/dev/previews/reading/screen.js FOLDER [scene] [mac or windows], after a build.
 * NOTES    Saves each display with its element boxes (orange) and word boxes (blue), and what a screen-control
 *          run in the front app would see.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { readWindows } from "#dev/desktop/accessibility.ts";
import { readPicture } from "#dev/shell/pixels.ts";
import { writePng } from "#dev/shell/png.ts";
import { dipBoundsToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import { buildComputerPayload } from "#main/providers/computer-use/payload.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { imagePxToDip } from "#main/screen/capture/coord-transform.ts";
import { keptReading } from "#main/screen/capture/cu-mask.ts";
import type { CaptureMeta } from "#main/screen/capture/screen.ts";
import { intersectBoxes, type Box } from "#page/lib/common/geometry.ts";
import { bootOnDesktop } from "../on-desktop.ts";
import { type Colour, outline } from "./outline.ts";
import { readPage } from "../read-page.ts";

const ORANGE: Colour = [232, 93, 4];
const BLUE: Colour = [0, 92, 230];

const [folder = "sheets", scene = "morning", system] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
const { desktop, displays, screen, end } = await bootOnDesktop(scene, system);
const { axReader, captureScreenshot, textInput } = screen;
/** Front to back. */
const stack = readWindows(desktop).map(({ number, pid, at }) => {
  return { id: number, pid, bounds: { ...at, w: at.width, h: at.height } };
});

const front = await axReader.readFrontmostScene();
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

const elements = (
  await Promise.all(desktop.state.scene.apps.map(({ pid }) => inSight(pid)))
).flat();
for (const display of displays) {
  const meta: Partial<CaptureMeta> = {};
  const sized = { displayId: display.id, downscale: true, longestEdge: 1568, meta };
  save(`display-${display.id}.jpg`, await captureScreenshot(sized));
  console.log(meta);
  const whole = save(
    `display-${display.id}.png`,
    await captureScreenshot({ displayId: display.id }),
  );
  const picture = readPicture(whole);
  if (!picture) throw new Error("The capture is no picture.");
  const { words } = await readPage(whole, display.scaleFactor);
  for (const bounds of elements) outline(picture, dipBoundsToSceneLocal(bounds, display), ORANGE);
  for (const word of words ?? []) outline(picture, word, BLUE);
  save(`display-${display.id}-boxes.png`, writePng(picture));
}

await showRun(front.pid);

console.log("types:", await textInput.insertText("Hello from Moxl"));
console.log("swaps:", await textInput.replaceText("Moxel 👋", "Moxl".length));
console.log("reads:", await textInput.readFieldContext());

await end();

/** Returns the boxes of an app's elements that no other window overlaps. */
async function inSight(pid: number): Promise<Box[]> {
  const over = stack.slice(
    0,
    stack.findIndex((window) => window.pid === pid),
  );
  const read = normalizeScene(await axReader.runAxReader(pid, ["--all-roles"]));
  return read.targets.flatMap(({ bounds }) =>
    bounds && !over.some((window) => intersectBoxes(window.bounds, bounds)) ? [bounds] : [],
  );
}

/** Saves the screenshot and zoom that a run in that app gets, a click in it, and their request. */
async function showRun(targetPid: number): Promise<void> {
  const target = stack.find(({ pid }) => pid === targetPid);
  const display = target && screen.displayForWindow(target.bounds);
  if (!display) throw new Error("The app in front has no window.");
  const mask = { windows: stack, targetPid, menuBarHeight: display.menuBarHeight };
  const { id: displayId } = display;
  const shot = await screen.captureComputerFrame({ displayId, mask, longEdge: 1000 });
  if ("error" in shot) throw new Error(shot.error);
  const { base64, frame, width, height, bytes } = shot;
  save("run.jpg", Buffer.from(base64, "base64"));
  console.log(
    { width, height, bytes, frame },
    keptReading({ ...mask, displayBounds: display.bounds }),
  );
  const region = [0, 0, width / 2, height / 3];
  const zoom = await screen.captureComputerZoom({ ...shot, displayId, mask, region });
  if ("error" in zoom) throw new Error(zoom.error);
  save("run-zoom.jpg", Buffer.from(zoom.base64, "base64"));

  const point = { x: 124, y: 88 }; // on the button "Bold", as the picture shows it
  const at = desktop.find("Bold")?.at;
  console.log("the picture’s", point, "is the screen’s", imagePxToDip(point, frame), "in", at);
  const picture = {
    type: "base64",
    media_type: shot.mime,
    data: `${base64.slice(0, 12)}…`,
  } as const;
  const content = [
    { type: "image", source: picture } as const,
    { type: "text", text: "Make it bold." } as const,
  ];
  const messages = [{ role: "user", content } as const];
  const payload = buildComputerPayload({
    messages,
    members: ["left_click", "type", "zoom", "open"],
  });
  console.log(JSON.stringify(payload, null, 1));
}

function save(name: string, picture: string | Buffer | null): Buffer {
  const bytes =
    typeof picture === "string" ? Buffer.from(picture.split(",")[1] ?? "", "base64") : picture;
  if (!bytes) throw new Error(`There is no picture for ${name}.`);
  const file = join(folder, name);
  writeFileSync(file, bytes);
  console.log(`${file}: ${Math.round(bytes.length / 1024)} KB`);
  return bytes;
}
