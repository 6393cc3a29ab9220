import { describe, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { ledger } from "#dev/test-kit/controls.ts";
import { asked, stop } from "#dev/test-kit/question.ts";
import { createTalkEngine, drawing, never, type Reply } from "#dev/test-kit/talk-engine.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { PINNED_REGION_MS } from "./engine.ts";

const shotOf = (id: unknown) => `data:image/jpeg;base64,${String(id)}`;

test("sends the latest exchanges, and none from before an account change", async () => {
  const questions = createQuestions(createTestClock());
  const { engine, calls } = createTalkEngine(["A", "B"], { questions });
  for (const words of ["a", "b"]) await engine.commit(asked(words));
  const inFlight = engine.commit(asked("c"));
  questions.clear();
  await inFlight;
  await engine.commit(asked("d"));
  expect(calls[2]?.prompt?.history?.map(({ content }) => content)).toEqual(["a", "A", "b", "B"]);
  expect(calls[3]?.prompt?.history).toEqual([]);
});

test("a question that interrupts an answer is asked together with what was said until then", async () => {
  const first = asked("Explain Pythagoras");
  const { engine, calls } = createTalkEngine([
    async ({ onToken }) => {
      onToken?.("The hypotenuse is the longest side. It ");
      stop(first); // the user holds the keys again
      throw first.signal.reason;
    },
  ]);
  await expect(engine.commit(first, { intent: "general" })).rejects.toThrow();
  await engine.commit(asked("Which side is that?"), { intent: "general" });
  const history = calls[1]?.prompt?.history?.map(({ content }) => content);
  expect(history).toEqual(["Explain Pythagoras", "The hypotenuse is the longest side. It "]);
});

describe("the screens", () => {
  function twoDisplays({ cursorIsPrimary = true, failing = 0 } = {}, replies: Reply[] = []) {
    const kit = createTalkEngine(replies, {
      listDisplays: () => [
        { id: 7, isCursorDisplay: true, isPrimary: cursorIsPrimary },
        { id: 8, isPrimary: !cursorIsPrimary },
      ],
      captureScreen({ display, meta }) {
        if (display.id === failing) throw new Error("unplugged");
        Object.assign(meta, {
          imageWidth: Number(display.id) * 100,
          imageHeight: 500,
          resizeScale: 2,
        });
        return Promise.resolve(shotOf(display.id));
      },
    });
    kit.engine.startOpenPhase();
    return kit;
  }

  test.each([
    { words: "what is on my screen", widths: [700] },
    { words: "what's on my other monitor", widths: [700, 800] },
  ])("“$words” describes $widths, with one picture", async ({ words, widths }) => {
    const { engine, calls, input } = twoDisplays();
    await engine.commit(asked(words));
    expect(input()?.["screens"]).toEqual(
      widths.map((width) => ({ width, height: 500, ref: width === 700 })),
    );
    expect(calls[0]?.image).toBe(shotOf(7));
  });

  test.each([
    {
      name: "in picture pixels",
      cursorIsPrimary: true,
      age: 0,
      region: { closeUp: false, box: { x: 50, y: 25, x2: 200, y2: 125 } },
    },
    {
      name: "without a box on another display",
      cursorIsPrimary: false,
      age: 0,
      region: { closeUp: false },
    },
    {
      name: "only while it is fresh",
      cursorIsPrimary: true,
      age: PINNED_REGION_MS,
      region: undefined,
    },
  ])("a pinned area goes with one turn, $name", async ({ cursorIsPrimary, age, region }) => {
    const { engine, clock, input } = twoDisplays({ cursorIsPrimary });
    engine.pinRegion(shotOf("crop"), { x: 100, y: 50, w: 300, h: 200 });
    await clock.advance(age);
    await engine.commit(asked("this"));
    await engine.commit(asked("next"));
    expect([input(0)?.["region"], input(1)?.["region"], input(1)?.["screens"]]).toEqual([
      region,
      undefined,
      [],
    ]);
  });

  test("with only another display's picture, nothing is drawn by its coordinates", async () => {
    const reply = `${drawing("[SHAPE:line:1,1;9,9]", "[TARGET:n1:Share]", "[TEXT:5,5:hi]")}There. [POINT:9,9:blob]`;
    const { engine, calls, shows } = twoDisplays({ failing: 7 }, [reply]);
    await engine.commit(asked("x", ledger));
    expect(calls[0]?.image).toBe(shotOf(8));
    expect(shows.map(({ beats }) => beats.map(({ kind }) => kind))).toEqual([
      ["target"],
      ["target"],
    ]);
  });

  test("a question doesn't wait for a picture that is not sent with it", async () => {
    // The clock stands still, so that no time limit ends the wait.
    const { engine, calls } = createTalkEngine([], {
      listDisplays: () => [{ id: 7 }, { id: 8, isCursorDisplay: true }],
      captureScreen: ({ display }) => (display.id === 8 ? Promise.resolve(shotOf(8)) : never()),
    });
    engine.startOpenPhase();
    await engine.commit(asked("What is this?"), { intent: "chat" });
    expect(calls.map(({ image }) => image)).toEqual([shotOf(8)]);
  });
});

describe("a side turn", () => {
  const refusal = (code: string) =>
    Object.assign(new Error("Refused", { cause: new Error("unknown field input.rewriteOther") }), {
      status: 400,
      gateway: { code },
    });

  test("asks again without a field that the gateway does not know, and leaves the hold alone", async () => {
    const { engine, events, input } = createTalkEngine([refusal("invalid_request"), "Shorter."]);
    const box = { x: 1, y: 2, w: 30, h: 40 };
    engine.pinRegion(shotOf("crop"), box);
    expect(await engine.sideTurn(asked("shorten"), { rewriteOther: true })).toEqual({
      raw: "Shorter.",
      other: false,
    });
    expect([input(0)?.["rewriteOther"], input(1)]).toEqual([
      true,
      { words: "shorten", screens: [], scene: "", space: "" },
    ]);
    expect([events, engine.peekRegionBox()]).toEqual([[], box]);
  });

  test("passes any other refusal on", async () => {
    const { engine } = createTalkEngine([refusal("too_long")]);
    await expect(engine.sideTurn(asked("shorten"), { rewriteOther: true })).rejects.toThrow(
      "Refused",
    );
  });
});
