/**
 * NAME     overlay: screenshots of the overlay over a simulated desktop
 * PURPOSE  For reviewing marks, notes, captions and cards over other apps.
 * SCOPE    node dist/dev/previews/drawing/overlay.js FOLDER [name …]. Without a name, all previews below.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { PageMap } from "#bridge/types/overlay.ts";
import type { SayMessage } from "#bridge/types/say.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { roleOf } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { openDesktop, type OpenDesktop } from "#dev/desktop/port.ts";
import type { Rect } from "#dev/desktop/scene.ts";
import type { SceneName } from "#dev/desktop/scenes.ts";
import { createShell } from "#dev/shell/index.ts";
import { finishSetup } from "#dev/driver/launch.ts";
import { createPerson } from "#dev/driver/person.ts";
import { writePng } from "#dev/shell/png.ts";
import { boot } from "#main/main-impl/index.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { readPage } from "../read-page.ts";

interface Preview {
  desktop: SceneName;
  /**
   * Handed on with the scene only when set, so a preview without a lane sends no such key.
   */
  lane?: string;
  /** The lines of a drawing script, in points of the display. */
  script?(at: (name: string) => Rect): string[];
  caption?: string;
  cards?: SayMessage[];
  skin?: MoxelSkin;
}

const question: SayMessage = {
  slot: "card",
  nonce: "ask",
  kind: "ask",
  icon: "info.circle",
  text: "Shall I share it with Priya? I’ll write the email and stop before sending.",
  actions: [
    { id: "write", label: "Write it" },
    { id: "later", label: "Not now" },
  ],
  detail:
    "Moxel opens Mail, writes to Priya and attaches the chart. You read it and send it yourself.",
};
/**
 * The words "Step 3 of 4" are plain text and must be kept in step with the list by hand: two steps
 * done, the third running, one pending.
 */
const job: SayMessage = {
  slot: "work",
  key: "room",
  nonce: "room",
  kind: "progress",
  lead: "Booking the room",
  sub: "Step 3 of 4 · 0:18",
  progress: null,
  steps: [
    { label: "Open Calendar", status: "done" },
    { label: "Find a free hour", status: "done" },
    { label: "Choose the small room", status: "running" },
    { label: "Invite Priya and Tom", status: "pending" },
  ],
  actions: [{ id: "stop", label: "Stop" }],
};
const trouble: SayMessage = {
  slot: "card",
  nonce: "trouble",
  kind: "error",
  icon: "xmark.octagon",
  text: "Calendar didn’t answer. Check your connection and try again.",
  actions: [],
  dismissible: true,
};

/**
 * Writes numbers the way the script lines take a point: 12.4 and 7.6 become "12,8".
 */
const round = (...places: number[]) => places.map(Math.round).join(",");

const previews: Record<string, Preview> = {
  charts: {
    desktop: "charts",
    lane: "point",
    // Places are looked up on the desktop, so the drawing follows its elements when the scene's
    // layout changes.
    script(at) {
      const [bar, share] = [at("Jun, 286"), at("Share")];
      // The arrow and its note hang from the middle of the lower edge of Share. For a button at
      // 100,20 that is 40 wide and 24 high, middle is 120 and foot is 44, so the arrow runs from
      // 104,100 to 122,57 and the note is placed at 54,122.
      const [middle, foot] = [share.x + share.width / 2, share.y + share.height];
      // The frame stands 7 points off the bar at the left, top and right, but only 4 below it.
      const corners = [
        round(bar.x - 7, bar.y - 7),
        round(bar.x + bar.width + 7, bar.y + bar.height + 4),
      ];
      return [
        `[SHAPE:rect:${corners.join(";")}:Best month]`,
        `[TARGET:share:Share]`,
        `[SHAPE:arrow:${round(middle - 16, foot + 56)};${round(middle + 2, foot + 13)}]`,
        `[TEXT:${round(middle - 66, foot + 78)}:share it here]`,
      ];
    },
    caption: "June was your best month. To send this chart, press Share.",
    cards: [question],
  },
  lesson: {
    desktop: "evening",
    lane: "teach",
    // Needs no element, so all points are fixed. The third point of a square lies on the side of
    // the leg away from the triangle: x 400 is left of the leg at 500, and y 600 is below the leg
    // at 560. Moving a leg means moving its square as well.
    script: () => [
      "[SHAPE:polygon:500,450;500,560;585,560::turquoise]",
      "[SHAPE:square:500,450;500,560;400,480:a²:orange]",
      "[SHAPE:square:500,560;585,560;550,600:b²:yellow]",
      "[TEXT:650,520:a² + b² = c²:orange]",
      "[SHAPE:ellipse:715,512;82,26::turquoise]",
      "[SKETCH:740,570;840,650:M 5 90 C 20 20 40 20 55 60 C 65 30 85 30 95 90:a hill:yellow]",
      "[MSG:The two squares fill the third.]",
    ],
    caption: "The squares on the two short sides fill the one on the long side.",
  },
  letter: {
    desktop: "morning",
    lane: "point",
    script: (at) => {
      // Only the note needs this place, 40 points below the button. The two targets are named by
      // label and get their bounds later, in take.
      const bold = at("Bold");
      return [
        "[TARGET:bold:Bold:mark=ring]",
        `[TEXT:${round(bold.x, bold.y + bold.height + 40)}:makes the chosen words heavier]`,
        "[TARGET:list:List:mark=underline]",
      ];
    },
    caption: "Choose a few words first. Then press Bold.",
    skin: "yellow",
    cards: [
      {
        slot: "card",
        nonce: "drafts",
        kind: "ask",
        icon: "info.circle",
        text: "Delete three old drafts?\nThey can’t be brought back.\n• Courtyard, first try\n• Courtyard, second try\n• Notes to Tom",
        rows: [
          { icon: "clock", text: "Courtyard, first try" },
          { icon: "clips", text: "Courtyard, second try" },
          { icon: "captions", text: "Notes to Tom" },
        ],
        actions: [
          { id: "delete", label: "Delete", tone: "danger" },
          { id: "keep", label: "Keep them" },
        ],
        toggles: [
          { id: "job-permit-delete", label: "Empty the bin as well", on: true },
          { id: "job-permit-send", label: "Tell Tom", on: false },
        ],
      },
    ],
  },
  working: { desktop: "morning", cards: [job, trouble], skin: "coral" },
};

const [folder = "previews", ...names] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
for (const [name, preview] of Object.entries(previews)) {
  // Previews are taken one after another in the order of the record. A name that is not in it
  // matches nothing and is passed over.
  if (names.length === 0 || names.includes(name)) await take(join(folder, `${name}.png`), preview);
}
// The app was booted inside this process, so the run ends here even if something still keeps the
// event loop busy.
process.exit(0);

/**
 * Boots a whole app on a simulated desktop for a single picture, then sends the overlay its
 * drawing, caption and cards in that order. The desktop, shell and data folder belong to this call
 * and are given up at its end.
 */
async function take(file: string, preview: Preview): Promise<void> {
  const data = mkdtempSync(join(tmpdir(), "ottervale-preview-"));
  // Has to come before boot, which starts the app on this data folder.
  finishSetup(data);
  const desk = await openDesktop({ scene: preview.desktop, system: "mac" });
  const dev = await createShell({ data, desktop: desk.port, platform: "darwin", log: () => {} });
  try {
    const booted = await boot(dev.shell);
    if (!booted) throw new Error("Another copy of the app runs.");
    await booted.home;
    // The core is reachable only through this promise, so nothing below can run before it settles.
    const { core } = await booted.wired;
    const { state } = core;
    const { fleet: overlays, scenes } = core.overlays;
    const [display] = dev.shell.screen.getAllDisplays();
    if (!display) throw new Error("The desktop has no display.");
    // The app's own window would otherwise stand in the picture.
    state.win?.hide();
    overlays.startResident();
    const overlay = overlays.ensureMoxelOverlay();
    if (!overlay) throw new Error("There is no overlay.");
    // Looks every 50 ms until the overlay page has loaded, since the skin, script, caption and
    // cards below are all meant for that page.
    while (!overlays.hasLoaded(overlay)) await pause(50);
    if (preview.skin) overlays.residentChanged({ moxelSkin: preview.skin });

    // Throws for an unknown name, so a renamed element in a scene stops the run and does not yield
    // a drawing in the wrong place.
    const placeOf = (element: string) => {
      const found = desk.desktop.find(element);
      if (!found) throw new Error(`Nothing on the desktop is named "${element}".`);
      return found.at;
    };
    // Undefined for a preview without a script, which then shows only its caption and cards.
    const script = preview.script?.(placeOf);
    if (script) {
      const k = display.scaleFactor;
      // The lines are wrapped in a moxel fence, the form in which extractBeats is given a script
      // here.
      const { beats } = extractBeats(["```moxel", ...script, "```"].join("\n"));
      // A target beat carries only a label. Here it gets the bounds and role of the desktop
      // element with that name, and beats of other kinds pass unchanged.
      const grounded = beats.map((beat) => {
        if (beat.kind !== "target") return beat;
        const found = desk.desktop.find(beat.label);
        if (!found) throw new Error(`Nothing on the desktop is named "${beat.label}".`);
        // The desktop speaks of width and height, the beat's bounds of w and h.
        const { x, y, width: w, height: h } = found.at;
        const { role } = roleOf(found);
        return { ...beat, grounded: true as const, role, bounds: { x, y, w, h } };
      });
      // Script points are in points of the display, so the scale factor goes along as coordScale.
      // The page map comes from a capture made before this scene is shown, so it holds none of its
      // ink.
      scenes.showOverlayScene(
        { beats: grounded, ...(preview.lane ? { lane: preview.lane } : {}) },
        { coordScale: k, sceneDisplay: display, occupancy: await pageMap(desk, display.id, k) },
      );
    }
    if (preview.caption)
      overlays.sendOverlayEvent(overlay, "overlay:caption", {
        text: preview.caption,
        spoken: false,
      });
    for (const card of preview.cards ?? []) overlays.sendOverlayEvent(overlay, "overlay:say", card);
    // A script gets 12 seconds, a preview with only captions or cards 1.5. A longer script may
    // need more, or the picture will catch it half drawn.
    await pause(script ? 12_000 : 1_500); // until the last letter is written
    state.win?.hide(); // without a notch, it is the app's home surface
    await createPerson(dev).look(file, display.id);
    console.log(file);
  } finally {
    // The app stops first, then its desktop closes, and the data folder goes last because a
    // running app could still use it. Removal accepts a missing folder and tries again when files
    // are busy.
    await dev.stop();
    await desk.close();
    rmSync(data, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Builds the page map from a capture of the display. */
async function pageMap(desk: OpenDesktop, displayId: number, k: number): Promise<PageMap | null> {
  // Without a picture the result is null, which the scene takes as its occupancy. Otherwise the
  // capture is encoded as PNG and read at the display's scale.
  const picture = await desk.port.picture(displayId);
  return picture && readPage(writePng(picture), k);
}
