import { userEvent } from "vitest/browser";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import "#page/look/tokens.css";
import "#page/look/say.css";
import "./panel.css";
import type { PanelEvent, PanelState } from "#bridge/types/panel.ts";
import html from "../../panel.html?raw";
import { createPanelPage } from "./panel.ts";

const sent: PanelEvent[] = [];
let push = (_state: PanelState) => {};
const CLOSED: PanelState = {
  v: 1,
  view: "closed",
  focus: false,
  edge: "bottom",
  backdrop: "solid",
  phase: "idle",
  steps: [],
  pills: [],
  draft: { seq: 0, text: "" },
  skin: "turquoise",
  card: null,
  isTalkOn: true,
};
const show = (state: Partial<PanelState>) => push({ ...CLOSED, ...state });
const BOX = { view: "compose", focus: true, phase: "expanded" } as const;
const heard = (event: PanelEvent["event"]) => sent.filter((one) => one.event === event);
const field = () =>
  document.querySelector<HTMLTextAreaElement>("#field") ?? expect.fail("no field");
const seen = () =>
  document.querySelector<HTMLElement>(".panel")?.innerText.replaceAll(/\s+/g, " ").trim();
const view = () => document.documentElement.dataset["view"];

beforeAll(() => {
  document.body.innerHTML = /<body>([^]*)<script/.exec(html)?.[1] ?? "";
  document.documentElement.dataset["view"] = "closed";
  createPanelPage(document, {
    send: (event) => sent.push(event),
    pathOf: () => "",
    onState: (listener) => {
      push = listener;
    },
  });
});
beforeEach(async () => {
  show(CLOSED);
  await expect.poll(view).toBe("closed");
  sent.length = 0;
});
afterAll(() => {
  for (const name of Object.keys(document.documentElement.dataset))
    delete document.documentElement.dataset[name];
});

test("a question is typed and sent as soon as the box is there", async () => {
  show({ phase: "listening", view: "status" });
  expect(seen()).toBe("Listening");
  show(BOX);
  show({ ...BOX, phase: "listening" }); // the user dictates into it
  expect(seen()).toBe("Listening How can I help right now?");
  show({ ...BOX, pills: [{ id: "ctx-reply", label: "Draft a reply", symbol: "" }] });
  expect(heard("caret")).toHaveLength(1);
  expect(seen()).toBe("Hold Ctrl+Win to talk How can I help right now? Draft a reply");
  await userEvent.keyboard("Why?{Enter}{Enter}");
  expect(heard("draftChanged").at(-1)).toEqual({ event: "draftChanged", text: "Why?" });
  expect(heard("composeSubmit")).toEqual([{ event: "composeSubmit", text: "Why?" }]);
  await userEvent.click(document.querySelector("#pills button") ?? document.body);
  await userEvent.dblClick(document.querySelector("#speak") ?? document.body); // counts once
  await userEvent.keyboard("{Escape}");
  expect(sent.filter(({ event }) => event !== "size").slice(-3)).toEqual([
    { event: "quickAction", id: "ctx-reply" },
    { event: "composeSubmit", text: "__mic_toggle__" },
    { event: "dismiss" },
  ]);
});

test("the box names the talk keys only while they work", () => {
  show({ ...BOX, isTalkOn: false });
  expect(seen()).toBe("How can I help right now?");
  show(BOX);
  expect(seen()).toMatch(/^Hold Ctrl\+Win to talk/);
});

test("a question typed after a long pasted text is sent with it", async () => {
  show(BOX);
  const mail = "Dear Ann, the meeting is moved to Friday. ".repeat(60);
  document.execCommand("insertText", false, mail); // as a paste
  await userEvent.keyboard("What does she want?{Enter}");
  expect(heard("composeSubmit")).toMatchObject([{ text: `${mail}What does she want?` }]);
});

test("a new draft replaces the typed text, an old one never does", async () => {
  show(BOX);
  await userEvent.keyboard("my own words");
  show({ ...BOX, draft: { seq: 0, text: "old" } });
  expect(field().value).toBe("my own words");
  show({ ...BOX, draft: { seq: 1, text: "Summarise this: " } });
  await userEvent.keyboard("page 2");
  expect(field().value).toBe("Summarise this: page 2");
});

test("the next question replaces one that has come back, and a word added at its end doesn't", async () => {
  const draft = { seq: 2, text: "Who is Ada? ", selected: true };
  show({ draft });
  show({ ...BOX, draft });
  await userEvent.keyboard("{End}And Bea?");
  expect(field().value).toBe("Who is Ada? And Bea?");
  show({ draft: { ...draft, seq: 3 } });
  show({ ...BOX, draft: { ...draft, seq: 3 } });
  await userEvent.keyboard("Who is Cleo?");
  expect(field().value).toBe("Who is Cleo?");
});

test("a question that has come back is not selected while the user dictates", () => {
  const draft = { seq: 4, text: "Who is Ada? ", selected: true };
  const selected = () =>
    field().value.slice(field().selectionStart ?? 0, field().selectionEnd ?? 0);
  show({ ...BOX, draft });
  expect(selected()).toBe("Who is Ada? ");
  show({ ...BOX, draft, phase: "listening" });
  expect([field().selectionStart, selected()]).toEqual([12, ""]);
  show({ ...BOX, draft: { ...draft, seq: 5 }, phase: "listening" }); // it comes back meanwhile
  expect([field().selectionStart, selected()]).toEqual([12, ""]);
});

test("Escape that discards an input method's suggestion leaves the box open", () => {
  show(BOX);
  const escape = (isComposing: boolean) =>
    field().dispatchEvent(
      new KeyboardEvent("keydown", { key: "Escape", bubbles: true, isComposing }),
    );
  escape(true);
  expect(heard("dismiss")).toHaveLength(0);
  escape(false);
  expect(heard("dismiss")).toHaveLength(1);
});

test("keeps its last content while closing", ({ onTestFinished }) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const motions = () => document.querySelector(".panel")?.getAnimations() ?? [];
  show({ view: "status", phase: "speaking", edge: "left" });
  for (const rise of motions()) rise.finish();
  show(CLOSED);
  expect(motions().map(({ playState }) => playState)).toEqual(["running"]);
  expect([seen(), view(), document.documentElement.dataset["edge"]]).toEqual([
    "Speaking",
    "status",
    "left",
  ]);
  show({ view: "status", phase: "thinking" }); // and comes back if Moxel has more to say
  vi.runAllTimers();
  expect([seen(), view()]).toEqual(["Thinking", "status"]);
  show(CLOSED);
  vi.runAllTimers();
  expect(view()).toBe("closed");
});

test("a notice asks for the room its words need, and more while it can be closed", async () => {
  const notice = (text: string) =>
    show({ view: "card", card: { text, actions: [], kind: "info", timeoutMs: 0 } });
  const widths = () =>
    sent.flatMap((one) => (one.event === "size" && one.width ? [one.width] : []));
  notice("Saved to your notes, and sent to everybody who was there.");
  notice("Saved.");
  const [long = 0, short = 0] = widths();
  expect(short).toBeLessThan(long / 2);
  // The pointer would miss a panel that is still rising.
  for (const rise of document.querySelector(".panel")?.getAnimations() ?? []) rise.finish();
  await userEvent.hover(document.querySelector("#notice") ?? document.body);
  await expect.poll(() => widths().at(-1)).toBeGreaterThan(short);
  await userEvent.click(document.querySelector("#notice button") ?? document.body);
  expect(heard("cardDismiss")).toHaveLength(1);
  await userEvent.unhover(document.querySelector("#notice") ?? document.body);
});
