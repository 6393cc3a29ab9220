import { expect, test } from "vitest";
import {
  type AnswerItem,
  decideCardAnswer,
  type Dismissal,
  type PageAnswer,
  type Tap,
} from "./card-answer.ts";

const NOW = 100_000;
const item: AnswerItem = {
  nonce: "n1",
  decision: true,
  offer: false,
  isJob: false,
  ids: ["agent-ask-approve", "agent-ask-deny", "job-permit-send"],
  ackAt: NOW - 2_000,
  answered: false,
  enteredAt: NOW - 500,
};
const laidOut = (ms: number, enteredAt: number | null = NOW - 100) => ({
  ...item,
  ackAt: NOW - ms,
  enteredAt,
});

const job = { ...item, ids: ["stop"], isJob: true };
const tap: Tap = { source: "tap", item: job, id: "stop", holderVisible: true, now: NOW };
test.each<{ said: string; press: Partial<Tap>; why: string }>([
  { said: "a job's Stop", press: {}, why: "tap" },
  {
    said: "a card's button, over which a menu may lie",
    press: { item, id: "agent-ask-approve" },
    why: "not-received",
  },
  {
    said: "a click that was on its way as the job came up",
    press: { item: { ...job, ackAt: NOW - 399 } },
    why: "too-early",
  },
  { said: "an unpainted job", press: { item: { ...job, ackAt: null } }, why: "not-painted" },
  { said: "a second click", press: { item: { ...job, answered: true } }, why: "answered" },
  { said: "another job's button", press: { id: "cancel" }, why: "not-on-card" },
  { said: "a window that stepped aside", press: { holderVisible: false }, why: "not-visible" },
])("a click somewhere on the screen, $said: $why", ({ press, why }) => {
  expect(decideCardAnswer({ ...tap, ...press })).toEqual({ ok: why === "tap", why });
});

const pointed: PageAnswer = {
  source: "renderer",
  item,
  nonce: "n1",
  id: "agent-ask-approve",
  via: "pointer",
  received: true,
  trusted: true,
  fromHolder: true,
  accessibilityOn: false,
  voiceOverOn: false,
  holderFocused: false,
  focusedAt: null,
  typing: false,
  now: NOW,
};
test.each<{ said: string; press: Partial<PageAnswer>; why: string }>([
  { said: "a yes that was seen and aimed at", press: {}, why: "pointer" },
  { said: "a press that the window didn't get", press: { received: false }, why: "not-received" },
  {
    said: "a yes under a pointer that never moved",
    press: { item: laidOut(9_000, null) },
    why: "not-entered",
  },
  {
    said: "a yes that has just come up",
    press: { item: laidOut(1_400) },
    why: "consent-too-early",
  },
  {
    said: "a tick box has the rules of a yes",
    press: { item: laidOut(1_400), id: "job-permit-send" },
    why: "consent-too-early",
  },
  {
    said: "a yes to a paid change of an edit has them, too",
    press: { item: { ...laidOut(1_400), ids: ["video-revise-yes"] }, id: "video-revise-yes" },
    why: "consent-too-early",
  },
  {
    said: "a no needs no aiming",
    press: { item: laidOut(400, null), id: "agent-ask-deny" },
    why: "pointer",
  },
  {
    said: "a click that was on its way as the card came up",
    press: { item: laidOut(399), id: "agent-ask-deny" },
    why: "too-early",
  },
  {
    said: "an unpainted card",
    press: { item: { ...item, ackAt: null } },
    why: "not-painted",
  },
  { said: "a second click", press: { item: { ...item, answered: true } }, why: "answered" },
  { said: "another card's button", press: { id: "video-start" }, why: "not-on-card" },
  {
    said: "a job's Stop, whose click was seen",
    press: { item: job, id: "stop" },
    why: "judged",
  },
])("a press with the pointer, $said: $why", ({ press, why }) => {
  expect(decideCardAnswer({ ...pointed, ...press })).toEqual({ ok: why === "pointer", why });
});

const voiced: PageAnswer = {
  ...pointed,
  via: "assistive",
  received: false,
  accessibilityOn: true,
  voiceOverOn: true,
  holderFocused: true,
  focusedAt: NOW - 1_000,
};
const unfocused = { holderFocused: false, focusedAt: null };
test.each<{ said: string; press: Partial<PageAnswer>; why: string }>([
  { said: "VoiceOver presses the focused answer", press: {}, why: "assistive" },
  { said: "Return was meant for another app", press: { via: "keyboard" }, why: "keyboard" },
  {
    said: "a job's Stop may be pressed by key",
    press: { ...unfocused, item: job, id: "stop", voiceOverOn: false, via: "keyboard" },
    why: "keyboard",
  },
  { said: "accessibility is off", press: { accessibilityOn: false }, why: "no-accessibility" },
  { said: "another helper than VoiceOver", press: { voiceOverOn: false }, why: "not-voiceover" },
  { said: "dictation types", press: { typing: true }, why: "typing" },
  { said: "the keyboard is elsewhere", press: { holderFocused: false }, why: "not-focused" },
  { said: "it only just came here", press: { focusedAt: NOW - 999 }, why: "focus-too-new" },
  { said: "the card was painted anew", press: { nonce: "n0" }, why: "stale" },
  { said: "another overlay speaks", press: { fromHolder: false }, why: "not-holder" },
  { said: "a foreign frame speaks", press: { trusted: false }, why: "untrusted" },
])("from the page, $said: $why", ({ press, why }) => {
  const ok = why === "assistive" || (press.item === job && why === "keyboard");
  expect(decideCardAnswer({ ...voiced, ...press })).toEqual({ ok, why });
});

test.each([
  { said: "a question stays", of: { decision: true }, why: "decision" },
  { said: "an offer closes", of: { decision: true, offer: true }, why: "dismiss" },
  { said: "a notice closes", of: { decision: false }, why: "dismiss" },
  {
    said: "a notice stays that came up between the clicks of a double-click",
    of: { decision: false, ackAt: NOW - 399 },
    why: "too-early",
  },
  {
    said: "a notice closes whose place the page could not tell",
    of: { decision: false, ackAt: null },
    why: "dismiss",
  },
])("closed without an answer, $said", ({ of, why }) => {
  const { trusted, fromHolder, nonce, now } = voiced;
  const close: Dismissal = {
    source: "dismiss",
    item: { ...item, ...of },
    trusted,
    fromHolder,
    nonce,
    now,
  };
  expect(decideCardAnswer(close).why).toBe(why);
});
