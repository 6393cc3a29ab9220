/**
 * NAME     apply-skin: recolours existing drawings of Moxel
 * PURPOSE  A new skin reaches every drawing on a page without disturbing its animation or what it
 *          holds.
 * SCOPE    applySkin
 * NOTES    DOM elements are typed structurally, so that the main process can also load this
 *          library.
 */
import { moxelSkinPalette } from "./skins.ts";

interface Painted {
  readonly id: string;
  setAttribute(name: string, value: string): void;
  querySelectorAll(selector: string): Iterable<Painted>;
}
interface Searchable {
  querySelectorAll(selector: string): Iterable<Painted>;
}
interface Holder {
  contains(other: unknown): boolean;
}

/** Returns how many drawings changed. Drawings inside a kept element are skipped. */
export function applySkin(
  root: Searchable | null | undefined,
  skin: unknown,
  options: { keep?: Iterable<Holder | null | undefined> } = {},
): number {
  if (typeof root?.querySelectorAll !== "function") return 0;
  const palette = moxelSkinPalette(skin);
  const kept = [...(options.keep ?? [])].filter((it) => typeof it?.contains === "function");
  const find = (selector: string) =>
    [...root.querySelectorAll(selector)].filter((it) => !kept.some((one) => one?.contains(it)));

  const gradients = new Map(find("linearGradient").map((gradient) => [gradient.id, gradient]));
  const recolour = (name: string, uid: string, colors: readonly string[]) => {
    const stops = gradients.get(`mox-${name}-${uid}`)?.querySelectorAll("stop") ?? [];
    [...stops].forEach((stop, i) => {
      const color = colors[i];
      if (color) stop.setAttribute("stop-color", color);
    });
  };
  let count = 0;
  for (const id of gradients.keys()) {
    const uid = /^mox-crown-(.*)$/s.exec(id)?.[1];
    if (uid === undefined) continue;
    recolour("shell", uid, palette.shell);
    recolour("shell-lo", uid, palette.shellLo);
    recolour("limb-l", uid, palette.limbL);
    recolour("limb-r", uid, palette.limbR);
    count++;
  }
  for (const [part, color] of [
    ["nub-l", palette.nubL],
    ["nub-r", palette.nubR],
  ] as const) {
    for (const nub of find(`.moxel-${part}`)) {
      const [shape] = nub.querySelectorAll("rect");
      shape?.setAttribute("fill", color);
    }
  }
  return count;
}
