import { expect, test } from "vitest";
import { notCarried, resolveVideoOptions, type VideoOptions } from "./index.ts";

const STUDIO = { studio: true };
const options = (chosen: Partial<VideoOptions>) => ({ ...resolveVideoOptions(""), ...chosen });

test.each([
  [
    { animate: "highlight", captions: "clean", burnLang: "de" },
    ["each word highlighted in German"],
  ],
  [{ animate: "highlight", captions: "clean" }, ["each word highlighted"]],
  [{ animate: "highlight", captions: "karaoke" }, []],
  [{ animate: "fill", captionTitle: "finalcut" }, ["each word filling in"]],
  [{ captionTitle: "pack", packItem: 2 }, ["look two of your caption pack"]],
  [{ isolate: true }, ["the voice isolated"]],
])("%j is not carried yet", (chosen, asks) => {
  expect(notCarried(options(chosen)).map(({ ask }) => ask)).toEqual(asks);
});

test("a word list counts as soon as the captions are written anew", () => {
  const listed = { glossary: ["Kåre"], captions: "clean" };
  const asks = (chosen: Partial<VideoOptions>) => notCarried(options(chosen), "finalcut", STUDIO);
  expect(asks(listed)).toMatchObject([{ kind: "caption-glossary" }]);
  expect(asks({ ...listed, languages: ["de"] })).toEqual([]);
});
