import { beforeAll, expect, test, vi } from "vitest";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import { useResidentPage } from "#dev/test-kit/page/resident-page.chromium.ts";
import { skipDrawing } from "#dev/test-kit/page/skip-drawing.ts";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { MoxelWeek } from "#page/lib/moxel/character/week/index.ts";
import { loadMoxel3d } from "#page/lib/moxel3d/load.ts";
import { startTape } from "../selection/tape.ts";
import { startIn3d } from "./in-3d.ts";
import { resident } from "./state.ts";

const main = useResidentPage();
beforeAll(async () => {
  acceptSoftwareGpu();
  await loadMoxel3d(); // on real time
  startIn3d();
  startTape();
});
const width = () => resident.body3d?.painted()?.w ?? 0;

test("the things of an activity leave when a task begins to work on the screen", async () => {
  skipDrawing();
  let now = 1_000_000;
  vi.spyOn(Date, "now").mockImplementation(() => now + performance.now()); // Moxel's clock
  main.push("overlay:resident", { here: true, awake: true }); // so that the day begins at rest
  main.push("overlay:resident-look", { look: "3d" });
  await vi.waitFor(() => expect(width()).toBeGreaterThan(0));
  const alone = width();
  const trek = MoxelWeek.STATES.find(({ id }) => id === "wk-trek");
  resident.world?.setNext(() => trek ?? expect.fail("There is no such activity."));
  now += 90_000; // the next activity is due
  main.push("overlay:resident-skin", { skin: "coral" }); // draws a frame
  await elapse(1500);
  expect(width()).toBeGreaterThan(2 * alone);

  main.push("overlay:tape", {
    mode: "computer",
    steps: [],
    status: "running",
    sessionId: 1,
    canVeto: true,
    title: null,
    app: "Mail",
    corner: "br",
    step: 1,
  });
  await elapse(1500);
  expect(width()).toBeLessThan(1.5 * alone);
});
