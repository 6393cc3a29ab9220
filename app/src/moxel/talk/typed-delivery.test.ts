import { expect, test, vi } from "vitest";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { createTurnState } from "./turn-state.ts";
import { createTypedDelivery } from "./typed-delivery.ts";

const share = {
  token: "n1",
  key: "share",
  role: "AXButton",
  label: "Share",
  bounds: { x: 600, y: 50, w: 100, h: 20 },
};
const ledger: SceneLedger = {
  viewBox: { x: 0, y: 0, w: 1280, h: 800 },
  targets: [share],
  menus: [],
};

test.each([
  { where: "in its drawing", text: "```moxel\n[TARGET:n1:Share]\n```\nIt is at the top." },
  { where: "at its end", text: "It is at the top. [TARGET:n1:Share]" },
])("a typed answer's mark is drawn if it stands $where", async ({ text }) => {
  const showTypedScene = vi.fn();
  const deliver = createTypedDelivery({
    turn: createTurnState(),
    voice: { play: vi.fn() },
    showTypedScene,
    asked: () => ({ words: "Where is Share?", ledger }),
    ttsWillSpeak: () => false,
    languageOf: async () => "en",
  });
  deliver({ text });
  await expect.poll(() => showTypedScene.mock.calls).toHaveLength(1);
  expect(showTypedScene.mock.calls[0]?.[0]).toMatchObject([{ kind: "target", key: "share" }]);
});
