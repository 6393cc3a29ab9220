/*
 * Runs `commit` against scripted replies and checks what comes out: the events in order, the shows
 * that are painted, and the calls that reach the provider. Replies are used up one for each call,
 * across all commits of an engine, and a call beyond the list is still answered. The first group
 * covers answers made in one call, with early speech, streamed ink, claims and cancels. The second
 * covers a plan that is written first and then handed to a drawing call, and the ways in which
 * that falls back to a single call.
 */
import { describe, expect, test, vi } from "vitest";
import { ledger, SHARE } from "#dev/test-kit/controls.ts";
import { asked, stop } from "#dev/test-kit/question.ts";
import { createTalkEngine, drawing, never, type Reply } from "#dev/test-kit/talk-engine.ts";
import { GUIDE_PLAN_DEADLINE_MS } from "./engine.ts";
import type { TalkShow } from "./index.ts";

/**
 * A missing show gives undefined, which fails the comparison with a list of kinds.
 */
const kinds = (show?: TalkShow) => show?.beats.map(({ kind }) => kind);

describe("an answer", () => {
  test("emits the first sentence early, then the rest, then done", async () => {
    const { engine, events } = createTalkEngine([
      "[LANG:de]Mir geht es gut. Und dir? [POINT:none]",
    ]);
    await engine.commit(asked("wie geht's"), { intent: "chat" });
    const ahead = "Mir geht es gut.";
    // The match also fixes the number of events. `text` of the rest repeats the whole answer,
    // while `rest` holds only what has not been said yet, so “Mir geht es gut.” is not heard
    // twice.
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
      // The case's mark comes last, after a first mark and a narrated line, so the opening has to
      // be held until something is painted.
      const script = drawing(`[${first}]`, "[NARRATE:Your name.]", `[${mark}]`);
      const { engine, shows } = createTalkEngine([`[LANG:en]${before}\n${script}Done.`]);
      await engine.commit(asked("what do I fill in", ledger), { intent });
      const opening = { text: said, lang: "en" };
      // The streamed show and the final one must carry the same opening. Where only the final show
      // is made, both expressions refer to it.
      expect([shows[0]?.opening, shows.at(-1)?.opening]).toEqual([opening, opening]);
    },
  );

  test("speaks no secret from the screen, also when the first sentence names it and the rest gives it", async () => {
    const { engine, events } = createTalkEngine([
      "That is your Wi-Fi password. It is **hunter2**. [POINT:none]",
      "The Wi-Fi password is `hunter2`. [POINT:none]",
    ]);
    await engine.commit(asked("what is that"), { intent: "chat" });
    await engine.commit(asked("read it"), { intent: "general" });
    const said = events.filter(([name]) => name.startsWith("tts:"));
    // Proves that speech was still sent, so the secret is not missing merely because everything
    // was silent.
    expect(said.map(([name]) => name)).toEqual(["tts:first", "tts:rest", "tts:speak"]);
    expect(JSON.stringify(said)).not.toContain("hunter2");
  });

  test("never speaks a claimed action, and reports the claim and the task", async () => {
    const { engine, events } = createTalkEngine([
      "I've opened Safari for you. It is a browser. [TASK:open Safari] [POINT:none]",
    ]);
    const result = await engine.commit(asked("safari"), { intent: "general" });
    // The claim is the first sentence, so it must be held back from early speech too: the first
    // event is already the cleaned text, with no `tts:first` before it.
    expect(events[0]).toEqual(["tts:speak", { text: "It is a browser.", lang: null }]);
    expect(result).toMatchObject({ claimed: true, task: "open Safari" });
  });

  test("shows every step of a lesson that the output limit cut off", async () => {
    // The fence is never closed and the last line breaks off. The four complete marks are kept and
    // the broken one is dropped.
    const lesson = "```moxel\n[STEP:One]\n[NARRATE:A.]\n[STEP:Two]\n[NARRATE:B.]\n[NARRATE:And n";
    const { engine, shows } = createTalkEngine([lesson]);
    await engine.commit(asked("explain"), { intent: "teach-draw" });
    expect(kinds(shows.at(-1))).toEqual(["step", "narrate", "step", "narrate"]);
  });

  test("paints each line with its mark, and counts them in the final scene", async () => {
    const script = drawing(
      "[STEP:One]",
      "[MSG:Here]",
      "[NARRATE:Look.]",
      "[NARRATE:I clicked it.]",
      "[TARGET:n1:Share]",
      "[STEP:Two]",
      "[LANG:fr]",
      "[NARRATE:Voilà.]",
    );
    const { engine, shows, events } = createTalkEngine([script]);
    const question = asked("x", ledger);
    // The language of lines that no mark has set: “Look.” gets es, while “Voilà.” comes after
    // [LANG:fr] and gets fr.
    question.lineLanguage = "es";
    await engine.commit(question, { intent: "guide", asked: "ring" });
    // Everything but the final scene must be this one show, so the second step causes no early
    // paint of its own.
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
    // Two beats were streamed, the line “Look.” and the ring on Share, so `paintedCount` is 2.
    // Steps and the message are not in that count.
    expect([final?.paintedCount, final?.streamed, final?.beats.at(-1)]).toEqual([
      2,
      undefined,
      { kind: "narrate", text: "Voilà.", lang: "fr" },
    ]);
    expect(events.at(-1)).toMatchObject(["answer:done", { said: "Look. Voilà.", spoken: "none" }]);
  });

  test("paints nothing early after a withheld mark, nor its line", async () => {
    // n1 is Share on this ledger, so the label “Delete slider” contradicts its token and the mark
    // is withheld. The text after it could be painted, but has to wait for the final show to keep
    // the order.
    const script = drawing("[NARRATE:Here.]", "[TARGET:n1:Delete slider]", "[TEXT:5,5:hi]");
    const { engine, shows } = createTalkEngine([script]);
    await engine.commit(asked("x", ledger));
    expect(shows).toMatchObject([
      {
        paintedCount: 0,
        beats: [{ kind: "narrate" }, { withheld: "label-not-token" }, { kind: "text" }],
      },
    ]);
  });

  test("keeps the streamed ink of a reply that was cut off inside its block", async () => {
    // The text mark is complete and already painted when the shape breaks off, so the final show
    // must count it and not paint it again. There is no prose outside the block, hence nothing to
    // speak.
    const { engine, shows, names } = createTalkEngine(["```moxel\n[TEXT:5,5:hi]\n[SHAPE:li"]);
    await engine.commit(asked("x"));
    expect(shows.at(-1)).toMatchObject({ paintedCount: 1, beats: [{ text: "hi" }] });
    expect(names()).not.toContain("tts:speak");
  });

  test("emits and remembers nothing after a cancel, even if the provider resolves", async () => {
    const question = asked("x");
    // Cancels in the middle of the call, then behaves like a provider that ignores the signal: it
    // still sends a drawing and resolves with text.
    const late: Reply = async ({ onToken }) => {
      stop(question);
      onToken?.(drawing("[TEXT:5,5:hi]"));
      return "Partial.";
    };
    const { engine, events, calls } = createTalkEngine([late]);
    await expect(engine.commit(question)).rejects.toMatchObject({
      name: "AbortError",
    });
    expect(events).toEqual([]);
    // A second question shows what was remembered, because its prompt carries the history. Neither
    // the cancelled question nor “Partial.” may be in it.
    await engine.commit(asked("y"));
    expect(calls[1]?.prompt?.history).toEqual([]);
  });

  test("fails when the model says nothing at all, so that the user is told", async () => {
    // One empty reply for each of the two commits below.
    const { engine, events } = createTalkEngine(["", ""]);
    await expect(engine.commit(asked("x"), { intent: "chat" })).rejects.toThrow("empty");
    expect(events).toEqual([]);
    // A rewrite has a line of its own for it.
    await expect(engine.commit(asked("x"), { quiet: true })).resolves.toMatchObject({ raw: "" });
  });

  test.each([
    ["What does “Ich habe die Mail gestern geschickt” mean?", "I sent the email yesterday."],
    ["What could I reply to Sam?", "“Hi Sam, thank you. I’ll send the file tomorrow. Best, Ann.”"],
    ["And in English?", "I sent the email yesterday."],
    ["Make it more polite", "I’ll send the file tomorrow. Thank you for waiting."],
    ["Write the end of the story", "I opened the window. The otter was gone."],
    ["What is the past tense of “send”?", "Sent."],
  ])("to “%s” is whole, though it speaks for the user", async (words, reply) => {
    const { engine } = createTalkEngine([reply]);
    const result = await engine.commit(asked(words), { intent: "general" });
    expect(result).toMatchObject({ text: reply, claimed: false });
  });

  test("with a drawing for each of its parts is drawn and narrated to its end", async () => {
    // Two separate blocks with prose between them. Both must end up in the one final show, in the
    // order written, and not just the first.
    const { engine, shows } = createTalkEngine([
      `First the triangle.
${drawing("[SHAPE:polygon:0,0;100,0;0,100]", "[NARRATE:This is the triangle.]")}Now its square.
${drawing("[TEXT:10,10:c²]", "[NARRATE:This is the square.]")}Done.`,
    ]);
    await engine.commit(asked("explain pythagoras"), { intent: "teach" });
    const last = shows.at(-1)?.beats ?? [];
    // A beat without text, like the shape, is listed by its kind.
    expect(last.map((beat) => ("text" in beat ? beat.text : beat.kind))).toEqual([
      "shape",
      "This is the triangle.",
      "c²",
      "This is the square.",
    ]);
  });
});

describe("a plan", () => {
  // `guideSplit` asks for a plan call before the drawing call.
  const guide = { intent: "guide", guideSplit: true };

  test("is emitted line by line, outlines step 1, and goes to the drawing call", async () => {
    // The first two lines end with a line break and can be emitted at once; the last has none and
    // is emitted when the reply ends.
    const { engine, events, calls, input } = createTalkEngine([
      "[LANG:en]Two presses.\n1. Press Share {n1}\n2. Print {n2}",
    ]);
    const question = asked("share it", ledger);
    // Set only to show that it stays out of the plan call: the input keys checked below have no
    // `user`.
    question.user = { account: {}, skills: { app: { bundle: "charts" } } };
    await engine.commit(question, guide);
    // The outline of Share comes between the two steps, so it is shown before the plan is
    // complete. It is provisional because the drawing call has yet to place the real marks.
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
    // Of the plan, only the introduction counts as said. The numbered steps are left to the
    // drawing call, whose reply here is “Fine.”
    expect(events.at(-1)).toMatchObject(["answer:done", { said: "Two presses.\n\nFine." }]);
  });

  test.each([
    { name: "fails", plan: new Error("outage") },
    { name: "is empty", plan: "[LANG:en]\n" },
  ])("that $name leaves one lesson call, which names no effort", async ({ plan }) => {
    // Only the plan call is scripted. A plan that holds nothing but a language mark counts as
    // empty, and no `plan-line` may come of it.
    const { engine, calls, names } = createTalkEngine([plan]);
    await engine.commit(asked("x"), { intent: "teach", planSplit: true });
    expect([calls[1]?.intent, calls[1]?.effort]).toEqual(["teach", undefined]);
    expect(names()).toEqual(["tts:speak", "answer:done"]);
  });

  test("that is late is cancelled, and its later lines are dropped", async () => {
    const { engine, clock, calls, names } = createTalkEngine([never]);
    const turn = engine.commit(asked("x", ledger), guide);
    // The deadline can pass only for a call that has been made, so the clock waits for it.
    await vi.waitUntil(() => calls.length === 1, { interval: 1 });
    await clock.advance(GUIDE_PLAN_DEADLINE_MS);
    await turn;
    // The abandoned call still holds its callback, and a complete line sent through it must have
    // no effect.
    calls[0]?.onToken?.("Too late.\n");
    // The second call has the intent “guide”, not “guide-draw”, since there is no plan to draw
    // from.
    expect([calls[0]?.signal?.aborted, calls[1]?.intent]).toEqual([true, "guide"]);
    expect(names()).not.toContain("plan-line");
  });

  test("is not made for a guide without a scene", async () => {
    // `asked` gets no ledger, so even with `guideSplit` set the question goes out as one ordinary
    // turn.
    const { engine, calls } = createTalkEngine([]);
    await engine.commit(asked("x"), guide);
    expect(calls.map(({ prompt }) => prompt?.id)).toEqual(["talk.turn"]);
  });
});
