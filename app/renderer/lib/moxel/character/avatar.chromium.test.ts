/*
 * Checks the morphing avatar in a real browser: the first test compares attributes left on the
 * element after a chain of morphs, the second reads the animation that the loaded stylesheet gives
 * each state, mood and bouncing flag.
 */
import { expect, test } from "vitest";
import "./avatar.css";
import { Moxel } from "./avatar.ts";

test("a preset keeps nothing of the one before it but the turn", () => {
  const [avatar, fresh] = [new Moxel(), new Moxel()];
  const turn = () => avatar.el.style.getPropertyValue("--moxel-rotate");
  avatar.morph("arrow", { angle: 90 });
  // "ring" sets fill-rule and "question" sets stroke-linecap, so both must be gone by "check".
  // "spin" is no preset, so the label stays that of "check".
  for (const name of ["ring", "question", "check", "spin"]) avatar.morph(name);
  expect([turn(), avatar.el.ariaLabel]).toEqual(["90deg", "Moxel approving"]);
  expect(avatar.el.innerHTML).not.toMatch(/linecap|evenodd/);
  avatar.morph("idle");
  expect(avatar.el.isEqualNode(fresh.el)).toBe(true);
});

test.each([
  { state: "idle", mood: "confused", bouncing: true, motion: "moxel-bounce 0.6s" },
  { state: "idle", mood: "excited", bouncing: true, motion: "moxel-bounce 0.36s" },
  { state: "idle", mood: "confused", bouncing: false, motion: "moxel-sway 1.4s" },
  { state: "idle", mood: "calm", bouncing: false, motion: "none 0s" },
  { state: "arrow", mood: "excited", bouncing: true, motion: "none 0s" },
])("$state, $mood, bouncing $bouncing: $motion", ({ state, motion, ...options }) => {
  const avatar = new Moxel(options);
  // Styles are computed only for an element in the document.
  document.body.append(avatar.el);
  avatar.morph(state);
  const style = getComputedStyle(avatar.el.firstElementChild ?? avatar.el);
  expect(`${style.animationName} ${style.animationDuration}`).toBe(motion);
  avatar.destroy();
});
