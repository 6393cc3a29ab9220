import { expect, test } from "vitest";
import {
  call,
  click,
  isMarked,
  main,
  openOldest,
  press,
  settle,
  start,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { renderNotes } from "./render.ts";

useNotesPage();

test.each([
  { tab: "summary", marked: false },
  { tab: "thoughts", marked: true },
])("a new summary is marked: $marked, once the window opens on $tab", async ({ tab, marked }) => {
  click(`#nt-tab-${tab}`);
  pageState.windowOpen = false;
  main.summarise(await start(), "Tom buys paper.");
  await renderNotes(); // as for a change of settings
  expect(isMarked()).toBe(true);
  pageState.windowOpen = true;
  await renderNotes();
  expect(isMarked()).toBe(marked);
});

test.each([
  { next: "account", goOn: async () => main.signIn("ada") },
  { next: "recording", goOn: start },
])("an unread summary isn't marked for the next $next", async ({ goOn }) => {
  const recorded = await start();
  main.stop();
  main.summarise(recorded, "Tom buys paper.");
  expect(isMarked()).toBe(true);
  await goOn();
  expect(isMarked()).toBe(false);
});

test("a meeting recorded while the window was closed is listed as it opens on Sessions", async () => {
  click("#nt-tab-sessions");
  pageState.windowOpen = false;
  const recorded = await call("First meeting.");
  main.stop();
  main.summarise(recorded, "Tom buys paper.");
  await settle(10_000);
  pageState.windowOpen = true;
  await renderNotes();
  await settle();
  const listed = document.querySelector(".nt-open");
  expect(listed?.textContent).toContain("Tom buys paper");
  await renderNotes(); // the window gets the focus by a click on the row
  await settle();
  expect(document.querySelector(".nt-open")).toBe(listed);
});

test.each([
  { where: "in the list", open: () => press("#nt-tab-sessions") },
  { where: "in the open discussion", open: openOldest },
])("the summary that the user waits for appears $where", async ({ open }) => {
  const first = await call("We ship on Friday.");
  main.stop();
  await settle();
  await open();
  main.summarise(first, "The paper is late.");
  await settle(1_000);
  expect(byId("nt-sessions").textContent).toContain("The paper is late.");
});
