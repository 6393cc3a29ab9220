import { expect, test } from "vitest";
import { finalCutOnly, resolveVideoOptions, type VideoOptions } from "./index.ts";

const options = (chosen: Partial<VideoOptions>) => ({ ...resolveVideoOptions(""), ...chosen });

test("what an edit leaves out depends on the editor", () => {
  const chosen = options({ look: "steel", captionsOnly: true });
  expect(finalCutOnly("finalcut", chosen)).toEqual([]);
  expect(finalCutOnly("resolve", chosen)).toEqual(["Final Cut's own effects"]);
  const patched = { patchMode: true, revision: 2 };
  expect(finalCutOnly("resolve", chosen, patched)).toContain(
    "changes patched into your own project",
  );
  expect(finalCutOnly("premiere", options({ look: "steel" }))).toMatchObject([
    { what: "the film look" },
  ]);
});
