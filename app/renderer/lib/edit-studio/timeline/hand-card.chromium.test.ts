/*
 * Drives the Edit Studio's page in a browser through changes made by hand on the timeline:
 * trimming a clip, bringing back a gap and retyping a caption. The tests act on elements found by
 * their key, then check how many changes wait, where the focus is, what the conversation says and
 * what the main process was asked. `show` gives the page a new state while it stays open, and
 * `reopen` stands for a window closed and opened again. Waiting changes outlast a reopened page,
 * so several tests end by discarding theirs.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import {
  byKey,
  conversation,
  focusedKey,
  HANDLES,
  lastAsked,
  madeState,
  main,
  press,
  reopen,
  said,
  show,
  showMade,
  span,
  useEditStudio,
  waiting,
} from "#dev/test-kit/page/edit-studio.chromium.ts";

useEditStudio();

test("a clip is trimmed by hand, and waits until the change is taken", async () => {
  await showMade();
  // ArrowRight moves from clip 0 to clip 1, and Enter opens that clip's card without taking the
  // focus off the clip.
  await press("tl.clip-0", "{ArrowRight}{Enter}");
  expect(focusedKey()).toBe("tl.clip-1");
  await press("hand.end.earlier", "{Enter}");
  expect(waiting()).toBe("1 change");
  expect(byKey("hand.end.earlier").ariaDisabled).toBe("true"); // the clip keeps a word

  // A refused request must leave the change waiting and the focus on the button, so that the same
  // press can be tried again.
  main.refusal = { why: "changing", line: "One change at a time." };
  byKey("hand.make").click();
  await expect.poll(said).toBe("One change at a time.");
  expect(waiting()).toBe("1 change");
  expect(focusedKey()).toBe("hand.make");

  main.refusal = null;
  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  // One step earlier at the clip's end cuts one word, so `first` and `last` are both 3. `base` is
  // the version on show, 2.
  expect(main.asked.at(-1)).toMatch(/^edit .*"cut_words","first":3,"last":3.*"base":2/);
  expect(focusedKey()).toBe("tl.clip-1");
  // Escape closes the card, but the focus stays on the clip rather than getting lost with the
  // removed buttons.
  await userEvent.keyboard("{Escape}");
  expect(document.querySelector("[data-key='hand.end.earlier']")).toBeNull();
  expect(focusedKey()).toBe("tl.clip-1");

  // The user says no to its price.
  show({ ...madeState(), ask: { busy: false, asked: true, left: true } });
  // The count was empty once the request was taken. A state with `left` brings the change back
  // without any action by the user.
  await expect.poll(waiting).toBe("1 change");
  expect(conversation().at(-1)).toMatch(/^Your edit is as it was/);
  byKey("hand.discard").click();
  // Makes the page read the state again after the discard, to show that a fresh state doesn't
  // bring the discarded change back.
  main.changed();
  await lastAsked().toBe("state");
  expect(waiting()).toBeUndefined();
});

test("a caption's words are refused in place, and taken when its item is left", async () => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like");
  main.changed(); // a redraw keeps what is typed
  await lastAsked().toBe("state");
  // The caption has two words, "like glass", and "Like" is only one, so Enter marks the field
  // invalid instead of taking it.
  await userEvent.keyboard("{Enter}");
  expect(byKey("hand.words").ariaInvalid).toBe("true");
  // Typed without a click, so this also needs the focus to have stayed in the refused field. "Like
  // grass" has two words again and is taken when another part is opened.
  await userEvent.keyboard(" grass");
  byKey("part.cuts").click();
  expect(waiting()).toBe("1 change");

  // An ask would make a version without them.
  await press("ask.field", "Warmer{Enter}");
  await expect.poll(said).toBe("Make or discard your own changes first");
  // Undo touches the caption alone: its old words return, while the unsent "Warmer" stays in the
  // ask field.
  byKey("history.undo").click();
  expect(said()).toBe("Took back your last change");
  expect(waiting()).toBeUndefined();
  expect(byKey("hand.words")).toHaveProperty("value", "like glass");
  expect(byKey("ask.field")).toHaveProperty("value", "Warmer");
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test("a correction that a caption can't take isn't lost when the user goes on to the next one", async () => {
  const cues = [
    { seq: span(0, 25), text: "So calm" },
    { seq: span(25, 50), text: "Like glass" },
  ];
  // `words` lists the positions of the words a caption covers. Caption 2 has two of them, so the
  // three words "like a glass" can't be matched to it.
  const captions = [
    { n: 1, start: 0, words: [0, 1] },
    { n: 2, start: 1, words: [2, 3] },
  ];
  show(madeState(2, { captions: { cues } }, { handles: { ...HANDLES, captions } }));
  await expect.poll(() => document.querySelector("[data-key='tl.caption-2']")).not.toBeNull();
  byKey("tl.caption-2").click();
  await press("hand.words", "{Control>}a{/Control}like a glass");
  // Going to another caption is held back while the words are refused: caption 2 stays current and
  // the focus returns to its field.
  byKey("tl.caption-1").click();
  expect(byKey("tl.caption-2").ariaCurrent).toBe("true");
  expect(focusedKey()).toBe("hand.words");
  expect(byKey("hand.words")).toMatchObject({ value: "like a glass", ariaInvalid: "true" });
  await press("hand.words", "{Escape}");
});

test("“Make version” shows the refused words of a caption that was left", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like");
  byKey("part.cuts").click();
  // Opening another part did go through with the words still refused, so “Make version” has to
  // lead back to the field instead of sending the trim without them.
  byKey("hand.make").click();
  expect(focusedKey()).toBe("hand.words");
  expect(byKey("hand.words").ariaInvalid).toBe("true");
  byKey("footer.export").click();
  const sheet = document.querySelector("[role=dialog]");
  // The sheet names the trim and the refused words separately, because the words don't count as a
  // change until they are taken.
  expect(sheet?.textContent).toContain("1 change and your new caption words aren’t made yet");
  byKey("export.close").click();
  // Escape gives up the words only. The trim made before them still waits.
  await press("hand.words", "{Escape}");
  expect(waiting()).toBe("1 change");
});

test("“Make version” sends the changes that leave no room for a caption's words, and keeps those", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  // This trim takes away a word that the caption needs. "Like grass" would fit the untrimmed clip,
  // but is refused while the trim waits.
  await press("hand.end.earlier", "{Enter}");
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like grass{Enter}");
  expect(document.querySelector(".ws-rows .ws-sub")?.textContent).toMatch(
    /Make the version first$/,
  );
  // Unlike words that are simply wrong, these can't fit until the trim is made, so the trim is
  // sent and the words are kept aside.
  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  expect(main.asked.at(-1)).toMatch(/^edit /);
  show({ ...madeState(), ask: { busy: true, asked: false, change: "waiting" } });
  await expect.poll(() => byKey("ask.field")).toHaveProperty("ariaDisabled", "true");
  // Leaves the caption and comes back while the price waits for its answer, to show that the kept
  // words survive both the redraw and the change of item.
  byKey("part.cuts").click();
  byKey("tl.caption-1").click();
  expect(byKey("hand.words")).toHaveProperty("value", "Like grass");

  // The user says no to the price.
  show({ ...madeState(), ask: { busy: false, asked: true, left: true } });
  // Only the declined trim is counted. The caption's words are still untaken until Escape drops
  // them.
  await expect.poll(waiting).toBe("1 change");
  await press("hand.words", "{Escape}");
  byKey("hand.discard").click();
});

test("words typed into a caption are not dropped in silence when another version comes", async () => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like gr");
  // The words were neither entered nor left when version 1 replaces version 2, so the conversation
  // has to say that they are gone.
  await showMade(1);
  expect(conversation().at(-1)).toBe("Your own changes were for version 2. Make them again here.");
});

test("changes by hand go on waiting when a version comes that was asked for aloud", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("tl.gap").click();
  await press("hand.bring-back", "{Enter}");
  expect(waiting()).toBe("2 changes");
  // Version 7 has no cuts to bring back, so of the two changes only the trim still fits. It is
  // then sent with `base` 7, not with the version it was made on.
  show(madeState(7, {}, { handles: { ...HANDLES, cuts: [] } }));
  await expect
    .poll(() => conversation().at(-1))
    .toMatch(/^1 of your own changes didn’t fit version 7/);
  expect(waiting()).toBe("1 change");
  byKey("hand.make").click();
  await lastAsked().toMatch(/^edit .*"base":7/);
});

test("changes by hand that another change took the place of wait again, also in its version", async () => {
  await showMade(8);
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  show({ ...madeState(8), ask: { busy: false, asked: true, replaced: true } });
  // Waits until the page has read the `replaced` state of version 8. Only then does version 9
  // arrive, and the change must carry over to it.
  await lastAsked().toBe("state");
  await showMade(9);
  expect(waiting()).toBe("1 change");
  byKey("hand.discard").click();
});

test("Undo brings back what “Discard” took away, before it shows another version", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  byKey("hand.end.earlier").click();
  byKey("tl.gap").click();
  byKey("hand.bring-back").click();
  expect(waiting()).toBe("2 changes");
  byKey("hand.discard").click();
  expect(waiting()).toBeUndefined();
  // A discard is undone as one step, so a single press returns both changes.
  byKey("history.undo").click();
  expect(waiting()).toBe("2 changes");

  // Discarded once more, they don't stand between the user and the version before.
  byKey("hand.discard").click();
  expect(byKey("history.undo").ariaLabel).toBe("Undo: back to version 1");
});

test("Ctrl+Z works on a Russian keyboard", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  byKey("hand.end.earlier").click();
  expect(waiting()).toBe("1 change");
  // On this layout `key` is "я", so the shortcut can be recognised only by `code`, which names the
  // physical key.
  const keys = { key: "я", code: "KeyZ", ctrlKey: true, bubbles: true, cancelable: true };
  byKey("tl.clip-1").dispatchEvent(new KeyboardEvent("keydown", keys));
  expect(waiting()).toBeUndefined();
});

test("Ctrl+Z takes back what was changed by hand, a press at a time, before it shows another version", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.later", "{Enter}{Enter}");
  await press("tl.gap", "{Enter}");
  await press("hand.bring-back", "{Enter}"); // in place of the longer clip
  const undo = async () => {
    await userEvent.keyboard("{Control>}z{/Control}");
    return [waiting(), focusedKey()];
  };
  expect(focusedKey()).toBe("hand.make");
  // Three presses made changes, so three undos empty the list. The first removes the bring-back
  // and restores the clip made longer twice, the second leaves it longer once, and the third
  // leaves nothing.
  expect(await undo()).toEqual(["1 change", "hand.make"]);
  expect(await undo()).toEqual(["1 change", "hand.make"]);
  expect(await undo()).toEqual([undefined, "tl.clip-1"]);
  // No undo may reach the main process while changes by hand remain. The fourth press is the first
  // to go back a version.
  expect(main.asked).not.toContain("undo");
  await undo();
  await expect.poll(said).toBe("Back to version 1");
});

test.each([
  {
    by: "its keys",
    close: async () => {
      const keys = { key: "w", ctrlKey: true, bubbles: true, cancelable: true };
      byKey("hand.words").dispatchEvent(new KeyboardEvent("keydown", keys));
      // Closing by keys goes through the main process, so the test waits for its state to be
      // cleared before it reopens.
      await expect.poll(() => main.state).toBeNull();
    },
  },
  { by: "its title bar", close: () => window.dispatchEvent(new Event("beforeunload")) },
])("closing the window by $by keeps the words typed into a caption", async ({ close }) => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like grass");
  await close();
  reopen(madeState());
  // "Like grass" was never confirmed with Enter, yet after reopening it counts as a change.
  await expect.poll(waiting).toBe("1 change");
  byKey("hand.discard").click();
});

test("changes made by hand outlast the window, each with its own edit", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  expect(waiting()).toBe("1 change");

  // The same version number but another edit's id: waiting changes are kept by edit, so none show
  // here and the first edit's return below.
  reopen(madeState(2, {}, { id: "pond" }));
  await expect.poll(() => document.querySelector(".ws-tl-bar")).not.toBeNull();
  expect(waiting()).toBeUndefined();
  reopen(madeState());
  await expect.poll(waiting).toBe("1 change");

  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  reopen({ ...madeState(), ask: { busy: false, asked: false, left: true } }); // declined meanwhile
  await expect.poll(waiting).toBe("1 change");

  reopen(madeState(3));
  await expect.poll(() => conversation().at(-1)).toMatch(/^Your own changes were for version 2/);
  expect(waiting()).toBeUndefined();
  // Once dropped for version 3, the changes stay dropped, even when version 2 is opened again.
  reopen(madeState());
  await expect.poll(() => document.querySelector(".ws-tl-bar")).not.toBeNull();
  expect(waiting()).toBeUndefined();
});

test("changes whose price was being asked when the window closed wait only if they were refused", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  // A promise that never settles keeps the page from learning whether its request was taken before
  // it is reopened.
  main.answering = new Promise(() => {}); // the page closes first
  byKey("hand.make").click();
  const ask = { busy: true, asked: false, change: "asking" } as const;
  reopen({ ...madeState(), ask });
  await expect.poll(() => byKey("ask.field")).toHaveProperty("placeholder", "Asking Moxel…");
  // While the request is still being asked, its outcome is open, so the change must not be offered
  // a second time.
  expect(waiting()).toBeUndefined();
  // The same version with no ask under way means that the request came to nothing, so the change
  // waits again.
  show(madeState());
  await expect.poll(waiting).toBe("1 change");

  byKey("hand.make").click();
  reopen(madeState(3));
  main.answering = null;
  await expect.poll(() => document.querySelector(".ws-tl-bar")?.textContent).toContain("Version 3");
  // Version 3 is the result of the request itself, so the stored changes go quietly, without the
  // message about changes for an older version.
  expect(conversation().join()).not.toContain("Your own changes");
});
