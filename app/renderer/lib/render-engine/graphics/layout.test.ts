import { expect, test } from "vitest";
import { Node } from "../spec/node.ts";
import { readLook } from "../spec/looks.ts";
import { cueLayout } from "./layout.ts";

const look = readLook(
  new Node({
    font: "Futura",
    face: "Bold",
    size_pct: 7,
    color: "#ffffff",
    place: { edge: "bottom", pct: 10 },
    uppercase: true,
  }),
);
const measure = {
  width: (text: string, _family: string, _face: string, size: number) => text.length * size * 0.5,
  metrics: (_family: string, _face: string, size: number) => ({ ascent: size, descent: 0 }),
};

test.each([
  { text: "Bizi izlediğiniz için teşekkürler", capitals: "BİZİ İZLEDİĞİNİZ İÇİN TEŞEKKÜRLER" },
  { text: "Καλημέρα σε όλους", capitals: "ΚΑΛΗΜΕΡΑ ΣΕ ΟΛΟΥΣ" },
  { text: "Straße nach Gießen", capitals: "STRASSE NACH GIESSEN" },
])("a caption in capitals is spelled as its language does: $text", ({ text, capitals }) => {
  const seq = { start: 0, end: 9 };
  const words = text.split(" ").map((word) => ({ seq, text: word }));
  const { lines, spans } = cueLayout({ text, words }, look, 1920, 1080, measure);
  expect(lines.map((line) => line.text)).toEqual([capitals]);
  expect(spans).not.toContain(null);
});
