import { beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import "../../lib/moxel/character/moxel.css";
import "../overlay.css";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { startScenes } from "../intake/index.ts";
import { page } from "../page-state.ts";
import { startPen } from "../pen/index.ts";
import { startLifeTeaching } from "./index.ts";

let main: OverlayBridge;

useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1200, 800);
  document.body.innerHTML =
    '<style>* { transition: none !important }</style><div id="overlay-root"></div>';
  main = openOverlayBridge();
  for (const start of [startScenes, startLifeTeaching, startPen]) start();
});

/** How much of the note's first and last letter can be seen. */
function ends(): { first: boolean; last: boolean } | null {
  const run = document.querySelector<SVGTextElement>(".moxel-glyph-run");
  const opening = document.querySelector<SVGRectElement>("clipPath[id^=moxel-ink] rect");
  if (!run || !opening) return null;
  const { x, width } = opening.getBBox();
  const isSeen = ({ x: left, width: wide }: DOMRect) => {
    const middle = left + wide / 2;
    return middle > x && middle < x + width;
  };
  return {
    first: isSeen(run.getExtentOfChar(0)),
    last: isSeen(run.getExtentOfChar(run.getNumberOfChars() - 1)),
  };
}

test.each(["三平方 の定理", "למשולש יש שלוש צלעות", "المثلث له ثلاثة أضلاع"])(
  "“%s” is written from its first word to its last",
  async (text) => {
    const beats = [{ kind: "text", x: 600, y: 600, text } as const];
    main.push("overlay:resident-life", { on: false });
    main.push("overlay:show", {
      beats,
      viewBox: { w: 2400, h: 1600 },
      lane: "teach",
      spoken: true,
    });
    const begun: (keyof NonNullable<ReturnType<typeof ends>>)[] = [];
    for (let tail; tail !== page.teachQueue;) {
      tail = page.teachQueue;
      const job = { isOver: false };
      void tail.then(() => (job.isOver = true));
      while (!job.isOver) {
        await elapse(48);
        const seen = ends();
        for (const end of ["first", "last"] as const)
          if (seen?.[end] && !begun.includes(end)) begun.push(end);
      }
    }
    main.push("overlay:clear", undefined);
    await elapse(300);
    expect(begun).toEqual(["first", "last"]);
  },
);
