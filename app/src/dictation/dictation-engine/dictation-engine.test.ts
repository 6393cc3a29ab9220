import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { buzz, speak } from "#dev/test-kit/spoken.ts";
import { deferred } from "#main/shared/async.ts";
import type { DictationCommand } from "../dictation-commands.ts";
import { segmentInline } from "../dictation-inline.ts";
import { DictationEngine, type DictationOptions } from "./index.ts";

const FRAME_MS = 30;

/** Creates an engine with a simulated field and a scripted speaker. */
function desk(
  script: (string | number)[],
  more: Partial<DictationOptions> = {},
  voice?: () => Int16Array,
) {
  const field = { value: "Dear Ada, ", cursor: 10, selLength: 0 };
  const clock = createTestClock();
  const spoken = speak(script, voice);
  const seen: string[] = [];
  const commands: DictationCommand[] = [];
  const type = (text: string, erase = 0) => {
    const { value, cursor, selLength } = field;
    const start = cursor - erase;
    Object.assign(field, {
      value: value.slice(0, start) + text + value.slice(cursor + selLength),
      cursor: start + text.length,
      selLength: 0,
    });
    seen.push(field.value);
  };
  const options: DictationOptions = {
    transcribe: async (samples) => spoken.hear(samples),
    cleanup: async (text) => `${text.charAt(0).toUpperCase()}${text.slice(1)}.`,
    inject: async (text) => (type(text), { ok: true }),
    replaceText: async (text, count) => (type(text, count), { ok: true }),
    readContext: async () => ({ ok: true, ...field }),
    execCommand: async (command) => {
      commands.push(command);
      if (command.action === "newline") type("\n");
      return { ok: true };
    },
    ...more,
  };
  const engine = new DictationEngine(options, clock);
  const told: unknown[] = [];
  engine.on("state", ({ phase }) => told.push(phase));
  engine.on("injected", ({ raw }) => told.push(raw));
  engine.on("unwritten", ({ reason }) => told.push({ reason }));
  engine.on("timeout", () => told.push("timeout"));

  /** Feeds `ms` of the script, or all of it. */
  async function hear(ms = Infinity): Promise<void> {
    while (spoken.frames.length > 0 && ms > 0) {
      engine.push(spoken.frames.shift());
      await clock.advance(FRAME_MS);
      ms -= FRAME_MS;
    }
  }
  /** Plays the whole script to one run. */
  async function dictate(): Promise<void> {
    engine.start();
    await hear();
    await engine.stop();
  }
  return { engine, field, clock, seen, commands, told, type, hear, dictate };
}

/** Adds an interim recogniser that returns "plumb" for "plum" until the next word arrives. */
function live(script: (string | number)[], more: Partial<DictationOptions> = {}) {
  const { hear } = speak(script);
  return desk(script, {
    interimReady: () => true,
    transcribeInterim: async (samples) => hear(samples).replace(/\bplum$/, "plumb"),
    ...more,
  });
}

test("types each utterance cleaned and separated from the previous one", async () => {
  const { engine, field, told, dictate } = desk(["hello there", 600, "see you soon", 600, "bye"]);
  await dictate();
  expect(field.value).toBe("Dear Ada, Hello there. See you soon. Bye.");
  expect(told.join(", ")).toBe(
    "listening, recording, listening, hello there, recording, listening, see you soon, recording, idle, bye",
  );
  expect(engine.stop()).toBeUndefined();
});

test("shows provisional text, corrects it in place, then replaces it with the cleaned text", async () => {
  const { field, seen, dictate } = live(["the old plum tree", 600]);
  field.value += "\nYours, Ben";
  await dictate();
  const between = seen.map((value) => value.slice("Dear Ada, ".length, -"\nYours, Ben".length));
  expect(between).toEqual(["the old", "the old plumb", "the old plum tree", "The old plum tree."]);
});

const COUNTED = Array.from({ length: 40 }, (_, i) => `w${i + 1}`);

test("commits the start of a long monologue early and types every word once", async () => {
  const { engine, field, seen, dictate } = live([COUNTED.join(" "), 600], {
    cleanup: async (text) => text,
  });
  const committed: string[] = [];
  engine.on("commit", ({ cleaned }) => committed.push(cleaned));
  await dictate();
  expect(field.value).toBe(`Dear Ada, ${COUNTED.join(" ")}`);
  expect(committed.length).toBeGreaterThan(2);
  // No word that was shown ever disappears.
  expect(seen.filter((value) => !`${field.value} `.startsWith(`${value} `))).toEqual([]);
});

test("transcribes the whole utterance at the end when its commits failed", async () => {
  let refusals = 0;
  const spoken = live([COUNTED.slice(0, 15).join(" "), 600], {
    cleanup: async (text) => text,
    replaceText: async (text, count) => {
      if (text.startsWith("w1 ") && spoken.engine.active && refusals++ < 2) return { ok: false };
      spoken.type(text, count);
      return { ok: true };
    },
  });
  await spoken.dictate();
  expect(refusals).toBeGreaterThan(0);
  expect(spoken.field.value).toBe(`Dear Ada, ${COUNTED.slice(0, 15).join(" ")}`);
});

test("no word is cut in two when somebody speaks for long without a pause", async () => {
  /** For each recording, how many samples it has of each word. */
  const recordings: number[][] = [];
  const words = Array.from({ length: 60 }, (_, i) => `word${i}`);
  const { dictate } = desk(
    [words.join(" "), 600],
    {
      async transcribe(samples) {
        const counts = [0, ...words.map(() => 0)];
        // The low byte of each sample is the number of its word.
        for (const sample of samples) counts[(sample * 32_768) & 0xff]! += 1;
        recordings.push(counts);
        return "words";
      },
    },
    () => buzz(370),
  );
  await dictate();
  const moreThanAFrame = 600;
  const cutWords = words.filter(
    (_, i) => recordings.filter((counts) => (counts[i + 1] ?? 0) >= moreThanAFrame).length > 1,
  );
  expect([recordings.length, cutWords]).toEqual([2, []]);
});

test("stop waits until the last utterance is typed", async () => {
  let hearIt = () => {};
  const { engine, field, hear, clock } = desk(["hello", 600], {
    transcribe: () => new Promise((done) => (hearIt = () => done("hello"))),
  });
  engine.start();
  await hear();
  const finished = engine.stop();
  expect(finished).toBeInstanceOf(Promise);
  await clock.advance(0);
  expect(field.value).toBe("Dear Ada, ");
  hearIt();
  await finished;
  expect(field.value).toBe("Dear Ada, Hello.");
});

test("a tap of the chord types nothing", async () => {
  const { engine, seen, hear } = live(["hello there"]);
  engine.start();
  await hear(240);
  expect(engine.stop({ discard: true })).toBeUndefined();
  expect(seen).toEqual([]);
});

test("erases the provisional text of a segment too short to be speech", async () => {
  const { engine, field, seen, told, clock } = live([], {
    transcribeInterim: async () => "Thank you",
  });
  engine.start();
  for (const level of [...Array<number>(9).fill(3000), ...Array<number>(20).fill(0)]) {
    engine.push(steady(level, FRAME_MS));
    await clock.advance(FRAME_MS);
  }
  expect(told).toEqual(["listening", "recording", "listening"]);
  expect(seen).toEqual(["Dear Ada, Thank you", "Dear Ada, "]);
  expect(field.cursor).toBe(10);
});

test("a command is carried out and nothing of it is typed", async () => {
  const script = ["first", 600, "new line", 600, "second", 600];
  const { field, commands, dictate } = live(script);
  await dictate();
  expect(field.value).toBe("Dear Ada, First.\nSecond.");
  expect(commands).toMatchObject([{ action: "newline" }]);
});

test("attaches spoken punctuation to the previous word", async () => {
  const script = ["hello", 600, "comma my friend", 600];
  const { field, dictate } = desk(script, {
    formatInline: segmentInline,
    cleanup: async (text) => text,
  });
  await dictate();
  expect(field.value).toBe("Dear Ada, hello, my friend");
});

test.each([
  {
    said: "sends the message: it is not written twice",
    at: 1500,
    act: { value: "", cursor: 0 },
    left: "",
  },
  {
    said: "clicks to the top: only the rest goes there",
    at: 870,
    act: { cursor: 0 },
    left: "plum tree Dear Ada, the old",
  },
  {
    said: "switches to another app: its text stays whole",
    at: 870,
    act: { value: "To do: pay the old", cursor: 18 },
    left: "To do: pay the old plum tree",
  },
  {
    said: "switches at once to another app that ends in the same words: they are left alone",
    at: 630,
    act: { value: "To do: pay THE OLD", cursor: 18 },
    left: "To do: pay THE OLD plum tree",
  },
  {
    said: "selects a word of their own: the rest is not typed over it",
    at: 870,
    act: { cursor: 5, selLength: 3 },
    left: "Dear Ada, the old",
  },
  {
    said: "selects all: nothing is typed over it",
    at: 1500,
    act: { cursor: 0, selLength: 27 },
    left: "Dear Ada, the old plum tree",
  },
])("a user who, while speaking, $said", async ({ at, act, left }) => {
  const { engine, field, hear } = live(["the old plum tree", 600], { cleanup: async (it) => it });
  engine.start();
  await hear(at);
  Object.assign(field, act);
  await hear();
  await engine.stop();
  expect(field.value).toBe(left);
});

test("types everything in the original field when the user switches app and returns", async () => {
  const { engine, field, hear } = live(["the old plum tree", 600]);
  engine.start();
  await hear(630);
  const home = { ...field };
  Object.assign(field, { value: "the", cursor: 3 });
  await hear(330);
  expect(field.value).toBe("the");
  Object.assign(field, home);
  await hear();
  await engine.stop();
  expect(field.value).toBe("Dear Ada, The old plum tree.");
});

test("shows no provisional text in a field that cannot be read back", async () => {
  const { seen, dictate } = live(["the old plum tree", 600], {
    readContext: async () => ({ ok: false, reason: "no-text-pattern" }),
  });
  await dictate();
  expect(seen).toEqual(["Dear Ada, The old plum tree."]);
});

test("retries a write that is refused while the chord is held", async () => {
  let held = true;
  const spoken = desk(["hello there", 600, "see you", 600], {
    inject: async (text) => {
      if (held) return { ok: false, reason: "keys-held" };
      spoken.type(text);
      return { ok: true };
    },
  });
  spoken.engine.start();
  await spoken.hear();
  expect(spoken.field.value).toBe("Dear Ada, ");
  held = false;
  const finished = spoken.engine.stop();
  await spoken.clock.advance(200);
  await finished;
  expect(spoken.field.value).toBe("Dear Ada, Hello there. See you.");
});

test.each([
  { said: "is rewritten as instructed", selected: "Dear", value: "Sehr geehrte Ada, " },
  { said: "keeps the space at its end", selected: "Dear ", value: "Sehr geehrte Ada, " },
  {
    said: "is left alone once it is deselected",
    selected: "Dear",
    click: true,
    value: "Dear Ada, ",
  },
])("selected text $said", async ({ selected, click = false, value }) => {
  const { field, seen, dictate } = live(["in german", 600], {
    rewriteSelection: async (text, instruction) => {
      if (click) Object.assign(field, { cursor: 10, selLength: 0 });
      return text === selected && instruction === "in german" ? "Sehr geehrte" : null;
    },
  });
  Object.assign(field, { cursor: 0, selLength: selected.length });
  await dictate();
  expect(field.value).toBe(value);
  expect(seen).toHaveLength(click ? 0 : 1);
});

test("never types a long instruction over the selection", async () => {
  const instruction = COUNTED.slice(0, 20).join(" ");
  const { field, seen, dictate } = live([instruction, 600], {
    rewriteSelection: async (_selected, said) => (said === instruction ? "Liebe" : null),
  });
  Object.assign(field, { cursor: 0, selLength: 4 });
  await dictate();
  expect(seen).toEqual(["Liebe Ada, "]);
});

test.each(["transcribe", "cleanup"] as const)(
  "text selected while `%s` is pending is neither rewritten nor typed over",
  async (step) => {
    const { field, told, dictate } = desk(["hello there", 600], {
      rewriteSelection: async () => "Changed",
      async [step]() {
        await Promise.resolve();
        Object.assign(field, { cursor: 5, selLength: 3 });
        return "hello there";
      },
    });
    await dictate();
    expect(field.value).toBe("Dear Ada, ");
    expect(told).toContainEqual({ reason: "selected" });
  },
);

test.each(["Dear Ada,", "Dear Ada, "])("one space follows the rewritten “%s”", async (value) => {
  const { field, dictate } = desk(["in german", 1600, "welcome", 600], {
    rewriteSelection: async () => "Liebe Ada,",
  });
  Object.assign(field, { value, cursor: 0, selLength: value.length });
  await dictate();
  expect(field.value).toBe("Liebe Ada, Welcome.");
});

test.each([
  { pause: 1600, gap: " " },
  { pause: 3000, gap: "\n\n" },
])("text dictated elsewhere $pause ms after a rewrite follows after “$gap”", async (it) => {
  const { engine, field, dictate } = desk(["in german", it.pause, "welcome", 600], {
    rewriteSelection: async () => "Liebe",
  });
  Object.assign(field, { value: "Dear Ada,", cursor: 0, selLength: "Dear ".length });
  // The user clicks at the end.
  engine.once("changed", () => void (field.cursor = field.value.length));
  await dictate();
  expect(field.value).toBe(`Liebe Ada,${it.gap}Welcome.`);
});

test("text said after a pause is no part of an instruction, however late that is recognised", async () => {
  const script = ["in german", 1600, "welcome", 600];
  const recognised = deferred<void>();
  const { hear: recognise } = speak(script);
  const { engine, field, hear } = desk(script, {
    rewriteSelection: async (_selected, instruction) => `(${instruction})`,
    async transcribe(samples) {
      const words = recognise(samples);
      if (words === "in german") await recognised.promise;
      return words;
    },
  });
  Object.assign(field, { value: "Dear Ada,", cursor: 0, selLength: "Dear Ada,".length });
  engine.start();
  await hear(script.join("").length * 100);
  recognised.resolve();
  await hear();
  await engine.stop();
  expect(field.value).toBe("(in german) Welcome.");
});

test("“make it casual” is about the text that an earlier instruction is still changing", async () => {
  const changed = deferred<string>();
  const { engine, field, commands, hear } = desk(["in german", 1600, "make it casual", 600], {
    rewriteSelection: () => changed.promise,
  });
  Object.assign(field, { value: "Dear Ada,", cursor: 0, selLength: "Dear Ada,".length });
  engine.start();
  await hear();
  changed.resolve("Liebe Ada,");
  await engine.stop();
  expect([field.value, commands]).toEqual([
    "Liebe Ada,",
    [expect.objectContaining({ action: "rewrite" })],
  ]);
});

test("a model's commands follow the text they were found in", async () => {
  const { field, commands, dictate } = desk(["hello and make it bold", 600], {
    resolveIntent: async () => ({
      text: "Hello",
      commands: [{ action: "format", format: "bold" }],
    }),
  });
  await dictate();
  expect([field.value, commands]).toEqual([
    "Dear Ada, Hello",
    [{ action: "format", format: "bold" }],
  ]);
});

test("keeps the user's words when transcription or cleanup fails", async () => {
  const fail = () => Promise.reject(new Error("offline"));
  const unclean = desk(["hello there", 600], { cleanup: fail });
  const unheard = live(["hello there", 600], { transcribe: fail });
  for (const { field, told, dictate } of [unclean, unheard]) {
    await dictate();
    expect(field.value).toBe("Dear Ada, hello there");
    expect(told).toContain("hello there");
  }
  const unwritten = desk(["hello", 600], {
    inject: async () => ({ ok: false, reason: "secure-field" }),
  });
  unwritten.engine.start();
  await unwritten.hear();
  expect(unwritten.told).toContainEqual({ reason: "secure-field" });
});

test.each([
  { pause: 1950, gap: " " },
  { pause: 2010, gap: "\n\n" },
])("after a silence of $pause ms the next text follows after “$gap”", async ({ pause, gap }) => {
  const { field, dictate } = desk(["one two", pause, "three four", 600]);
  await dictate();
  expect(field.value).toBe(`Dear Ada, One two.${gap}Three four.`);
});

test.each([
  { first: "今日は晴れです。", second: "明日は雨です。", gap: "" },
  { first: "วันนี้อากาศดี", second: "พรุ่งนี้ฝนตก", gap: " " }, // Thai has no full stop
])("puts “$gap” between “$first” and “$second”", async ({ first, second, gap }) => {
  const { field, dictate } = live([first, 600, second, 600], {
    cleanup: async (text) => text,
  });
  await dictate();
  expect(field.value).toBe(`Dear Ada, ${first}${gap}${second}`);
});

test("adds no separator when the user started a new line during a pause", async () => {
  const value = "Dear Ada, One two.\n";
  const { engine, field, hear } = desk(["one two", 3000, "three four", 600]);
  engine.start();
  await hear(2000);
  Object.assign(field, { value, cursor: value.length });
  await hear();
  await engine.stop();
  expect(field.value).toBe(`${value}Three four.`);
});

test("stops after 30 s of silence, once the pending utterance is typed", async () => {
  let hearIt = () => {};
  const { engine, clock, field, told, hear } = desk(["hello", 600], {
    transcribe: () => new Promise((done) => (hearIt = () => done("hello"))),
  });
  engine.start();
  await hear();
  await clock.advance(30_000);
  expect(engine.active).toBe(true);
  hearIt();
  await clock.advance(0);
  expect(engine.active).toBe(false);
  expect(field.value).toBe("Dear Ada, Hello.");
  expect(told.slice(-3)).toEqual(["hello", "idle", "timeout"]);
});

test("lowers the interim rate for a slow recogniser", async () => {
  const asked: number[] = [];
  const script = [COUNTED.slice(0, 14).join(" ")];
  const { engine, clock, hear } = live(script, {
    transcribe: async () => "",
    transcribeInterim: async () => {
      asked.push(clock.monotonic());
      if (asked.length < 4) await new Promise<void>((done) => clock.after(255, done));
      return `word ${asked.length}`;
    },
  });
  engine.start();
  await hear();
  const gaps = asked.map((at, i) => at - (asked[i - 1] ?? 0)).slice(1);
  expect(gaps.slice(0, 2).every((gap) => gap >= 500)).toBe(true);
  expect(gaps.at(-1)).toBe(300);
});

test("a broken frame and a second start change nothing", () => {
  const { engine, told } = desk([]);
  const level = vi.fn<(level: number) => void>();
  engine.on("level", level);
  engine.push(Buffer.alloc(960));
  engine.start();
  engine.start();
  for (const frame of [null, Buffer.alloc(0), Buffer.alloc(961)]) engine.push(frame);
  expect(level).not.toHaveBeenCalled();
  expect(told).toEqual(["listening"]);
});
