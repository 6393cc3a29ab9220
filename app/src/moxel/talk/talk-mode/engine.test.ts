import { describe, expect, test, vi } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked, stop } from "#dev/test-kit/question.ts";
import { ledger, PRINT, SHARE } from "#dev/test-kit/controls.ts";
import type { GroundTarget } from "#main/moxel/grounding/ax-ground/index.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { RouterModel } from "#main/providers/ixo/index.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { GUIDE_PLAN_DEADLINE_MS, PINNED_REGION_MS } from "./engine.ts";
import { planTypedLesson, TalkMode, type TalkModeDeps, type TalkShow } from "./index.ts";
import { LANDING_READ_TIMEOUT_MS } from "./landing-check.ts";
import { TYPED_PLAN_DEADLINE_MS } from "./typed-plan.ts";

const EVENTS = [
  "plan-line",
  "overlay:show",
  "tts:first",
  "tts:rest",
  "tts:speak",
  "answer:done",
] as const;

const block = (...lines: string[]) => ["```moxel", ...lines, "```", ""].join("\n");
const shotOf = (id: unknown) => `data:image/jpeg;base64,${String(id)}`;
const never = () => new Promise<never>(() => {});

/** Text is streamed in pieces of three characters, so that tags and fences are split. */
type Reply = string | Error | ((params: StreamParams) => Promise<string>);

function setup(replies: Reply[], deps: Partial<TalkModeDeps> = {}) {
  const clock = createTestClock();
  const calls: StreamParams[] = [];
  const provider = {
    async stream(params: StreamParams) {
      calls.push(params);
      const reply = replies.shift() ?? "Fine.";
      if (reply instanceof Error) throw reply;
      if (typeof reply === "function") return reply(params);
      for (const piece of reply.match(/[^]{1,3}/g) ?? []) params.onToken?.(piece);
      return reply;
    },
  };
  const routerModel = { isEnabled: () => false, decideSafe: async () => null };
  const engine = new TalkMode({
    clock,
    secrets: createTestSecrets(),
    provider,
    routerModel,
    readFrontmost: never,
    listDisplays: () => [],
    captureScreen: async () => null,
    ...deps,
  });
  const events: [name: string, payload: unknown][] = [];
  const shows: TalkShow[] = [];
  for (const name of EVENTS) engine.on(name, (payload: unknown) => events.push([name, payload]));
  engine.on("overlay:show", (show) => shows.push(show));
  const names = () => events.map(([name]) => name);
  const input = (call = 0) => calls[call]?.prompt?.input;
  return { engine, clock, provider, calls, events, shows, names, input };
}
const kinds = (show?: TalkShow) => show?.beats.map(({ kind }) => kind);

describe("an answer", () => {
  test("emits the first sentence early, then the rest, then done", async () => {
    const { engine, events } = setup(["[LANG:de]Mir geht es gut. Und dir? [POINT:none]"]);
    await engine.commit(asked("wie geht's"), { intent: "chat" });
    const ahead = "Mir geht es gut.";
    expect(events).toMatchObject([
      ["tts:first", { text: ahead, lang: "de" }],
      ["tts:rest", { text: `${ahead} Und dir?`, ahead, rest: "Und dir?" }],
      ["answer:done", { lint: { ok: true } }],
    ]);
  });

  test.each([
    { intent: "guide", before: "Two things.", mark: "TEXT:5,5:x", said: "Two things." },
    // The mark, and the line with it, are painted only at the end of the reply.
    { intent: "guide", before: "Press it.", mark: "TARGET:n1:Share", said: "Press it." },
    // The first sentence is said while the rest is still being written.
    {
      intent: "general",
      before: "You need two things. Here they are.",
      mark: "TEXT:5,5:x",
      said: "Here they are.",
    },
    // A lesson or a guide may begin with a mark.
    {
      intent: "teach-draw",
      before: "Two things.",
      mark: "TEXT:5,5:x",
      said: "Two things.",
      first: "TEXT:9,9:y",
    },
    {
      intent: "guide-draw",
      before: "Two things.",
      mark: "TEXT:5,5:x",
      said: "Two things.",
      first: "TEXT:9,9:y",
    },
  ])(
    "opens its drawing with “$said”",
    async ({ intent, before, mark, said, first = "STEP:Name" }) => {
      const drawing = block(`[${first}]`, "[NARRATE:Your name.]", `[${mark}]`);
      const { engine, shows } = setup([`[LANG:en]${before}\n${drawing}Done.`]);
      await engine.commit(asked("what do I fill in", ledger), { intent });
      const opening = { text: said, lang: "en" };
      expect([shows[0]?.opening, shows.at(-1)?.opening]).toEqual([opening, opening]);
    },
  );

  test("speaks no secret from the screen, also when the first sentence names it and the rest gives it", async () => {
    const { engine, events } = setup([
      "That is your Wi-Fi password. It is **hunter2**. [POINT:none]",
      "The Wi-Fi password is `hunter2`. [POINT:none]",
    ]);
    await engine.commit(asked("what is that"), { intent: "chat" });
    await engine.commit(asked("read it"), { intent: "general" });
    const said = events.filter(([name]) => name.startsWith("tts:"));
    expect(said.map(([name]) => name)).toEqual(["tts:first", "tts:rest", "tts:speak"]);
    expect(JSON.stringify(said)).not.toContain("hunter2");
  });

  test("never speaks a claimed action, and reports the claim and the task", async () => {
    const { engine, events } = setup([
      "I've opened Safari for you. It is a browser. [TASK:open Safari] [POINT:none]",
    ]);
    const result = await engine.commit(asked("safari"), { intent: "general" });
    expect(events[0]).toEqual(["tts:speak", { text: "It is a browser.", lang: null }]);
    expect(result).toMatchObject({ claimed: true, task: "open Safari" });
  });

  test("shows every step of a lesson that the output limit cut off", async () => {
    const lesson = "```moxel\n[STEP:One]\n[NARRATE:A.]\n[STEP:Two]\n[NARRATE:B.]\n[NARRATE:And n";
    const { engine, shows } = setup([lesson]);
    await engine.commit(asked("explain"), { intent: "teach-draw" });
    expect(kinds(shows.at(-1))).toEqual(["step", "narrate", "step", "narrate"]);
  });

  test("paints each line with its mark, and counts them in the final scene", async () => {
    const script = block(
      "[STEP:One]",
      "[MSG:Here]",
      "[NARRATE:Look.]",
      "[NARRATE:I clicked it.]",
      "[TARGET:n1:Share]",
      "[STEP:Two]",
      "[LANG:fr]",
      "[NARRATE:Voilà.]",
    );
    const { engine, shows, events } = setup([script]);
    const question = asked("x", ledger);
    question.lineLanguage = "es";
    await engine.commit(question, { intent: "guide", asked: "ring" });
    expect(shows.slice(0, -1)).toMatchObject([
      {
        beats: [
          { text: "Look.", lang: "es" },
          { grounded: true, bounds: SHARE.bounds },
        ],
        append: false,
        streamed: true,
        lane: "guide",
        asked: "ring",
      },
    ]);
    const final = shows.at(-1);
    expect(kinds(final)).toEqual(["step", "narrate", "target", "msg", "step", "narrate"]);
    expect([final?.paintedCount, final?.streamed, final?.beats.at(-1)]).toEqual([
      2,
      undefined,
      { kind: "narrate", text: "Voilà.", lang: "fr" },
    ]);
    expect(events.at(-1)).toMatchObject(["answer:done", { said: "Look. Voilà.", spoken: "none" }]);
  });

  test("paints nothing early after a withheld mark, nor its line", async () => {
    const script = block("[NARRATE:Here.]", "[TARGET:n1:Delete slider]", "[TEXT:5,5:hi]");
    const { engine, shows } = setup([script]);
    await engine.commit(asked("x", ledger));
    expect(shows).toMatchObject([
      {
        paintedCount: 0,
        beats: [{ kind: "narrate" }, { withheld: "label-not-token" }, { kind: "text" }],
      },
    ]);
  });

  test("keeps the streamed ink of a reply that was cut off inside its block", async () => {
    const { engine, shows, names } = setup(["```moxel\n[TEXT:5,5:hi]\n[SHAPE:li"]);
    await engine.commit(asked("x"));
    expect(shows.at(-1)).toMatchObject({ paintedCount: 1, beats: [{ text: "hi" }] });
    expect(names()).not.toContain("tts:speak");
  });

  test("emits and remembers nothing after a cancel, even if the provider resolves", async () => {
    const question = asked("x");
    const late: Reply = async ({ onToken }) => {
      stop(question);
      onToken?.(block("[TEXT:5,5:hi]"));
      return "Partial.";
    };
    const { engine, events, calls } = setup([late]);
    await expect(engine.commit(question)).rejects.toMatchObject({
      name: "AbortError",
    });
    expect(events).toEqual([]);
    await engine.commit(asked("y"));
    expect(calls[1]?.prompt?.history).toEqual([]);
  });

  test("fails when the model says nothing at all, so that the user is told", async () => {
    const { engine, events } = setup(["", ""]);
    await expect(engine.commit(asked("x"), { intent: "chat" })).rejects.toThrow("empty");
    expect(events).toEqual([]);
    // A rewrite has a line of its own for it.
    await expect(engine.commit(asked("x"), { quiet: true })).resolves.toMatchObject({ raw: "" });
  });

  test("sends the latest exchanges, and none from before an account change", async () => {
    const questions = createQuestions(createTestClock());
    const { engine, calls } = setup(["A", "B"], { questions });
    for (const words of ["a", "b"]) await engine.commit(asked(words));
    const inFlight = engine.commit(asked("c"));
    questions.clear();
    await inFlight;
    await engine.commit(asked("d"));
    expect(calls[2]?.prompt?.history?.map(({ content }) => content)).toEqual(["a", "A", "b", "B"]);
    expect(calls[3]?.prompt?.history).toEqual([]);
  });
});

describe("a plan", () => {
  const guide = { intent: "guide", guideSplit: true };

  test("is emitted line by line, outlines step 1, and goes to the drawing call", async () => {
    const { engine, events, calls, input } = setup([
      "[LANG:en]Two presses.\n1. Press Share {n1}\n2. Print {n2}",
    ]);
    const question = asked("share it", ledger);
    question.systemInput = { account: {}, skills: { app: { bundle: "charts" } } };
    await engine.commit(question, guide);
    expect(events.slice(0, 4)).toMatchObject([
      ["plan-line", { text: "Two presses.", kind: "guide", lang: "en" }],
      ["plan-line", { text: "1. Press Share {n1}" }],
      ["overlay:show", { beats: [{ key: "share", provisional: true }], streamed: true }],
      ["plan-line", { text: "2. Print {n2}" }],
    ]);
    expect(Object.keys(input(0) ?? {})).toEqual([
      "kind",
      "words",
      "screens",
      "scene",
      "space",
      "app",
    ]);
    expect(calls[1]).toMatchObject({ intent: "guide-draw", effort: "low" });
    expect(input(1)?.["plan"]).toMatch(/^Two presses/);
    expect(events.at(-1)).toMatchObject(["answer:done", { said: "Two presses.\n\nFine." }]);
  });

  test.each([
    { name: "fails", plan: new Error("outage") },
    { name: "is empty", plan: "[LANG:en]\n" },
  ])("that $name leaves one lesson call, which names no effort", async ({ plan }) => {
    const { engine, calls, names } = setup([plan]);
    await engine.commit(asked("x"), { intent: "teach", planSplit: true });
    expect([calls[1]?.intent, calls[1]?.effort]).toEqual(["teach", undefined]);
    expect(names()).toEqual(["tts:speak", "answer:done"]);
  });

  test("that is late is cancelled, and its later lines are dropped", async () => {
    const { engine, clock, calls, names } = setup([never]);
    const turn = engine.commit(asked("x", ledger), guide);
    await vi.waitUntil(() => calls.length === 1, { interval: 1 });
    await clock.advance(GUIDE_PLAN_DEADLINE_MS);
    await turn;
    calls[0]?.onToken?.("Too late.\n");
    expect([calls[0]?.signal?.aborted, calls[1]?.intent]).toEqual([true, "guide"]);
    expect(names()).not.toContain("plan-line");
  });

  test("is not made for a guide without a scene", async () => {
    const { engine, calls } = setup([]);
    await engine.commit(asked("x"), guide);
    expect(calls.map(({ prompt }) => prompt?.id)).toEqual(["talk.turn"]);
  });

  test("of a typed lesson selects the drawing call, unless it is late", async () => {
    const { provider, clock } = setup(["ROOM\n1. Draw it", never]);
    const lesson = { question: asked("x"), image: null, context: "" };
    const plan = () =>
      planTypedLesson(provider, lesson, { clock, stripRoom: (text) => text.replace("ROOM", "") });
    expect(await plan()).toMatchObject({ intent: "teach-draw", plan: "1. Draw it" });
    const late = plan();
    await clock.advance(TYPED_PLAN_DEADLINE_MS);
    expect(await late).toEqual({ intent: "teach", effort: "low", meterFeature: null, plan: "" });
  });
});

describe("the screens", () => {
  function twoDisplays({ cursorIsPrimary = true, failing = 0 } = {}, replies: Reply[] = []) {
    const kit = setup(replies, {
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
    const reply = `${block("[SHAPE:line:1,1;9,9]", "[TARGET:n1:Share]", "[TEXT:5,5:hi]")}There. [POINT:9,9:blob]`;
    const { engine, calls, shows } = twoDisplays({ failing: 7 }, [reply]);
    await engine.commit(asked("x", ledger));
    expect(calls[0]?.image).toBe(shotOf(8));
    expect(shows.map(kinds)).toEqual([["target"], ["target"]]);
  });
});

describe("the closing point", () => {
  const REPLY = "Here it is. [POINT:1,1:Share]";
  function landing(
    read: () => Promise<{ targets: GroundTarget[] }>,
    probability: number | null,
    reply = REPLY,
  ) {
    const answers = { present: { probability } };
    const decideSafe = vi.fn<RouterModel["decideSafe"]>();
    decideSafe.mockResolvedValue(probability === null ? null : ({ answers } as never));
    return {
      ...setup([reply], {
        readFrontmost: read,
        routerModel: { isEnabled: () => true, decideSafe },
      }),
      decideSafe,
    };
  }
  const ringed = { grounded: true, x: 640, y: 315, groundMatch: "exact", key: "share" };

  test.each([
    { name: "stands unasked while its element is there", targets: [SHARE], presence: 0, asks: 0 },
    { name: "stands when the read is empty", targets: [], presence: 0, asks: 0 },
    { name: "stands at the presence floor", targets: [PRINT], presence: 0.4, asks: 1 },
    { name: "stands when no decision arrives", targets: [PRINT], presence: null, asks: 1 },
  ])("$name", async ({ targets, presence, asks }) => {
    const { engine, decideSafe } = landing(async () => ({ targets }), presence);
    expect((await engine.commit(asked("where is share", ledger))).beats).toMatchObject([ringed]);
    expect(decideSafe).toHaveBeenCalledTimes(asks);
  });

  test("loses its place under the floor, and the answer is still spoken", async () => {
    const { engine, names } = landing(async () => ({ targets: [PRINT] }), 0.39);
    const { beats } = await engine.commit(asked("where is share", ledger));
    expect(beats).toEqual([
      { kind: "point", label: "Share", none: true, grounded: false, landingVeto: "ixo-absent" },
    ]);
    expect(names()).toContain("tts:speak");
  });

  test.each([false, true])("with a read that hangs, cancelled meanwhile: %s", async (cancels) => {
    const read = vi.fn(never);
    const question = asked("x", ledger);
    const { engine, clock } = landing(read, 0);
    const outcome = engine.commit(question).catch((error: unknown) => error);
    await vi.waitUntil(() => read.mock.calls.length > 0, { interval: 1 });
    if (cancels) stop(question);
    await clock.advance(LANDING_READ_TIMEOUT_MS);
    expect(await outcome).toMatchObject(cancels ? { name: "AbortError" } : { beats: [ringed] });
  });

  test("is dropped when it is a substitute for what was asked", async () => {
    const { engine, shows } = setup([
      "There is no export button, the closest is Share. [POINT:1,1:Share]",
    ]);
    await engine.commit(asked("where is export", ledger));
    expect(shows).toEqual([]);
  });
});

describe("a side turn", () => {
  const refusal = (code: string) =>
    Object.assign(new Error("Refused", { cause: new Error("unknown field input.rewriteOther") }), {
      status: 400,
      gateway: { code },
    });

  test("asks again without a field that the gateway does not know, and leaves the hold alone", async () => {
    const { engine, events, input } = setup([refusal("invalid_request"), "Shorter."]);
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
    const { engine } = setup([refusal("too_long")]);
    await expect(engine.sideTurn(asked("shorten"), { rewriteOther: true })).rejects.toThrow(
      "Refused",
    );
  });
});
