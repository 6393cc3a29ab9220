import { expect, test } from "vitest";
import { createRegionAsk } from "./region-ask.ts";

const box = { x: 10, y: 20, w: 300, h: 200 };

test("an area marked during an answer waits for its own turn and is sent with no other", async () => {
  let busy = true;
  const turns: (string | null)[] = [];
  const begin = () => void turns.push(region.take()?.picture ?? null);
  const region = createRegionAsk({
    isBusy: () => busy,
    answer: async () => begin(),
    displayId: () => 1,
    shrink: (picture) => picture,
  });
  region.pin("chart", box);
  await region.ask();
  begin(); // a question that was typed earlier goes first
  busy = false;
  region.next();
  begin();
  region.next();
  expect(turns).toEqual([null, "chart", null]);

  region.pin("form", box);
  region.unpin();
  await region.ask();
  expect(turns).toHaveLength(3);
});
