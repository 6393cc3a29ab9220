/*
 * Drives the Notes page through its summary: asking about the discussion, editing by hand, asking
 * for an update, and copying. The tests act on the page by clicks and typing, while main plays the
 * other side by saying lines and delivering summaries. What they check rests on
 * notes.aiNotesEdited, which decides whether an arriving summary is taken at once or has to wait
 * for the user's consent. Waits matter, because the update button stays disabled for a while after
 * each request.
 */
import { beforeEach, expect, test, vi } from "vitest";
import {
  call,
  click,
  copied,
  loadPage,
  main,
  press,
  restoreOldest,
  settle,
  start,
  typeInto,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId, field } from "../elements.ts";

useNotesPage();

/**
 * Resolving to true makes updateSummary clear aiNotesEdited, so the summary that arrives next is
 * taken without a question.
 */
const recapNow = vi.fn(async (): Promise<unknown> => {
  main.allowSummary();
  return true;
});
beforeEach(() => {
  const meetingAsk = async () => ({ answer: "You missed:\n\n- **Budget**\n- Dates" });
  Object.assign(main.ov, { recapNow, meetingAsk });
});

test("an answer about the discussion is drawn as a list where it is one", async () => {
  await press("#nt-missed");
  const points = byId("meeting-qa-answer").querySelectorAll("li");
  // The answer holds "**Budget**"; textContent gives the bare word, so this fails if the Markdown
  // is shown as plain source.
  expect([...points].map(({ textContent }) => textContent)).toEqual(["Budget", "Dates"]);
});

test("typing after a question replaces it, but not one that was typed while it was answered", async () => {
  const box = byId("meeting-qa-input");
  if (!(box instanceof HTMLInputElement)) throw new Error("the question is typed in an input");
  typeInto(box.id, "Who buys paper?");
  click("#meeting-qa-btn");
  // The 15 characters of the question are selected from 0 to 15, so the next key press overwrites
  // them.
  expect([document.activeElement, box.selectionStart, box.selectionEnd]).toEqual([box, 0, 15]);
  typeInto(box.id, "When?");
  box.setSelectionRange(5, 5);
  // Nothing has been awaited since the first question, so isAsking is still true and the handler
  // returns before it selects. The caret stays at 5, behind "When?".
  byId("nt-ask").dispatchEvent(new Event("submit", { cancelable: true }));
  expect(box.selectionStart).toBe(5);
  await settle();
});

test("an update of the summary is suggested only once enough has been said for one", async () => {
  await start();
  const shown = () => ["nt-sum-short", "nt-sum-none"].filter((id) => !byId(id).hidden);
  // Repeated lines count as turns too: these four are still too few, and the fifth one below is
  // enough.
  for (const words of ["Hello.", "Hello.", "Can you hear me?", "Yes."]) main.say(words);
  expect(shown()).toEqual(["nt-sum-short"]);
  main.say("Then let us begin.");
  expect(shown()).toEqual(["nt-sum-none"]);

  main.stop();
  await settle(60_000);
  await restoreOldest();
  expect(shown()).toEqual(["nt-sum-none"]);
  await start(); // with an empty transcript
  expect(shown()).toEqual(["nt-sum-short"]);

  for (let second = 1; second < 6; second += 1) main.say("Good.");
  await loadPage(); // the page was reloaded in mid-call
  expect(shown()).toEqual(["nt-sum-none"]);
});

test("a summary changed by hand is replaced only on request", async () => {
  const recorded = await start();
  main.summarise(recorded, "- [ ] Call Ann");
  // Opening and closing the editor without a change must not mark the summary as the user's own,
  // or the request below would stop at the confirmation.
  click("#nt-sum-edit");
  click("#nt-sum-edit");
  await press("#nt-recap-now");
  expect(recapNow).toHaveBeenCalledTimes(1);
  // The button is disabled for ASKED_MS after a request, and a click on it before then would do
  // nothing.
  await settle(4_000);
  click("#nt-sum-edit");
  expect(field("notes-ai-edit").value).toBe("- [ ] Call Ann");
  typeInto("notes-ai-edit", "- [x] Call Ann");
  click("#nt-sum-edit");
  expect(byId("notes-ai").textContent).toBe("☑ Call Ann");
  click("#nt-recap-now");
  // Still one call: the click only opened the confirmation.
  expect([recapNow.mock.calls.length, byId("nt-sum-confirm").hidden]).toEqual([1, false]);
  for (const id of ["page-notes", "nt-summary"]) byId(id).hidden = false;
  const escape = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
  document.body.dispatchEvent(escape); // else the window would close
  expect([escape.defaultPrevented, byId("nt-sum-confirm").hidden]).toEqual([true, true]);
  click("#nt-recap-now");
  // An answer other than true leaves aiNotesEdited set, which is why the next attempt has to go
  // through the confirmation again.
  recapNow.mockResolvedValueOnce({ ok: false, reason: "too-short" });
  await press("#nt-sum-replace");
  expect(byId("nt-recap-now").textContent).toBe("Too short to summarise");
  await settle(4_000);
  click("#nt-recap-now");
  await press("#nt-sum-replace");
  main.summarise(recorded, "- [ ] Call Bob");
  await settle();
  expect(main.records().at(-1)?.aiNotes).toBe("- [ ] Call Bob");
  click("#nt-sum-edit");
  // Typing alone makes the summary the user's own, without Done. The one that arrives below is
  // therefore held back and the question appears.
  typeInto("notes-ai-edit", "- [x] Call Bob");
  main.stop();
  main.summarise(recorded, "- [ ] Call Bob and Ann");
  await settle();
  expect(main.records().at(-1)?.aiNotes).toBe("- [x] Call Bob");
  expect(byId("nt-sum-confirm").hidden).toBe(false);
  click("#nt-sum-replace");
  // The editor has to close with the replacement, as its Done would bring the old text back.
  expect(field("notes-ai-edit").hidden).toBe(true);
  await settle();
  main.summarise(recorded, "- [ ] Call Cem");
  await settle();
  expect(byId("notes-ai").textContent).toBe("☐ Call Cem");
  await settle(4_000);
  click("#nt-sum-edit"); // and changes nothing
  click("#nt-recap-now");
  expect(field("notes-ai-edit").hidden).toBe(true);
});

test("a summary that arrives while the one before is open for editing is not undone by Done", async () => {
  const recorded = await start();
  main.summarise(recorded, "- [ ] Call Ann");
  click("#nt-sum-edit");
  main.stop();
  main.summarise(recorded, "- [ ] Call Ann and Bob");
  // The box still held the old summary unchanged, so setSummary moved it along. Done then finds no
  // difference and stores nothing over the new text.
  expect(field("notes-ai-edit").value).toBe("- [ ] Call Ann and Bob");
  await press("#nt-sum-edit");
  expect(main.records().at(-1)?.aiNotes).toBe("- [ ] Call Ann and Bob");
});

test("Copy on the Summary tab leaves out what the user wrote for themselves, and what was said", async () => {
  const recorded = await call("See you on Friday.");
  typeThoughts("Tom was late again");
  main.stop();
  main.summarise(recorded, "We meet on Friday.");
  await settle();
  const copy = async (tab: string) => {
    click(`#nt-tab-${tab}`);
    click("#notes-copy");
    await settle(3000);
    return copied();
  };
  const summary = await copy("summary");
  expect(summary).toContain("We meet on Friday.");
  // The "#" also rules out Markdown headings in the copied text.
  expect(summary).not.toMatch(/Tom was late again|See you on Friday|#/);
  expect(await copy("thoughts")).toMatch(
    /We meet on Friday[^]*Tom was late again[^]*See you on Friday/,
  );
});
