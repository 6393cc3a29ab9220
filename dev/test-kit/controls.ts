/**
 * NAME     controls: the controls of a window, as the answers' marks refer to them
 */
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";

const button = (token: string, label: string, y: number) => ({
  token,
  key: label.toLowerCase(),
  role: "AXButton",
  label,
  bounds: { x: 600, y, w: 80, h: 30 },
});

export const SHARE = button("n1", "Share", 300);
export const PRINT = button("n2", "Print", 400);
export const ledger: SceneLedger = {
  targets: [SHARE, PRINT],
  menus: [],
  viewBox: { x: 0, y: 0, w: 1280, h: 800 },
};
