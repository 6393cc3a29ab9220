/*
 * Draws the character from its markup and tests its geometry and recolouring as the browser
 * renders them. The geometry tests share one method: a point in a part's own frame is mapped to
 * the screen and back into glyph units, then compared with the rig's constants. Drawings stay in
 * the page after their test, so each needs its own uid to keep gradient ids apart.
 */
import { expect, test } from "vitest";
import "./moxel.css";
import {
  applySkin,
  markup,
  MOXEL_GLYPH_VB,
  MOXEL_NIB,
  MOXEL_RIG,
  MOXEL_WRITE_RIG,
  moxelSkinPalette,
  RIG_GROUPS,
} from "./index.ts";

function draw(options: Parameters<typeof markup>[0], className = ""): HTMLElement {
  const holder = document.createElement("div");
  holder.className = className;
  holder.innerHTML = markup({ pencil: true, ...options });
  document.body.append(holder);
  return holder;
}
function one(root: ParentNode, selector: string): SVGGraphicsElement {
  const found = root.querySelector(selector);
  if (!(found instanceof SVGGraphicsElement)) throw new Error(`no ${selector}`);
  return found;
}

/** Where a point of a part's own frame lies in Moxel's drawing, as the page shows it. */
function shown(root: ParentNode, selector: string, x: number, y: number) {
  const svg = one(root, "svg");
  const frame = one(root, selector).getScreenCTM();
  const place = new DOMPoint(x, y).matrixTransform(frame ?? undefined);
  const { left, top, width } = svg.getBoundingClientRect();
  // Screen pixels per glyph unit. The width serves both axes, which holds while the drawing is
  // scaled evenly.
  const k = width / MOXEL_GLYPH_VB.w;
  return { x: (place.x - left) / k + MOXEL_GLYPH_VB.x, y: (place.y - top) / k + MOXEL_GLYPH_VB.y };
}

test("every part turns about its pivot", () => {
  const root = draw({ uid: "pivots" });
  for (const [pivot, groups] of Object.entries(RIG_GROUPS)) {
    const at = Reflect.get(MOXEL_RIG, pivot) as { x: number; y: number };
    for (const group of groups) {
      const part = one(root, `.moxel-${group}`);
      part.style.transition = "none";
      // With a transition running, the matrix would be read before the turn was complete.
      part.style.transform = "rotate(70deg)";
      // A rotation leaves only its own centre in place, so the pivot keeps its coordinates only if
      // the part turns about it.
      const turned = shown(root, `.moxel-${group}`, at.x, at.y);
      // Cleared before the next group is measured, since a turned ancestor would move that one
      // too.
      part.style.transform = "";
      expect(turned.x, group).toBeCloseTo(at.x, 1);
      expect(turned.y, group).toBeCloseTo(at.y, 1);
    }
  }
});

test("with the pencil out to draw, its tip is the nib", async () => {
  const root = draw({ uid: "nib", size: 324 }, "moxel-point-cursor moxel-point-cursor--drawing");
  // The tip is measured at its final place, so everything moving must finish first. An endless
  // animation here would never resolve.
  await Promise.all(root.getAnimations({ subtree: true }).map((it) => it.finished));
  const tip = shown(root, ".moxel-pencil-rig", 3, 31.0172);
  expect(tip.x).toBeCloseTo(MOXEL_NIB.x, 2);
  expect(tip.y).toBeCloseTo(MOXEL_NIB.y, 2);
  expect(getComputedStyle(one(root, ".moxel-pencil-w")).opacity).toBe("0");
});

test("the writing pencil points down and to the left of Moxel's fist", () => {
  const root = draw({ uid: "write" }, "moxel-point-cursor moxel-point-cursor--writing");
  const tip = shown(root, ".moxel-pencil-w-rig", 3, 10 + MOXEL_WRITE_RIG.pencil);
  expect(tip.x).toBeLessThan(MOXEL_WRITE_RIG.grip.x - 10);
  // In SVG y grows downwards, so a larger y is lower.
  expect(tip.y).toBeGreaterThan(MOXEL_WRITE_RIG.grip.y + 10);
});

test("a new skin colours Moxel's clay in place and leaves kept drawings alone", () => {
  const [character, friend] = [draw({ uid: "main" }), draw({ uid: "friend", skin: "yellow" })];
  const before = friend.innerHTML;
  const drawing = character.firstElementChild;
  const lit = one(character, ".moxel-eyes").innerHTML;
  // The whole document is searched, including drawings left by earlier tests, so the count has a
  // lower bound and no exact value. The null shows that empty entries in the keep list are
  // ignored.
  expect(applySkin(document, "coral", { keep: [friend, null] })).toBeGreaterThanOrEqual(1);
  const colors = [...character.querySelectorAll("#mox-shell-main stop")].map((it) =>
    it.getAttribute("stop-color"),
  );
  const { shell, nubR } = moxelSkinPalette("coral");
  expect(colors).toEqual([...shell]);
  expect(one(character, ".moxel-nub-r rect").getAttribute("fill")).toBe(nubR);
  expect(one(character, ".moxel-eyes").innerHTML).toBe(lit);
  // The same node must remain, because replacing the drawing would restart its animations.
  expect(character.firstElementChild).toBe(drawing);
  expect(friend.innerHTML).toBe(before);
  expect(applySkin(null, "coral")).toBe(0);
});
