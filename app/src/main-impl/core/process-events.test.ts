import { expect, test, vi } from "vitest";
import type { CaptureSource, PageFrame } from "#main/shell/contract.ts";
import { createFarSidePermit } from "#main/speech/gates/far-side-answer.ts";
import { createCaptureAnswer } from "./process-events.ts";

const OWN: PageFrame = Object({ url: "main" });
const OTHER: PageFrame = Object({ url: "overlay" });
const screen = (id: number): CaptureSource => Object({ display_id: String(id) });

function setUp({ isPage = false, isGranted = true, screens = [3, 7] as number[] | null } = {}) {
  const permit = createFarSidePermit({ now: () => 0 });
  const getSources = vi.fn(async () => screens?.map(screen) ?? Promise.reject(new Error("gone")));
  const handler = createCaptureAnswer({
    permit,
    desktopCapturer: { getSources },
    fromTrustedFrame: ({ senderFrame }) => senderFrame === OWN,
    isPageCapture: () => isPage,
    captureGranted: () => isGranted,
    primaryDisplayId: () => 7,
  });
  const ask = (frame: PageFrame) => new Promise((answer) => handler({ frame }, answer));
  return { permit, getSources, ask };
}

test("where the page captures, an announced request of the main window gets the sound once, and no screen", async () => {
  const { permit, getSources, ask } = setUp({ isPage: true });
  expect(await ask(OWN)).toBeNull();
  permit.arm();
  const answers = [await ask(OTHER), await ask(OWN), await ask(OWN)];
  expect(answers).toEqual([null, { video: OWN, audio: "loopback" }, null]);
  expect(getSources).not.toHaveBeenCalled();
});

test.each([
  { name: "shares the primary screen", shared: 7 },
  { name: "falls back to the first screen", screens: [3, 4], shared: 3 },
  { name: "refuses without a screen", screens: [] },
  { name: "refuses when the listing fails", screens: null },
  { name: "refuses without the grant, and lists nothing", isGranted: false, listings: 0 },
  { name: "refuses another frame", frame: OTHER, listings: 0 },
])("elsewhere it $name", async ({ frame = OWN, shared, listings = 1, ...facts }) => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { getSources, ask } = setUp(facts);
  expect(await ask(frame)).toEqual(shared ? { video: screen(shared), audio: "loopback" } : null);
  expect(getSources).toHaveBeenCalledTimes(listings);
});
