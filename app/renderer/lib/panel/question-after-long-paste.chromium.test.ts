/*
 * Mounts the panel's real markup in a browser and checks that a typed question joins a long text
 * already in the box. State goes in through the captured listener, and events come out in a shared
 * list that the test searches afterwards.
 */
import { userEvent } from "vitest/browser";
import { beforeAll, expect, test } from "vitest";
import "#page/look/tokens.css";
import "#page/look/say.css";
import "./panel.css";
import type { PanelEvent, PanelState } from "#bridge/types/panel.ts";
import html from "../../panel.html?raw";
import { createPanelPage } from "./panel.ts";

const sent: PanelEvent[] = [];
/**
 * Does nothing until createPanelPage hands over its listener in beforeAll, so the test must not
 * push earlier.
 */
let push = (_state: PanelState) => {};

beforeAll(() => {
  document.body.innerHTML = /<body>([^]*)<script/.exec(html)?.[1] ?? "";
  createPanelPage(document, {
    send: (event) => sent.push(event),
    pathOf: () => "",
    onState: (listener) => {
      push = listener;
    },
  });
});

test("a question typed after a long pasted text is sent with it", async () => {
  const box = {
    view: "compose",
    focus: true,
    phase: "expanded",
    edge: "bottom",
    backdrop: "solid",
  } as const;
  const rest = {
    v: 1,
    steps: [],
    pills: [],
    draft: { seq: 0, text: "" },
    skin: "turquoise",
    card: null,
    isTalkOn: true,
  } as const;
  push({ ...box, ...rest });
  // 2,520 characters; the trailing space separates it from the question.
  const mail = "Dear Ann, the meeting is moved to Friday. ".repeat(60);
  document.execCommand("insertText", false, mail); // as a paste
  await userEvent.keyboard("What does she want?{Enter}");
  const question = sent.find((one) => one.event === "composeSubmit");
  expect(question).toMatchObject({ text: `${mail}What does she want?` });
});
