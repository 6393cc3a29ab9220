import { expect, test, vi } from "vitest";
import {
  call,
  click,
  main,
  openOldest,
  press,
  settle,
  start,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId } from "../elements.ts";

useNotesPage();

/** In the discussion that is open in the Sessions tab. */
function renameSpeaker(to: string): void {
  click("#nt-sessions .nt-spk > button");
  const name = document.querySelector<HTMLInputElement>("#nt-sessions .nt-spk-field");
  if (name) name.value = to;
  name?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
}

test("a name given to one person leaves the others' words to them", async () => {
  await press("#nt-tab-transcript");
  await start();
  main.say("I take the budget.", { speaker: "Them", screenName: "Ana" });
  main.say("I take the venue.", { speaker: "Them", screenName: "Tom" });
  const names = [...document.querySelectorAll("#nt-transcript .who")];
  names[1]?.dispatchEvent(new MouseEvent("dblclick"));
  const input = document.querySelector<HTMLInputElement>(".nt-rename");
  if (input) input.value = "Tom Baker";
  input?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await settle();
  main.stop();
  await settle();
  const [ana, tom] = main.records()[0]?.transcript ?? [];
  expect(ana).not.toMatchObject({ speaker: "Tom Baker" });
  expect(tom).toMatchObject({ speaker: "Tom Baker" });
});

test("a speaker's name that can't be stored is not shown as if it were, and the user is told", async () => {
  const { id } = main.sessions.saveSession({
    transcript: [{ channel: "them", speaker: "Speaker 2", text: "Good morning." }],
  });
  await openOldest();
  main.state.isDiskFull = true;
  renameSpeaker("Tom");
  await settle();
  expect(byId("nt-sessions").textContent).not.toContain("Tom");
  expect(main.state.unsaved).toEqual(["write-failed"]);
  vi.spyOn(main.ov, "sessionDelete").mockResolvedValue(false);
  await press(".nt-all");
  await press(".nt-delete");
  expect(byId("notice").textContent).toContain("Couldn’t delete the discussion. Try again.");
  expect(main.sessions.has(id)).toBe(true);
});

test("two names that are accepted at once are both stored, and keep the summary that came meanwhile", async () => {
  const speakers = ["Speaker 2", "Speaker 3"];
  const record = main.sessions.saveSession({
    transcript: speakers.map((speaker) => ({ channel: "them", speaker, text: "Good morning." })),
    speakerSuggestions: [
      { label: "Speaker 2", name: "Ana", from: "invite" },
      { label: "Speaker 3", name: "Ben", from: "invite" },
    ],
  });
  await openOldest();
  main.sessions.saveSession({ ...record, aiNotes: "We ship on Friday." });
  for (const use of document.querySelectorAll<HTMLElement>("#nt-sessions .nt-spk-use")) use.click();
  await settle();
  expect(main.records()).toMatchObject([
    { aiNotes: "We ship on Friday.", transcript: [{ speaker: "Ana" }, { speaker: "Ben" }] },
  ]);
});

test("a name given in the last meeting's record reaches its summary and its late words", async () => {
  const first = await call("Hello.");
  main.stop();
  await start();
  await openOldest();
  main.summarise(first, "Speaker 2 will call.");
  await settle();
  renameSpeaker(" Tom  Baker ");
  await settle();
  main.say("Bye.", {}, first);
  await settle(5_000);
  const { aiNotes, transcript = [] } = main.records()[0] ?? {};
  expect(aiNotes).toBe("Tom Baker will call.");
  expect(transcript).toMatchObject([{ speaker: "Tom Baker" }, { speaker: "Tom Baker" }]);
});
