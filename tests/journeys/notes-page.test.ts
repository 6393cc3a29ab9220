import { beforeAll, expect, test, vi } from "vitest";
import { crashMainWindow, IS_NEW_PAGE, startHere } from "./app-here.ts";
import { picture, signInHere } from "./journey.ts";

await signInHere({ paceMs: 0 });

/** When each frame arrived, and its size. */
const heard = { you: [] as number[], them: [] as number[], sizes: new Set<number>() };

// On Windows the page captures both sides of a call.
const app = startHere("windows", ({ features }) => {
  const { pushAudio } = features.knowledge;
  Object.assign(features.knowledge, {
    pushAudio(channel: "you" | "them", frame: Uint8Array) {
      heard[channel].push(performance.now());
      heard.sizes.add(frame.byteLength);
      pushAudio(channel, frame);
    },
  });
});

beforeAll(() => vi.waitUntil(() => app().core.account.auth.status().signedIn));

const inPage = (code: string) => app().person.evaluate("index.html", code);
const shows = (code: string) => app().person.waitFor("index.html", code);

test("Start notes sends both sides as 30 ms frames, and the bars move", async () => {
  const { core, person } = app();
  core.window.present();
  await person.clickOn("index.html", "#tab-notes");
  await person.clickOn("index.html", "#nt-start");
  await shows(`document.querySelector("#nt-start").textContent === "Stop"`);
  await vi.waitUntil(() => heard.you.length > 200 && heard.them.length > 50);
  await shows(`[...document.querySelectorAll("#nt-wave > i")].some(
    (bar) => Number(bar.style.getPropertyValue("--level")) > 0.3)`);
  await person.look(picture("notes-recording"));
  const span = (heard.you.at(-1) ?? 0) - (heard.you[0] ?? 0);
  // Not faster than real time. How much slower depends on the machine.
  expect(span / (heard.you.length - 1)).toBeGreaterThan(25);
  expect([...heard.sizes]).toEqual([960]);

  await person.clickOn("index.html", "#nt-start");
  await shows(`document.querySelector("#nt-start").textContent === "Start notes"`);
  const { length } = heard.you;
  await inPage("new Promise((done) => setTimeout(done, 300))");
  expect(heard.you.length - length).toBeLessThan(5);
});

test("words of a call that ends while its page has crashed are in its notes", async () => {
  const { notetaker } = app().features;
  heard.you.length = 0;
  notetaker.applyListenState(true);
  await vi.waitUntil(() => heard.you.length > 0);
  await crashMainWindow(app());
  notetaker.discussion().transcript.add({ channel: "them", text: "By Thursday." });
  notetaker.applyListenState(false);
  await shows(IS_NEW_PAGE);
  await shows(`ov.sessionList()
    .then(([newest]) => ov.sessionLoad(newest?.id ?? ""))
    .then((it) => it?.transcript[0]?.text === "By Thursday.")`);
});

test("a microphone that opens far too late starts no notes", async () => {
  heard.you.length = 0;
  await inPage(`(() => {
    const { now } = Date;
    const ask = navigator.mediaDevices.getUserMedia;
    navigator.mediaDevices.getUserMedia = async function (wanted) {
      Date.now = () => now() + 61_000;
      return ask.call(this, wanted);
    };
  })()`);
  await app().person.clickOn("index.html", "#nt-start");
  await shows(`[...document.querySelectorAll("#set-status, #notice p")].some(
    ({ textContent }) => textContent.includes("Nothing is being recorded."))`);
  expect(await inPage(`ov.captureState()`)).toMatchObject({ active: false });
  await inPage("delete navigator.mediaDevices.getUserMedia");
});
