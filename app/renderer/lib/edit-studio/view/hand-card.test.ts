import { expect, test } from "vitest";
import { hands, made, MODEL } from "#dev/test-kit/studio-view.ts";
import type { Reached } from "./index.ts";

test("Tab goes to the item that was reached last, until the picture shows another", () => {
  const stops = (reached: Reached, frame: number) =>
    made({ hands: hands({ reached }), frame }).tracks.flatMap(({ stop }) => stop ?? []);
  const reached = { video: { id: "c1", frame: 200 } };
  expect(stops({}, 0)).toEqual(["tl.caption-1", "tl.clip-0"]);
  expect(stops(reached, 200)).toEqual(["tl.caption-1", "tl.c1"]);
  expect(stops(reached, 201)).toEqual(["tl.caption-1", "tl.clip-0"]);
});

test("the timeline's items are named for screen readers", () => {
  const names = made({ hands: hands({}) }).tracks.flatMap(({ items = [] }) =>
    items.map(({ name }) => name),
  );
  expect(names).toEqual(["Caption: Like glass", "Clip 1, 0:00 to 0:20", "Cut, a pause at 0:20"]);
});

test("the chosen item's card offers what can be done with it now", () => {
  const cut = (keep: boolean) =>
    made({
      hands: hands({
        select: "c1",
        stateOf: () => ({ kind: "cut", kinds: ["pause"], keep, can: { "bring-back": true } }),
      }),
    }).card;
  expect(cut(true)).toMatchObject({
    id: "hand-cut",
    stops: ["hand.bring-back"],
    hand: { rows: [{ label: "A pause" }] },
  });
  expect(cut(false)).toMatchObject({ stops: [] });
  const locked = made({
    hands: hands({
      full: true,
      select: "caption-1",
      stateOf: () => ({ kind: "caption", words: "Like glass", editable: false }),
    }),
  }).card;
  expect(locked).toMatchObject({
    stops: [],
    hand: {
      rows: [
        {
          line: "That’s all one version can take. Make it before you change more",
          field: { value: "Like glass", disabled: true },
        },
      ],
    },
  });

  const fixed = { model: { ...MODEL, editable: false }, select: "c1" };
  expect(made({ hands: hands(fixed) }).card.kind).toBe("overview");
  const history = { back: null, forward: { version: 2 } };
  expect(made({ hands: hands(fixed), history }).card).toMatchObject({
    kind: "hand",
    line: "Only the newest version can be changed by hand. Redo goes back to it",
    hand: null,
  });
  expect(made({ hands: hands({ ...fixed, omitted: "size" }) }).card).toMatchObject({
    kind: "hand",
    hand: null,
  });
});

test.each([
  { refused: "count", line: "Keep the same number of words" },
  { refused: "long", line: "One of these words is too long" },
  {
    refused: "busy",
    line: "Another of your changes uses one of these words. Make the version first",
  },
] as const)("a caption's words that are refused say why: $refused", ({ refused, line }) => {
  const select = "caption-1";
  const stateOf = () => ({ kind: "caption", words: "Like glass", editable: true }) as const;
  const { card } = made({ hands: hands({ select, stateOf, words: "Like grass", refused }) });
  expect(card).toMatchObject({ hand: { rows: [{ line, field: { invalid: true } }] } });
});

test("nothing is changed by hand while another change is made", () => {
  const can = { earlier: true, later: true };
  const stateOf = () => ({ kind: "punch", can }) as const;
  const ask = { busy: true, asked: false, change: "making" } as const;
  expect(made({ ask, hands: hands({ select: "c1", stateOf }) }).card).toMatchObject({
    hand: {
      rows: [
        { line: "Moxel is making your change…", buttons: [{ disabled: true }, { disabled: true }] },
      ],
    },
  });
});

test("changes made by hand wait for the next version, and hold an ask", () => {
  const { hand, header } = made({ hands: hands({ count: 2 }) });
  expect(hand).toMatchObject({
    words: "2 changes",
    make: { label: "Make version 3", disabled: false },
  });
  expect(header.ask).toMatchObject({ busy: false, why: expect.any(String) });
  expect(made({ hands: hands({ count: 2, sending: true }) }).hand).toMatchObject({
    discard: { disabled: true },
    make: { disabled: true },
  });
});
