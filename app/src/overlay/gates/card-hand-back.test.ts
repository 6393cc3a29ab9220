import { expect, test } from "vitest";
import { decideCardHandBack, type HandBackState } from "./card-hand-back.ts";

const typing: HandBackState = {
  front: "com.apple.Notes",
  isOurs: false,
  lastOther: "com.apple.Notes",
  activeBefore: false,
  ownInUse: false,
  panelOpen: false,
  active: true,
  raised: false,
  newWindow: false,
};
const ours = { isOurs: true, activeBefore: true };
test.each<{ said: string; state: Partial<HandBackState>; act: string; to?: string }>([
  { said: "the user typed in Notes", state: {}, act: "restore", to: "com.apple.Notes" },
  {
    said: "the click hasn't made us active yet",
    state: { active: false },
    act: "wait",
    to: "com.apple.Notes",
  },
  { said: "they were in Settings", state: { ...ours, ownInUse: true }, act: "none" },
  {
    said: "we were in front with no window in use",
    state: ours,
    act: "restore",
    to: "com.apple.Notes",
  },
  { said: "the answer opened Settings", state: { raised: true }, act: "none" },
  { said: "it opened a window", state: { newWindow: true }, act: "none" },
  { said: "a file panel waits for them", state: { panelOpen: true }, act: "none" },
  { said: "the previous app is unknown", state: { front: null }, act: "none" },
])("$said: $act", ({ state, act, to }) => {
  const verdict = decideCardHandBack({ ...typing, ...state });
  expect([verdict.act, "to" in verdict ? verdict.to : undefined]).toEqual([act, to]);
});
