import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import {
  byKey,
  focusedKey,
  lastAsked,
  main,
  PLAN,
  press,
  said,
  show,
  useEditStudio,
} from "#dev/test-kit/page/edit-studio.chromium.ts";
import { deferred } from "#main/shared/async.ts";

useEditStudio();

/** Focuses one of the part's further settings. */
function focusFurther(part: string, key: string): void {
  byKey(`part.${part}`).click();
  if (!document.querySelector(`[data-key="${key}"]`)) byKey(`more.${part}`).click();
  byKey(key).focus();
}
const words = () => byKey("sound.muteWords");
const focusWords = () => focusFurther("sound", "sound.muteWords");
/** The page shows the new list. */
const emptied = () => expect.poll(words).toHaveProperty("value", "");

test("a plan's rows change their fields by mouse and by keys", async () => {
  byKey("part.cuts").click();
  expect(focusedKey()).toBe("part.cuts");
  byKey("cuts.pauses").click();
  await lastAsked().toBe("cut.pauses=false");
  await expect.poll(focusedKey).toBe("cuts.pauses");
  expect(byKey("cuts.pauses").ariaChecked).toBe("false");

  await press("part.cuts", "{ArrowDown}");
  expect(focusedKey()).toBe("part.captions");
  const chosen = document.querySelector<HTMLElement>(".ws-tile[aria-checked=true]");
  chosen?.focus();
  await userEvent.keyboard("{ArrowRight}");
  await lastAsked().toMatch(/^captions.look=/);
  await expect
    .poll(() => document.querySelector<HTMLElement>(".ws-tile[aria-checked=true]")?.dataset["key"])
    .toBe(focusedKey());
});

test("the strip of caption looks follows a look that was chosen in words", async () => {
  byKey("part.captions").click();
  show({ ...PLAN, spec: { ...PLAN.spec, captions: { look: "classic-yellow" } } });
  const chosen = () => document.querySelector(".ws-tile[aria-checked=true]");
  await expect.poll(() => chosen()?.textContent).toContain("yellow");
  const strip = chosen()?.closest(".ws-gallery")?.getBoundingClientRect();
  const tile = chosen()?.getBoundingClientRect();
  expect(tile?.left).toBeGreaterThanOrEqual(strip?.left ?? NaN);
  expect(tile?.right).toBeLessThanOrEqual(strip?.right ?? NaN);
});

test("the switch that takes a hold away stays under the pointer", async () => {
  byKey("part.music").click();
  const held = () => document.querySelector(".ws-held")?.textContent;
  const top = () => byKey("music.on").getBoundingClientRect().top;
  expect(held()).toContain("turn the music on first");
  const before = top();
  show({ ...PLAN, spec: { ...PLAN.spec, sound: { music: { on: true } } } });
  await expect.poll(held).toBe("");
  expect(top()).toBe(before);
  byKey("part.sound").click();
  expect(held()).toBeUndefined();
});

test("a long reason for a hold is shown whole", async () => {
  byKey("part.colour").click();
  const held = document.querySelector(".ws-held");
  expect(held?.textContent.length).toBeGreaterThan(60);
  expect(held?.scrollHeight).toBe(held?.clientHeight);
});

test("a list of words and a stretch are typed", async () => {
  focusWords();
  await userEvent.keyboard("Darn{Enter}");
  expect(words().ariaInvalid).toBe("true");
  await userEvent.keyboard(", heck{Enter}");
  await lastAsked().toBe('sound.muteWords=["darn","heck"]');
  await expect.poll(() => document.querySelectorAll(".ws-tags > span").length).toBe(2);

  focusFurther("clips", "clips.range.from");
  await userEvent.keyboard("0:10{Tab}0:30{Enter}");
  await lastAsked().toBe('outputs.clips.range={"fromS":10,"toS":30}');
});

test("a stretch that was refused is marked, and doesn't look as if it were kept", async () => {
  main.refusal = { why: "bad-value" }; // it is shorter than a clip
  focusFurther("clips", "clips.range.from");
  await userEvent.keyboard("0:05{Tab}0:12{Enter}");
  await expect.poll(said).toBe("I couldn’t keep that choice");
  const marked = document.querySelectorAll("[data-key^='clips.range.'][aria-invalid=true]");
  expect(marked.length).toBeGreaterThan(0);
  main.refusal = null;
  await userEvent.keyboard("{Escape}");
});

test("a field in use stays, with its words, when the answer to the one above adds a row", async () => {
  const withTexts = (...texts: object[]) => show({ ...PLAN, spec: { ...PLAN.spec, texts } });
  byKey("part.titles").click();
  withTexts();
  await expect.poll(() => document.querySelector("[data-key='titles.overlay']")).not.toBeNull();
  byKey("titles.overlay").focus();
  await userEvent.keyboard("Kit");
  withTexts({ kind: "headline", text: "Three knots", fromS: 0, toS: 3 });
  await expect.poll(() => byKey("titles.headline")).toHaveProperty("value", "Three knots");
  await userEvent.keyboard(" list");
  expect([focusedKey(), byKey("titles.overlay")]).toEqual([
    "titles.overlay",
    expect.objectContaining({ value: "Kit list" }),
  ]);
});

test("typed words are kept when another is removed, and when they are refused", async () => {
  focusWords();
  await userEvent.keyboard("heck");
  await userEvent.click(byKey("sound.muteWords.remove.0"));
  await lastAsked().toBe('sound.muteWords=["heck"]');

  main.refusal = { why: "bad-value" };
  words().focus();
  await userEvent.keyboard("oh my{Enter}");
  await expect.poll(said).toBe("I couldn’t keep that choice");
  expect(words()).toHaveProperty("value", "oh my");
  main.refusal = null;
  await userEvent.keyboard("{Escape}");
});

test("closing the window by its keys or its title bar keeps what is being typed", async () => {
  focusWords();
  await userEvent.keyboard("drat");
  window.dispatchEvent(new Event("beforeunload"));
  await lastAsked().toBe('sound.muteWords=["darn","drat"]');
  await emptied();

  focusWords();
  await userEvent.keyboard("heck");
  const keys = { key: "w", ctrlKey: true, bubbles: true, cancelable: true };
  words().dispatchEvent(new KeyboardEvent("keydown", keys));
  await expect.poll(() => main.state).toBeNull();
  expect(main.asked.at(-1)).toBe('sound.muteWords=["darn","drat","heck"]');
});

test("closing the window keeps what was typed while the change before it is unanswered", async () => {
  const answered = deferred<void>();
  main.answering = answered.promise;
  focusWords();
  byKey("sound.muteWords.remove.0").click();
  words().focus();
  await userEvent.keyboard("blast");
  window.dispatchEvent(new Event("beforeunload"));
  expect(main.asked.slice(-2)).toEqual(["sound.muteWords=[]", 'sound.muteWords=["blast"]']);
  main.answering = null;
  answered.resolve();
  await emptied();
  expect(main.asked.at(-2)).toBe("sound.muteWords=[]"); // nothing is sent twice
});
