// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { createGuide } from "./index.ts";
import { LINES } from "./lines.ts";
import { place } from "./place.ts";
import { guideFor, type GuideContext } from "./pointing.ts";

/**
 * Tests the guide at three levels: the permission choices of guideFor, the geometry of place, and
 * a whole guide built in happy-dom from stubs.
 */
const granted = { microphone: "granted" };
// The two rows for a granted microphone differ only in prev. Coming from idle earns thanks and a
// cheer; coming from unknown gets the plain request.
test.each<[GuideContext, string, string, string]>([
  [{ perms: { screen: "waiting" } }, "perm-screen", LINES.permWait.screen, "wait"],
  [{ change: { kind: "screen", phase: "denied" } }, "perm-screen", LINES.permFix.screen, "point"],
  [
    { perms: granted, change: { kind: "microphone", phase: "granted", prev: "idle" } },
    "perm-screen",
    `Thanks! ${LINES.permAsk.screen}`,
    "cheer",
  ],
  [
    { perms: granted, change: { kind: "microphone", phase: "granted", prev: "unknown" } },
    "perm-screen",
    LINES.permAsk.screen,
    "point",
  ],
  [{ perms: granted, grants: ["microphone"] }, "next", LINES.permDone, "point"],
  [
    { perms: { microphone: "restricted", screen: "granted", accessibility: "restricted" } },
    "next",
    `Microphone and Accessibility are ${LINES.permBlockedTail}`,
    "point",
  ],
])("permissions %j points at %s", (ctx, key, say, mood) => {
  expect(guideFor("permissions", ctx)).toEqual({ key, say, mood });
});

test("the guide needs a lane, clears the foot, and speaks from below when there is no room above", () => {
  // The paper's right edge is 700, so the default contentRight leaves a lane of 148, exactly
  // MIN_LANE, while 553 leaves 147 and gives null.
  const at = (y: number, contentRight = 552) =>
    place({
      target: { x: 120, y, width: 80, height: 30 },
      paper: { x: 100, y: 20, width: 600, height: 500 },
      contentRight,
    });
  expect(at(200, 553)).toBeNull();
  // The foot limits the figure to 20 + 500 - 56 - 65 = 399, and an unmeasured balloon of 60 plus
  // 10 spacing puts the balloon at 329.
  expect(at(490)).toMatchObject({
    fig: { x: 564, y: 399 },
    say: { y: 329, width: 108, below: false },
  });
  // The figure is held at the top, 20 + 12 = 32. No balloon fits above that, so it goes to 32 + 65
  // + 10 = 107.
  expect(at(30)).toMatchObject({ fig: { y: 32 }, say: { y: 107, below: true } });
});

test("Hide tips is final, and stops a 3D body that arrives later", async () => {
  const body = { setSkin() {}, beat() {}, mount: vi.fn<() => void>(), stop: vi.fn<() => void>() };
  // Already resolved, yet the guide resumes only in a microtask, so the synchronous click below
  // still comes first.
  const arrival = Promise.resolve(body);
  const onSkip = vi.fn<() => void>();
  const guide = createGuide({
    doc: document,
    host: document.createElement("div"),
    paper: () => null,
    column: () => null,
    character: { markup: () => "", applySkin: () => 0 },
    look: () => "3d",
    guide3d: { attach: () => arrival },
    onSkip,
  });
  guide.skipBtn.click();
  // A second skip must not call onSkip again.
  guide.skip();
  // The guide began awaiting this same promise first, so its check for a released figure has run
  // by the time the test resumes.
  await arrival;
  guide.show("welcome");
  expect(guide.el.dataset["state"]).toBe("off");
  expect(onSkip).toHaveBeenCalledOnce();
  expect(body.stop).toHaveBeenCalledOnce();
  expect(body.mount).not.toHaveBeenCalled();
});
