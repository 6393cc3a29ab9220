/*
 * Follows a mark from an answer to its drawn place, on a made-up desktop with four buttons of one
 * name. A reading of the desktop becomes a ledger, the target or point is placed against it,
 * mapBeats turns the result into a mark, and the refresh handler is asked where that is now.
 * Nothing moves between the readings, so a different centre means that another button was picked.
 */
import { expect, test } from "vitest";
import { readApp } from "#dev/desktop/accessibility.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { button, column, row, type Scene, text } from "#dev/desktop/scene.ts";
import { sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { asked } from "#dev/test-kit/question.ts";
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import { registerRefreshTargetIpc } from "#main/moxel/ipc/refresh-target/index.ts";
import { placeClosingPoint } from "#main/moxel/talk/talk-mode/closing-point.ts";
import { groundTargets } from "#main/moxel/talk/talk-mode/grounding.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import { isMark } from "./scene-queue.ts";
import { mapBeats } from "./map-beats.ts";
import { findMark, markNow } from "./refresh-targets.ts";

/**
 * Origin 0,0 and scale 1 make desktop, capture and view coordinates equal, so centres can be
 * compared without conversion.
 */
const at = { x: 0, y: 0, width: 1280, height: 800 };
const display = { id: 1, label: "", bounds: at, workArea: at, size: at, scaleFactor: 1 };
const viewBox = { w: at.width, h: at.height };

/** A list of games, each with a button of the same name. */
const GAMES = ["Checkers", "Chess", "Ludo", "Solitaire"];
const shop: Scene = {
  name: "shop",
  clock: "Tue 09:41",
  displays: [{ id: 1, label: "Built-in", at, scale: 1 }],
  apps: [
    {
      name: "Shop",
      ids: { mac: "com.example.shop", windows: "Shop.exe" },
      pid: 300,
      menus: [],
      windows: [
        {
          id: "shop",
          title: "Games",
          at: { x: 100, y: 60, width: 900, height: 640 },
          content: column(
            { pad: 20, gap: 60 },
            ...GAMES.map((name) => row({ gap: 400 }, text(name), button("Install"))),
          ),
        },
      ],
    },
  ],
};

/**
 * Each call builds the desktop anew, so the refresh gets a reading of its own with the same
 * content, not the answer's ledger.
 */
function read() {
  const app = readApp(createDesktop(shop)) ?? expect.fail("nothing is in front");
  const scene = normalizeScene(sceneDocument(app, { menus: false, allRoles: false, woken: false }));
  return buildLedger(scene, { display, resizeScale: 1, cursor: { x: 640, y: 400 } });
}

/** Marks that game's button as an answer does, and returns where the overlay then draws the mark. */
async function drawnAt(game: string, label: string, kind: "target" | "point") {
  const ledger = read();
  // Takes the button by its rank among those named Install, which relies on the ledger listing
  // them in the order of GAMES.
  const meant = ledger.targets.filter((one) => one.label === "Install")[GAMES.indexOf(game)];
  const { token, bounds } = meant ?? expect.fail("no button");
  const wanted = boxCenter(bounds ?? expect.fail("no place"));

  const channels = createTestChannels();
  registerRefreshTargetIpc({
    channels: channels.registry,
    fromTrustedAppFrame: channels.fromTrustedAppFrame,
    sceneDisplay: () => display,
    readNow: async () => read(),
    lastRead: () => ledger,
    coveredBy: () => null,
    said: () => "",
    // Finds nothing, so the place cannot come from this lookup.
    locate: async () => null,
    log: () => {},
  });
  openOverlayBridge();
  Object.assign(window.ov, {
    moxelRefreshTarget: (asked: object) =>
      channels.as("overlay").ask("moxel:refresh-target", asked),
  });

  const turn = { question: asked(`Install ${game}`), lane: "point", prose: "Here.", ledger };
  const deps = {
    clock: createTestClock(),
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    // Never settles, so the point cannot get its place from a new reading here.
    readFrontmost: () => new Promise<never>(() => {}),
  };
  const beat =
    kind === "target"
      ? groundTargets([{ kind, token, label }], ledger)[0]
      : await placeClosingPoint({ kind, ...wanted, label }, turn, deps);
  // No axTargets are passed, so a target needs its bounds from grounding; with a name alone it
  // would become a placeholder at -1000, outside the view.
  const [mark] = mapBeats({ beats: beat ? [beat] : [], viewBox });
  if (!mark || !isMark(mark)) return expect.fail("no mark");
  const now = markNow(mark, await findMark(mark, viewBox));
  const place = now?.kind === "point" ? now : now?.center;
  // Only x and y are kept, as any other field of a point would fail toEqual. Without a place,
  // drawn is empty and the comparison fails as well.
  return { wanted, drawn: place && { x: place.x, y: place.y } };
}

test.each(GAMES.flatMap((game) => (["target", "point"] as const).map((kind) => ({ game, kind }))))(
  "the $kind on the Install button of $game stays there",
  async ({ game, kind }) => {
    const { wanted, drawn } = await drawnAt(game, "Install", kind);
    expect(drawn).toEqual(wanted);
  },
);

// No button bears this longer name, so an exact match of names cannot find the one in the row of
// Chess.
test("so does a mark whose name says which button is meant", async () => {
  const { wanted, drawn } = await drawnAt("Chess", "the Install button beside Chess", "target");
  expect(drawn).toEqual(wanted);
});
