import { expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { BACKUP_MIC, CALL_BACK, DEVICE_STOPPED } from "#page/capture/lines.ts";
import { byId } from "../elements.ts";
import { startStarts } from "../notes/starts.ts";
import { pageState } from "../page-state.ts";
import { setListening, startListening, tellCapture } from "./index.ts";

/** The sound sources open when the test says so. */
let open = () => {};
const ov = {
  permStatus: async () => null,
  audioFarSide: () => new Promise((resolve) => (open = () => resolve("native"))),
  listenToggle: async () => true,
  agentTell: async (_notice: unknown) => true,
  askBoxShown: () => {},
};

const settle = () => new Promise((resolve) => setTimeout(resolve));
/** `clicks` counts up within a double-click. */
async function click(clicks = 1, id = "nt-start"): Promise<void> {
  byId(id).dispatchEvent(new MouseEvent("click", { detail: clicks, bubbles: true }));
  await settle();
}
const shown = () => {
  const { textContent, ariaBusy } = byId("nt-start");
  return [textContent.trim(), ariaBusy === "true" ? "busy" : "idle"];
};

test("the button shows a start that waits, until notes run or the user has taken it back", async () => {
  openMainWindow({ ov });
  startListening();
  startStarts();

  await click();
  await click(2);
  expect(shown()).toEqual(["Starting", "busy"]);
  await click();
  expect(shown()).toEqual(["Stopping", "busy"]);
  open();
  await vi.waitFor(() => expect(shown()).toEqual(["Start notes", "idle"]));

  await click(1, "nt-consent-start");
  await click(2, "nt-consent-start");
  expect(shown()).toEqual(["Starting", "busy"]);
  setListening(true);
  open();
  await vi.waitFor(() => expect(shown()).toEqual(["Stop", "idle"]));
  expect(byId("nt-start").getAttribute("aria-label")).toBe("Stop taking notes");

  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const slowFrame = (run: FrameRequestCallback) => Number(setTimeout(run, 400));
  vi.stubGlobal("requestAnimationFrame", slowFrame);
  byId("nt-start").click();
  setListening(false);
  await vi.advanceTimersByTimeAsync(1700);
  byId("nt-start").click(); // impatient, and too late for a double-click
  expect(shown()).toEqual(["Stopping", "busy"]);
  byId("nt-start").dispatchEvent(new PointerEvent("pointerdown"));
  await vi.advanceTimersByTimeAsync(100);
  expect(shown()).toEqual(["Start notes", "idle"]);
  byId("nt-start").dispatchEvent(new MouseEvent("click", { detail: 1 })); // pressed on "Stopping"
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toEqual(["Start notes", "idle"]);
  vi.unstubAllGlobals();

  setListening(true);
  byId("nt-start").click(); // by mistake
  setListening(false);
  await vi.advanceTimersByTimeAsync(300);
  byId("nt-consent-start").click();
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toEqual(["Starting", "busy"]);
  vi.useRealTimers();
});

test("a lost side of the call is told at once, and stands in the window until both are back or notes end", async () => {
  vi.useFakeTimers();
  const told = vi.spyOn(ov, "agentTell");
  pageState.windowOpen = true; // behind the call
  const stands = () => {
    vi.advanceTimersByTime(60_000);
    return !byId("notice").hidden;
  };
  const isOver = () => tellCapture(CALL_BACK, { call: false });
  for (const end of [async () => setListening(false), isOver]) {
    setListening(true);
    await tellCapture(DEVICE_STOPPED, { call: true });
    expect(told).toHaveBeenLastCalledWith({ message: DEVICE_STOPPED, kind: "warning" });
    await tellCapture(DEVICE_STOPPED, { mic: true });
    await tellCapture(BACKUP_MIC, { mic: false });
    expect(stands()).toBe(true);
    await end();
    expect(stands()).toBe(false);
  }
  vi.useRealTimers();
});
