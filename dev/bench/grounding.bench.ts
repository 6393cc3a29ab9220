/**
 * NAME     grounding.bench: describing a full screen to the model, and resolving the elements that it names
 * PURPOSE  The user waits for the description, and each mark of a streamed answer is resolved between two frames.
 * SCOPE    npm run bench -- grounding
 */
import { bench, describe } from "vitest";
import { labelCheckedHit } from "#main/moxel/grounding/label-check/index.ts";
import {
  formatLedger,
  type LedgerTarget,
  requestWords,
  rankControls,
  resolveViaLedger,
  type SceneLedger,
} from "#main/moxel/grounding/scene-ledger/index.ts";

const ROLES = ["AXButton", "AXStaticText", "AXRow", "AXTextField", "AXCheckBox"];
const WORDS = ["Invoice", "reply", "Thursday", "room", "Priya", "chart", "save", "draft", "budget"];
const targets = Array.from({ length: 2000 }, (_, i): LedgerTarget => {
  const label = Array.from({ length: 5 }, (_word, k) => WORDS[(i * (k + 3) + k) % 9]).join(" ");
  return {
    token: `n${i + 1}`,
    key: `key ${i}`,
    role: ROLES[i % ROLES.length] ?? "",
    label: `${label} ${i}`,
    value: i % 3 ? "" : label.repeat(20),
    enabled: i % 7 !== 0,
    win: i % 4,
    bounds: { x: (i * 37) % 1500, y: (i * 53) % 1200, w: 90, h: 24 },
  };
});
const ledger: SceneLedger = {
  targets,
  menus: [],
  viewBox: { x: 0, y: 0, w: 1440, h: 900 },
  cursorPos: { x: 700, y: 400 },
  frame: { resizeScale: 2, displayScale: 2, displayBounds: { x: 0, y: 0 } },
};
const said = "Where do I save the budget chart that I drew for Priya?";

describe("a screen of 2,000 elements, within 16 ms", () => {
  bench("ranked for the model", () => {
    rankControls(ledger, requestWords(said), 0, said);
  });
  bench("written as the scene block", () => {
    formatLedger(ledger, { said });
  });
  bench("a mark resolved and checked against its label", () => {
    const label = "the save draft button";
    labelCheckedHit(resolveViaLedger({ token: "n1999", label }, ledger), label, null, ledger);
  });
});
