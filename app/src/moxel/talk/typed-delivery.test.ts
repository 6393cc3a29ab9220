import { expect, test, vi } from "vitest";
import { ledger } from "#dev/test-kit/controls.ts";
import { createTurnState } from "./turn-state.ts";
import { createTypedDelivery } from "./typed-delivery.ts";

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

test("a typed lesson or guide says its prose in the order in which it was written, in one language", async () => {
  const { deliver, showTypedScene, play } = setUp({ speaks: true });
  const steps = "[STEP:Archivo]\n[NARRATE:Haz clic en Archivo.]\n[TARGET:n1:Share]";
  deliver({
    text: `[LANG:es]Son dos pasos.\n\`\`\`moxel\n${steps}\n\`\`\`\n¡Listo!`,
    lane: "guide",
  });
  await expect.poll(() => showTypedScene.mock.calls).toHaveLength(2);
  const line = (text: string) => ({ kind: "narrate", text, lang: "es" });
  const [first, last] = [[line("Son dos pasos."), line("Haz clic en Archivo.")], [line("¡Listo!")]];
  expect(showTypedScene.mock.calls).toMatchObject([
    [[{ kind: "step" }, ...first, { kind: "target" }], { lane: "guide" }],
    [last, { append: true }],
  ]);
  expect(play).not.toHaveBeenCalled();
});

test("a typed lesson whose drawing begins with a shape still says its first sentence first", async () => {
  const { deliver, showTypedScene } = setUp({ speaks: true });
  const script = "[SHAPE:circle:200,200;240,200:Sun]\n[NARRATE:Light falls on the leaf.]";
  deliver({
    text: `[LANG:en]Here is how plants eat.\n\`\`\`moxel\n${script}\n\`\`\`\nThat is all.`,
    lane: "teach",
  });
  await expect.poll(() => showTypedScene.mock.calls).toHaveLength(2);
  const beats = showTypedScene.mock.calls.flatMap(([scene]) => scene);
  const said = beats.filter(({ kind }) => kind === "narrate").map(({ text }) => text);
  expect(said).toEqual(["Here is how plants eat.", "Light falls on the leaf.", "That is all."]);
});
