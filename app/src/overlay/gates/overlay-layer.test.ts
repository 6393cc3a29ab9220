import { expect, test } from "vitest";
import { type LayerState, planOverlayLayer } from "./overlay-layer.ts";

const DISPLAY = { x: 0, y: 0, width: 1440, height: 900 };
const shown: LayerState = {
  reason: "tick",
  exists: true,
  presented: true,
  visible: true,
  hostsResident: true,
  residentWanted: true,
  yieldHidden: false,
  firstRunPending: false,
  frontmostBundle: "com.apple.Safari",
  table: "ladder",
  bounds: DISPLAY,
  displayBounds: DISPLAY,
};
const hidden = { ...shown, visible: false };

test.each<{ said: string; state: LayerState; ops: string[] }>([
  { said: "an overlay in its place is left alone", state: shown, ops: ["workspaces", "level"] },
  {
    said: "another app comes forward",
    state: { ...shown, reason: "other-app" },
    ops: ["workspaces", "level", "front"],
  },
  {
    said: "an overlay that something else showed is never shown again here",
    state: { ...shown, reason: "other-app", presented: false },
    ops: ["workspaces", "level"],
  },
  {
    said: "System Settings comes forward: out of sight first, then down",
    state: { ...shown, reason: "other-app", frontmostBundle: "com.apple.systempreferences" },
    ops: ["hide", "workspaces", "level"],
  },
  {
    said: "a permission is granted during setup",
    state: { ...shown, firstRunPending: true, frontmostBundle: "com.apple.SystemPreferences" },
    ops: ["hide", "workspaces", "level"],
  },
  {
    said: "it went, and what it hid comes back",
    state: { ...hidden, hostsResident: false, yieldHidden: true },
    ops: ["workspaces", "level", "present"],
  },
  {
    said: "the overlay is wanted but hidden",
    state: hidden,
    ops: ["workspaces", "level", "present"],
  },
  {
    said: "an overlay with nothing on it stays hidden",
    state: { ...hidden, hostsResident: false },
    ops: ["workspaces", "level"],
  },
  {
    said: "the overlay waits behind setup",
    state: { ...hidden, firstRunPending: true },
    ops: ["workspaces", "level"],
  },
  {
    said: "presenting leaves the show to the presenter",
    state: { ...hidden, reason: "present" },
    ops: ["workspaces", "level"],
  },
  {
    said: "Windows has no Spaces; a frame that drifted is put back",
    state: { ...shown, table: "two-band", bounds: { ...DISPLAY, y: 25 } },
    ops: ["level", "bounds"],
  },
  { said: "a closed window", state: { ...shown, exists: false }, ops: [] },
])("$said", ({ state, ops }) => {
  expect(planOverlayLayer(state).map(({ op }) => op)).toEqual(ops);
});
