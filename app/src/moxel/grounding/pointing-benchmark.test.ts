/*
 * Four requests recorded against one scene fix how many hits each way of pointing gets, and an
 * empty corpus fixes the zero case.
 */
import { expect, test } from "vitest";
import { appScene } from "#dev/test-kit/agent/app-scene.ts";
import { scoreCorpus } from "./pointing-benchmark.ts";

test("on a recorded window, name matching finds what an imprecise vision point misses", () => {
  const { targets: axTargets } = appScene("Accounts");
  const boundsOf = (name: string) => {
    const found = axTargets.find(({ label }) => label === name)?.bounds;
    if (!found) throw new Error(`no ${name}`);
    return found;
  };
  // Six units up and left of the corner: outside the box at zero tolerance, inside once the box is
  // grown by 6.
  const beside = (name: string) => ({ x: boundsOf(name).x - 6, y: boundsOf(name).y - 6 });
  const [save, cancel] = [boundsOf("Save"), boundsOf("Cancel")];
  const corpus = [
    { visionPoint: beside("Save"), requestLabel: "the Save button", axTargets, expected: save },
    {
      visionPoint: beside("Cancel"),
      requestLabel: "Cancel",
      axTargets,
      expected: cancel,
      tolerancePx: 6,
    },
    // no element has that name: the model's own point and box are all there is
    {
      visionPoint: beside("Save"),
      requestLabel: "the picture",
      axTargets,
      visionBbox: save,
      expected: save,
    },
    { visionPoint: beside("Save"), requestLabel: "the picture", axTargets, expected: save },
  ];
  // Vision hits only Cancel, whose tolerance covers the offset. The hybrid adds the third case
  // through the centre of its vision box; the fourth has neither a name nor a box to go by.
  expect(scoreCorpus(corpus)).toEqual({
    ax: { hits: 2, total: 4, accuracy: 0.5 },
    vision: { hits: 1, total: 4, accuracy: 0.25 },
    hybrid: { hits: 3, total: 4, accuracy: 0.75 },
  });
  expect(scoreCorpus([]).ax).toEqual({ hits: 0, total: 0, accuracy: 0 });
});
