/**
 * NAME     controls: the controls of a window, as the answers' marks refer to them
 */
import type {
  LedgerMenu,
  LedgerTarget,
  SceneLedger,
} from "#main/moxel/grounding/scene-ledger/index.ts";

export const control = (
  token: string,
  label: string,
  more: Partial<LedgerTarget> = {},
): LedgerTarget => ({
  token,
  key: label.toLowerCase(),
  role: "AXButton",
  label,
  bounds: { x: 600, y: 300, w: 80, h: 30 },
  ...more,
});

/** A command of a menu that is closed. */
export const menuEntry = (
  token: string,
  path: string,
  more: Partial<LedgerMenu> = {},
): LedgerMenu => ({
  token,
  key: `menu:${path}`,
  kind: "menu",
  path,
  shortcut: "",
  enabled: true,
  bounds: null,
  ...more,
});

export const SHARE = control("n1", "Share");
export const PRINT = control("n2", "Print", { bounds: { x: 600, y: 400, w: 80, h: 30 } });
export const ledger: SceneLedger = {
  targets: [SHARE, PRINT],
  menus: [],
  viewBox: { x: 0, y: 0, w: 1280, h: 800 },
};
