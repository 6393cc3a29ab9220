/**
 * NAME     apply-skin: recolours him where he stands
 * PURPOSE  a new colour reaches every drawing on a page without disturbing what he is doing or holding
 * SCOPE    applySkin
 * NOTES    the page's elements are described by what is used of them, so that the main process can load this library too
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

/** How many drawings changed colour. What lies inside a kept element is left as it is. */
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
