/*
 * Checks the page snapshot and its helpers against a real DOM. The snapshot tests write controls
 * into the test's own document, run the snapshot script there through a fake page, and compare the
 * targets that come back. Merging, bounds reading and browser recognition are plain functions,
 * tested on literal values.
 */
import { expect, test } from "vitest";
import { captureSnapshot, isChromiumApp, mergeWithAx, normalizeBounds } from "./index.ts";

/**
 * Runs on real timers, so a timeout in these tests really elapses; the returned function cancels
 * it.
 */
const clock = {
  after(ms: number, task: () => void) {
    const timer = setTimeout(task, ms);
    return () => clearTimeout(timer);
  },
};
const page = (zoom = 1) => ({
  executeJavaScript: async (code: string): Promise<unknown> => window.eval(code),
  getZoomFactor: () => zoom,
});
/**
 * Fixed position and border-box make the measured rectangle equal these numbers, whatever the
 * default margins and padding.
 */
const at = (x: number, y: number, w = 40, h = 16) =>
  `style="position: fixed; box-sizing: border-box; margin: 0; left: ${x}px; top: ${y}px; width: ${w}px; height: ${h}px"`;

test("lists a page's interactive elements with their screen positions", async () => {
  document.body.innerHTML = `
    <button ${at(10, 20)} aria-label="" title="Save">x</button>
    <a ${at(10, 60)} href="#more">${"much to read ".repeat(20)}</a>
    <div ${at(10, 100)} role="switch" id="wifi">Wi-Fi</div>
    <input ${at(10, 140)} type="checkbox" name="news" checked disabled>
    <button ${at(10, window.innerHeight)}>at the edge</button>
    <button ${at(10, window.innerHeight + 1)}>below it</button>
    <div tabindex="0" ${at(10, 180, 40, 0.5)}>a hair</div>
    <p ${at(10, 220)}>only words</p>`;
  const shot = await captureSnapshot(page(1.25), { origin: { x: 100, y: 200 }, clock });
  // The link's 260 characters are cut to 120. The checkbox keeps its place with an empty label,
  // since its name attribute does not serve as one.
  expect(shot?.targets.map(({ label }) => label)).toEqual([
    "Save",
    expect.stringMatching(/^much.{116}$/),
    "Wi-Fi",
    "",
    "at the edge",
  ]);
  const [save, , wifi, news] = shot?.targets ?? [];
  // Zoom applies before the origin is added: x is 10 * 1.25 + 100 = 112.5, rounded to 113, and y
  // is 20 * 1.25 + 200 = 225.
  expect(save).toMatchObject({ role: "button", bounds: { x: 113, y: 225, w: 50, h: 20 } });
  expect(wifi).toMatchObject({ role: "switch", tag: "div", attrs: { id: "wifi" } });
  expect(news?.attrs).toEqual({ name: "news", type: "checkbox", checked: true, disabled: true });

  // Without an origin the zoom is not applied either, so bounds stay in page pixels.
  const unplaced = await captureSnapshot(page(1.25), { clock });
  expect([unplaced?.origin, unplaced?.targets[0]?.bounds]).toEqual([
    null,
    { x: 10, y: 20, w: 40, h: 16 },
  ]);
});

test("returns nothing for a page that hangs, throws or is destroyed", async () => {
  const hangs = { ...page(), executeJavaScript: () => new Promise(() => {}) };
  const fails = { ...page(), executeJavaScript: () => Promise.reject(new Error("gone")) };
  for (const one of [hangs, fails, null]) {
    // The promise that never settles ends only through the 20 ms timeout.
    expect(await captureSnapshot(one, { timeout: 20, clock })).toBeNull();
  }
});

test("merges controls that both sources report, and lists accessibility-only ones last", () => {
  const own = (label: string) => ({
    label,
    role: "button",
    tag: "button",
    bounds: null,
    attrs: {},
  });
  const read = (token: string, label?: string) => ({
    token,
    role: "AXButton",
    bounds: { x: 1, y: 2, w: 3, h: 4 },
    ...(label && { label }),
  });
  // Labels match without regard to case, and the later n2 replaces n1 under "send". Neither is
  // listed again, while the unlabelled n3 stays separate.
  const merged = mergeWithAx(
    [own("Send"), own("Draft")],
    [read("n1", "send"), read("n2", "Send"), read("n3")],
  );
  expect(merged).toEqual([
    {
      label: "Send",
      role: "AXButton",
      bounds: read("").bounds,
      source: "both",
      tag: "button",
      attrs: {},
    },
    { ...own("Draft"), source: "dom" },
    { ...read("n3"), source: "ax" },
  ]);
  // The 501 entries are cut to 500 from the end, which drops the accessibility-only one.
  expect(mergeWithAx(Array(500).fill(own("a")), [read("n1", "b")])).toHaveLength(500);
});

// A present w of 0 wins over width, because the fallback applies only when w is undefined.
test.each([
  { given: { x: 1.6, y: 2.4, width: 10.5, height: 3 }, is: { x: 2, y: 2, w: 11, h: 3 } },
  { given: { x: Infinity, w: 0, width: 50 }, is: { x: 0, y: 0, w: 0, h: 0 } },
  { given: "wide", is: null },
])("$given reads as $is", ({ given, is }) => {
  expect(normalizeBounds(given)).toEqual(is);
});

test("recognises browsers by name", () => {
  const ids = ["com.google.Chrome", "com.microsoft.edgemac", "com.apple.Safari", ""];
  expect(ids.map(isChromiumApp)).toEqual([true, true, false, false]);
});
