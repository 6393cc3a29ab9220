import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

test("a short English sentence after German ones is not tidied as German", async () => {
  const speaker = { language: "de" };
  const it = dictateInto("|", speaker);
  for (let said = 0; said < 3; said++)
    await it.hold("ich komme heute etwas später weil der Zug in Köln noch steht");
  speaker.language = "en";
  await it.hold("see you all tomorrow");
  expect(it.asked.map(({ input }) => input["language"])).toEqual(["de", "de", "de", "en"]);
});
