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

function setUp({ speaks = false } = {}) {
  const showTypedScene = vi.fn();
  const play = vi.fn();
  const deliver = createTypedDelivery({
    turn: createTurnState(),
    voice: { play },
    showTypedScene,
    asked: () => ({ words: "Where is Share?", ledger }),
    ttsWillSpeak: () => speaks,
    languageOf: async (_text, tag) => (typeof tag === "string" ? tag : "en"),
  });
  return { deliver, showTypedScene, play };
}

test.each([
  { where: "in its drawing", text: "```moxel\n[TARGET:n1:Share]\n```\nIt is at the top." },
  { where: "at its end", text: "It is at the top. [TARGET:n1:Share]" },
])("a typed answer's mark is drawn if it stands $where", async ({ text }) => {
  const { deliver, showTypedScene } = setUp();
  deliver({ text });
  await expect.poll(() => showTypedScene.mock.calls).toHaveLength(1);
  expect(showTypedScene.mock.calls[0]?.[0]).toMatchObject([{ kind: "target", key: "share" }]);
});

test("the prose of a typed lesson is said after its drawing, all in the language of the answer", async () => {
  const { deliver, showTypedScene, play } = setUp({ speaks: true });
  const steps = "[NARRATE:Haz clic en Archivo.]\n[SHAPE:rect:300,300;500,360:coral:]";
  deliver({ text: `[LANG:es]\n\`\`\`moxel\n${steps}\n\`\`\`\nAquí tienes los pasos.` });
  await expect.poll(() => showTypedScene.mock.calls).toHaveLength(2);
  expect(showTypedScene.mock.calls).toMatchObject([
    [[{ kind: "narrate", text: "Haz clic en Archivo.", lang: "es" }, { kind: "shape" }], {}],
    [[{ kind: "narrate", text: "Aquí tienes los pasos.", lang: "es" }], { append: true }],
  ]);
  expect(play).not.toHaveBeenCalled();
});
