/*
 * Feeds answers to the listener that startDoIt registers, and reads the offer back as button texts
 * in the document. The bridge and the clock are fake, so that a test decides when an answer
 * arrives and when an offer runs out.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PageSettings } from "#bridge/types/settings.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import { pageState } from "../page-state.ts";
import { startDoIt } from "./do-it.ts";

const POINT = { kind: "point", grounded: true, groundMatch: "exact", groundLabel: "Share" };
let push: (show: object) => void;
const clicked = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = `<i id="agent-card-host"></i><i id="set-status"></i>`;
  pageState.settings = { cua: { enabled: true, actuate: true } } as unknown as PageSettings;
  const ov = { on: (_channel: string, listener: typeof push) => (push = listener) };
  Object.assign(window, { ov, cua: { actuatePoint: clicked } } as unknown as MainSurfaces);
  startDoIt();
  return () => vi.useRealTimers();
});

const offers = () => [...document.querySelectorAll("button")].map((it) => it.textContent);

test.each([
  { point: POINT, offered: ["Do it: Share"] },
  { point: { ...POINT, groundMatch: "fuzzy" }, offered: [] },
  { point: { ...POINT, groundLabel: " " }, offered: [] },
  { point: POINT, actuate: false, offered: [] },
])("offers $offered for $point", ({ point, actuate = true, offered }) => {
  if (pageState.settings) pageState.settings.cua.actuate = actuate;
  // The text beat comes first, so the point has to be found by its kind and not by its place.
  push({ beats: [{ kind: "text" }, point] });
  expect(offers()).toEqual(offered);
});

// The first offer would end at 15 s and the second, made at 10 s, ends at 25 s. At 20 s the first
// timer has fired and must not have taken Print along.
test("a later point replaces the offer, which keeps its own time", () => {
  push({ beats: [POINT] });
  vi.advanceTimersByTime(10_000);
  push({ beats: [{ ...POINT, groundLabel: "Print" }] });
  vi.advanceTimersByTime(10_000);
  expect(offers()).toEqual(["Do it: Print"]);
  vi.advanceTimersByTime(5_000);
  expect(offers()).toEqual([]);
});

test("a tap clicks once", async () => {
  clicked.mockResolvedValue({ ok: true });
  push({ beats: [POINT] });
  const button = document.querySelector("button");
  button?.click();
  // The first click disables the button before its request is awaited, so this one reaches no
  // listener.
  button?.click();
  await vi.runAllTimersAsync();
  expect([clicked.mock.calls, offers()]).toEqual([[[POINT, true]], []]);
});
