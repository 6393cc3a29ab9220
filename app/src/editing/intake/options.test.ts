import { expect, test } from "vitest";
import { defaultSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { clips } from "#page/lib/edit-studio/sections/clips.ts";
import { studioOptions } from "./options.ts";

test.each([
  {
    words: "edit my video with a lower third",
    field: "texts",
    value: [{ kind: "lower-third", text: "Ann Lee", fromS: 1, toS: 5 }],
  },
  { words: "edit my video with sound effects", field: "sound.effects", value: "punch-ins" },
])("$words: once it is added in the Edit Studio, it is no longer missing", (asked) => {
  const { words, field, value } = asked;
  const missingIn = (spec: object) => {
    const chosen = studioOptions(spec, { words });
    return chosen.ok ? chosen.options.unsupported.map(({ why }) => why) : chosen.errors;
  };
  expect(missingIn(defaultSpec())).toEqual([expect.stringMatching(/^only the Edit Studio adds/)]);
  expect(missingIn(setField(defaultSpec(), field, value))).toEqual([]);
});

test("“Captions only”, chosen in the Edit Studio, makes no clips and asks for no other cameras", () => {
  const choices = [
    ["outputs.clips.count", 3],
    ["cameras", true],
    ["cut.scope", "captions-only"],
  ] as const;
  const spec = choices.reduce(
    (made, [field, value]) => setField(made, field, value),
    defaultSpec(),
  );
  expect(clips.summary(spec)).toBe("Captions only, nothing cut");
  expect(clips.rows(spec, {}).find(({ id }) => id === "count")?.held).toBeDefined();

  const chosen = studioOptions(spec);
  if (!chosen.ok) return expect.fail(chosen.errors.join());
  expect(chosen.options).toMatchObject({ clips: 0, cameras: false });
  expect(chosen.description).not.toMatch(/shorts|cameras/);
});
