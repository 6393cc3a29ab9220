/**
 * NAME     wire-resident: connects the character to the app's activity and the system's
 * PURPOSE  The character reacts to turns, voices and jobs, and rests while the screen is locked or asleep.
 * SCOPE    wireResident, for overlay/wire.ts.
 */
import { createVoiceMeter } from "#main/audio/voice-meter.ts";
import { expressionOfLine } from "#main/moxel/talk/expression/index.ts";
import { registerLineMoods } from "#main/moxel/talk/spoken-lines/moods.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";
import { createResidentFeed, type ResidentFeed } from "#main/overlay/resident-feed.ts";
import type { RestSignal } from "#main/overlay/rest-signal.ts";
import { platform } from "#main/platform/index.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { RootWith } from "../core/contract.ts";
import type { OverlayParts } from "./contract.ts";

const LOOK_KEYS = ["moxelSkin", "moxelLook", "moxelSize", "moxelLife"] as const;
/** The longest that the other windows wait for the overlay's page. Loading beside it, they would delay Moxel. */
const HEAD_START_MS = 4_000;
/** The page's first frame follows its load event. */
const FIRST_FRAME_MS = 100;

export function wireResident(
  root: RootWith<"settings" | "liveSettings">,
  fleet: OverlayFleet,
  { rest, parts }: { rest: RestSignal; parts: OverlayParts },
): ResidentFeed {
  const { clock, shell } = root;
  fleet.onBuilt((win) => rest.track(win));
  fleet.onPass(() => rest.refresh());
  root.onStartup("wired", () =>
    rest.arm({
      power: shell.powerMonitor,
      subscribeWorkspace: (name, listener) => platform().overlay.onWorkspace(name, listener),
      readLocked: () => shell.powerMonitor.getSystemIdleState(1) === "locked",
    }),
  );
  root.liveSettings.onSaved(({ keys, after }) => {
    const looks = LOOK_KEYS.filter((key) => keys.includes(key));
    if (looks.length === 0) return;
    fleet.residentChanged(Object.fromEntries(looks.map((key) => [key, after[key]])));
  });
  root.onStartup("wired", async () => {
    const page = fleet.residentStarted() ? fleet.primaryOverlay()?.webContents : null;
    if (!page) return;
    const loaded = new Promise<void>((done) =>
      page.once("did-finish-load", () => void clock.after(FIRST_FRAME_MS, done)),
    );
    await withTimeout(clock, HEAD_START_MS, loaded);
  });
  registerLineMoods();
  return createResidentFeed({
    clock,
    primary: () => fleet.primaryOverlay(),
    enabled: () => root.settings.getSettings().moxelLife,
    meter: () => createVoiceMeter({ now: () => clock.now() }),
    kindOf: parts.smallTalkKind,
    leadOf: parts.smallTalkLead,
    expressionOf: expressionOfLine,
  });
}
