import { expect, test, vi } from "vitest";
import { makeFrame } from "#main/screen/capture/coord-transform.ts";
import { HELPER_CAPS } from "../input-helper/index.ts";
import { cleanTypedText, parseKeyText, parseModifiers, pointFrom } from "./action-arguments.ts";
import {
  BASE_CAPS,
  enabledMembers,
  type MemberPolicy,
  MEMBERS,
  POINTER_MEMBERS,
} from "./computer-members.ts";
import { computerLaneReadiness } from "./lane-readiness.ts";
import { type MapContext, mapMember } from "./map-member.ts";
import { text as say } from "./said.ts";

/** A display to the left of the primary one, at twice the picture's size. */
const shot = {
  imageW: 800,
  imageH: 500,
  frame: makeFrame({ resizeScale: 4, scaleFactor: 2, displayBounds: { x: -1600, y: 40 } }),
  displayBounds: { x: -1600, y: 40, w: 1500, h: 1000 },
};

test.each([
  { text: "Return", keys: "return" },
  { text: "ctrl+s", keys: "ctrl+s" },
  { text: "shift+super+z", keys: "cmd+shift+z" },
  { text: "⇧⌘E", keys: "cmd+shift+e" },
  { text: "cmd+D", keys: "cmd+shift+d" },
  { text: "BackSpace", keys: "delete" },
  { text: "Delete", keys: "forwarddelete", older: null },
  { text: "PAGE_DOWN", keys: "pagedown", older: null },
  { text: "cmd++", keys: null },
  { text: "s+cmd", keys: null },
  { text: "cmd+constructor", keys: null },
])("the key $text is read as $keys", ({ text, keys, older = keys }) => {
  const read = (caps: readonly string[]) => {
    const parsed = parseKeyText(text, caps);
    return parsed.ok ? parsed.keys : parsed.text === say.keyUnavailable(text) ? null : parsed.text;
  };
  expect([read(HELPER_CAPS), read(BASE_CAPS)]).toEqual([keys, older]);
});

test("a missing key text is answered with examples of the running system", () => {
  vi.stubEnv("OTTERVALE_PLATFORM", "win32");
  const refused = { ok: false, text: say.MAPPER.keyGiveWin };
  expect(parseKeyText("x".repeat(65), HELPER_CAPS)).toEqual(refused);
});

test.each([
  { text: null, read: [] },
  { text: "Shift + ctrl+shift", read: ["ctrl", "shift"] },
  { text: "shift+", read: say.modifierUnavailable("") },
  { text: "win", read: say.modifierUnavailable("win") },
  { text: 7, read: say.MAPPER.modifiersGive },
])("the modifiers $text are read as $read", ({ text, read }) => {
  const parsed = parseModifiers(text);
  expect(parsed.ok ? parsed.mods : parsed.text).toEqual(read);
});

test.each([
  { coord: [0, 0], read: { x: -1600, y: 40 } },
  { coord: [100.5, 10], read: { x: -1399, y: 60 } },
  { coord: [800, 10], read: say.outsideShot(800, 10, 800, 500) },
  { coord: [750, 10], read: say.outsideDisplay(750, 10) },
  { coord: ["1", 2], read: say.coordGive("coordinate") },
])("the point $coord is read as $read", ({ coord, read }) => {
  const point = pointFrom(coord, shot, "coordinate");
  expect(point.ok ? point.dip : point.text).toEqual(read);
});

test.each([
  { text: "a\r\nb\rc", read: "a\nb\nc" },
  { text: "🦦🦦🦦🦦🦦", read: "🦦🦦🦦🦦🦦" },
  { text: "longer", read: say.typeAtMost(5) },
  { text: "a\tb", read: say.MAPPER.controlChars },
  { text: "a\u202Eb", read: say.MAPPER.controlChars },
  { text: "", read: say.MAPPER.typeGive },
])("the text $text is typed as $read", ({ text, read }) => {
  const cleaned = cleanTypedText(text, 5);
  expect(cleaned.text).toBe(read);
});

test("a run offers what the helper can do and the policy may allow", () => {
  const policy = (denied: string): MemberPolicy => ({
    evaluate: ({ tool, args }) => ({
      decision: denied === `${tool} by ${args.delivery_mode}` ? "deny" : "allow",
    }),
  });
  const missing = (...args: Parameters<typeof enabledMembers>) =>
    MEMBERS.filter((member) => !enabledMembers(...args).includes(member));
  const pointer = { pointer: true };

  expect(missing(HELPER_CAPS, null, pointer)).toEqual([]);
  expect(missing(HELPER_CAPS)).toEqual([...POINTER_MEMBERS]);
  expect(
    missing(
      HELPER_CAPS.filter((cap) => cap !== "home"),
      null,
      pointer,
    ),
  ).toEqual([...POINTER_MEMBERS]);
  expect(missing(HELPER_CAPS, policy("click by pointer"), pointer)).toEqual(["mouse_move"]);
  expect(missing(HELPER_CAPS, policy("hotkey by background"), pointer)).toEqual([]);
  const broken = {
    evaluate() {
      throw new Error("the policy file is damaged");
    },
  };
  expect(enabledMembers(HELPER_CAPS, broken, pointer)).toEqual([
    "screenshot",
    "zoom",
    "cursor_position",
    "wait",
  ]);
  expect(enabledMembers(null)).toContain("left_click");
});

const context: MapContext = {
  members: MEMBERS,
  caps: HELPER_CAPS,
  pid: 7,
  shot,
  cursor: null,
  pointer: false,
  typeUnits: 4,
};
const map = (name: string, input: unknown, more: Partial<MapContext> = {}) =>
  mapMember({ name, input }, { ...context, ...more });

test("typed text becomes the key presses that it is", () => {
  expect(map("type", { text: "milk 🦦\neggs" }, { pointer: true })).toMatchObject({
    text: "milk 🦦\neggs",
    label: "Type",
    steps: [
      { verb: "type", text: "milk", insert: true, pid: 7, hid: true },
      { verb: "type", text: " 🦦" },
      { verb: "press", keys: "return", pid: 7, hid: true },
      { verb: "type", text: "eggs" },
    ],
  });
});

test("a drag keeps both its ends, and a held key is pressed repeatedly", () => {
  const drag = { start_coordinate: [0, 0], coordinate: [10, 20], text: "alt" };
  expect(map("left_click_drag", drag, { pointer: true })).toMatchObject({
    member: "left_click_drag",
    point: { img: { x: 0, y: 0 }, dip: { x: -1600, y: 40 } },
    to: { dip: { x: -1580, y: 80 } },
    steps: [
      {
        verb: "point_drag",
        from: { x: -1600, y: 40 },
        x: -1580,
        y: 80,
        modifiers: ["alt"],
        delivery: "pointer",
        bounds: shot.displayBounds,
      },
    ],
  });
  const held = map("hold_key", { text: "Down", duration: 0.3 });
  expect(held).toMatchObject({ keys: "down", repeat: 3, steps: Array(3).fill({ held: true }) });
});

test.each([
  { text: "7", label: "Press a key" },
  { text: "Return", label: "Press Return" },
  { text: "cmd+z", label: "Press ⌘Z" },
])("the label of $text does not spell out what is typed", ({ text, label }) => {
  expect(map("key", { text })).toMatchObject({ label });
});

test("an action without a point happens where the run last acted", () => {
  const cursor = { x: -1580, y: 80 };
  expect(map("left_click", {}, { cursor })).toMatchObject({ point: { img: { x: 10, y: 20 } } });
  const refused = { kind: "refused", text: say.coordGive("coordinate") };
  expect(map("left_click", {})).toEqual(refused);
  expect(map("mouse_move", {}, { cursor })).toEqual(refused);
});

test("a scroll never goes further than the helper can", () => {
  const scroll = { coordinate: [1, 1], scroll_direction: "left", scroll_amount: 90 };
  expect(map("scroll", scroll)).toMatchObject({ steps: [{ direction: "left", amount: 100 }] });
});

test("a member that the run does not offer is not mapped", () => {
  expect(map("middle_click", { coordinate: [1, 1] })).toEqual({ kind: "undeclared" });
  expect(map("left_click", { coordinate: [1, 1] }, { members: ["zoom"] }).kind).toBe("undeclared");
});

test.each([
  { change: {}, missing: undefined },
  { change: { captureGranted: false }, missing: "screen-recording-denied" },
  {
    change: { provider: { available: false, reason: "computer-use-paused" } as const },
    missing: "computer-use-paused",
  },
  {
    change: { caps: { ok: true, caps: BASE_CAPS } as const },
    missing: "native-update-required",
  },
])("screen control says what is missing: $missing", ({ change, missing }) => {
  const ready = computerLaneReadiness({
    provider: { available: true, transport: "gateway" },
    caps: { ok: true, caps: HELPER_CAPS },
    captureGranted: true,
    screenLocked: false,
    ...change,
  });
  expect(ready.available ? undefined : ready.unavailable).toBe(missing);
});
