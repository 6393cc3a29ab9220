import { beforeAll, expect, test, vi } from "vitest";
import { SPOKEN_YES_MS } from "#main/agents/cua/consent/spoken-consent.ts";
import { startHere } from "./app-here.ts";
import { askOnCard, cardSeen, pressAsMeant } from "./at-card.ts";
import { picture, signInHere } from "./journey.ts";

await signInHere({ paceMs: 0 });

const app = startHere("mac");
beforeAll(() => vi.waitUntil(() => app().core.account.auth.status().signedIn));
const owner = () => app().core.cards.state().card?.owner ?? null;
const notes = () => app().features.notetaker;

test("the reminder of a new recording goes before another question, and its Stop ends the notes", async () => {
  const ask = (text: string) =>
    askOnCard(app(), text, [{ id: "agent-ask-deny", label: "Not now" }]);
  ask("Send this mail to Ann?");
  notes().applyListenState(true);
  await cardSeen(app());
  expect(owner()).toBe("agent-ask");

  await pressAsMeant(app(), '[data-action="agent-ask-deny"]');
  await expect.poll(owner).toBe("nt-consent");
  const next = ask("Send another?");
  await cardSeen(app());
  await app().person.look(picture("consent-card"));
  await pressAsMeant(app(), '[data-action="nt-consent-stop"]');
  await expect.poll(() => notes().capturing()).toBe(false);
  await expect.poll(owner).toBe("agent-ask");
  next.close();
});

test("Post notice copies the notice, and the notes go on", async () => {
  notes().applyListenState(true);
  await pressAsMeant(app(), '[data-action="nt-consent-post"]');
  const copied = () => app().remote.call("clipboardText");
  await expect.poll(copied).toContain("I’m taking notes on this call with Ottervale.");
  await app().person.waitFor(
    "overlay.html",
    `document.body.innerText.includes("Paste it into the meeting chat.")`,
  );
  expect(notes().capturing()).toBe(true);
  notes().applyListenState(false);
});

test("an answer that comes while the reminder is up is shown after it", async () => {
  const { person } = app();
  notes().applyListenState(true);
  await cardSeen(app());
  await person.evaluate(
    "index.html",
    `ov.on("answer:done", () => (window.isAnswered = true)),
    ov.answerAsk({ feature: "ask", text: "Why is the sky blue?" }), 0`,
  );
  await person.waitFor("index.html", "window.isAnswered");
  await pressAsMeant(app(), '[data-action="nt-consent-known"]');
  await person.waitFor("overlay.html", `document.body.innerText.includes("Air scatters")`);
  await person.look(picture("consent-card-then-answer"));
  notes().applyListenState(false);
});

test("ordinary words keep the card and say that notes go on; a spoken no ends them", async () => {
  notes().applyListenState(true);
  await cardSeen(app());
  const heard = (words: string) =>
    notes().parts.consent?.noticeAnswerBySpeech(words, { heldSince: app().core.clock.now() });
  expect(heard("What did she say about Friday?")).toBe(false);
  await app().person.waitFor(
    "overlay.html",
    `document.body.innerText.includes("Still taking notes.")`,
  );
  await cardSeen(app());
  await app().person.look(picture("consent-card-restated"));
  await app().skipTime(SPOKEN_YES_MS); // the user has read it
  expect(heard("No, please don’t.")).toBe(true);
  expect([notes().capturing(), owner()]).not.toEqual([false, "nt-consent"]);
});

test("a call that is heard from one side for want of a permission names it", async () => {
  const { core, person } = app();
  const { captureGranted } = core.screen;
  Object.assign(core.screen, { captureGranted: () => false });
  notes().applyListenState(true);
  await person.evaluate("index.html", "ov.micFrame(new ArrayBuffer(960)), 0");
  await person.waitFor(
    "index.html",
    `document.body.textContent.includes("in the notes. Turn on Ottervale under Screen & System Audio")`,
  );
  notes().applyListenState(false);
  Object.assign(core.screen, { captureGranted });
});
