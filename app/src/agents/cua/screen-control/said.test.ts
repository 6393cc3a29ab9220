import { expect, test } from "vitest";
import { zoomRect } from "#main/screen/capture/computer-frame.ts";
import { LINES } from "../computer-text/index.ts";
import { CALLS_MAX, prompt, remember, specOf, text } from "./said.ts";

const turn = { task: "buy tea", app: "Notes", width: 1200, height: 800 };

test("a turn's spec carries its blocks as their own specs, and its task as text", () => {
  const open = prompt.openBlock({ app: "Notes", needsOpen: true });
  const guide = remember("the guide", { f: "guide", a: [{ skills: {} }] }, true);
  const written = prompt.firstTurn({ ...turn, open, skill: guide, axHints: undefined });
  expect(specOf(written)).toEqual({
    f: "firstTurn",
    a: [
      {
        ...turn,
        open: { $said: { f: "openBlock", a: [{ app: "Notes", needsOpen: true }] } },
        skill: { $said: { f: "guide", a: [{ skills: {} }] } },
      },
    ],
  });
});

test("a text is written from what its arguments are as JSON", () => {
  const members = ["mouse_move"];
  const withDate: object = { ...turn, pillPx: null, members, notes: [undefined] };
  const spec = specOf(prompt.rollover(Object.assign({ ...turn }, withDate)));
  expect(spec?.a).toEqual([{ ...turn, pillPx: null, members, notes: [null] }]);
});

test("every fixed line has a spec, and so do the capture's own sentences", () => {
  for (const lines of Object.values(LINES))
    for (const line of Object.values(lines)) expect(specOf(line)?.f).toBe("line");
  const frame = { resizeScale: 1, scaleFactor: 1, displayBounds: { x: 0, y: 0, w: 99, h: 99 } };
  const regions: unknown[] = ["all", [9, 0, 1, 5], [0, 0, 3, 50]];
  const refused = regions.map((region) => zoomRect(region, frame, { w: 99, h: 99 }));
  const errors = [...refused, zoomRect([0, 0, 9, 9], null, null)];
  for (const zoom of errors) expect(specOf(zoom.ok ? "" : zoom.error)).not.toBeNull();
});

test("the first call to write a text stays its spec until it is fixed or dropped", () => {
  const said = text.done(["It moved."]);
  remember(said, { f: "other", a: [] });
  expect(specOf(said)?.f).toBe("done");

  const early = text.outsideDisplay(-1, -1);
  for (let at = 1; at < CALLS_MAX; at++) text.outsideDisplay(at, 0);
  text.outsideDisplay(-1, -1);
  text.outsideDisplay(0, 0);
  expect(specOf(said)).toBeNull();
  expect(specOf(early)).not.toBeNull();
  expect(prompt.openBlock({ app: "" })).toBe("");
  expect(specOf("")).toBeNull();
});

const display = { x: 0, y: 0, w: 1000, h: 500 };
test.each([
  { name: "a button", label: ' \u202ESave “as” "x"', note: 'It was on "Save as x".' },
  { name: "a page", role: "AXWebArea", label: "Shop", note: "" },
  { name: "a nameless button", label: '" "', note: "" },
  { name: "an element as large as the window", label: "Canvas", w: 800, note: "" },
  { name: "a hover", member: "mouse_move", label: "Save", note: "" },
])("the note for $name", ({ member = "left_click", role = "AXButton", label, w = 80, note }) => {
  const bounds = { x: 0, y: 0, w, h: 400 };
  expect(text.clickedNote(member, { role, label, bounds }, display)).toBe(note);
});
