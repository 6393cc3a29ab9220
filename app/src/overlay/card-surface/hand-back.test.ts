import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestFrontApps } from "#dev/test-kit/front-apps.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createHandBack } from "./hand-back.ts";

test.each([
  { system: "macOS", tellsActive: true, settings: false, opened: ["notes.exe"] },
  { system: "Windows, which does not report an active app", opened: ["notes.exe"] },
  { system: "Windows, with Settings in use", settings: true, opened: [] },
])(
  "a question read by a screen reader gives the keyboard back: $system",
  ({ tellsActive = false, settings = false, opened }) => {
    const app = new EventEmitter();
    const asked: string[] = [];
    let focused: unknown = null;
    const overlay = {
      isDestroyed: () => false,
      isFocused: () => focused === overlay,
      focus() {
        focused = overlay;
        if (tellsActive) app.emit("did-become-active");
      },
      setFocusable(on: boolean) {
        if (!on) focused = settings ? "settings" : null;
      },
    } as unknown as ShellWindow;
    const { frontApps, comesForward } = createTestFrontApps();
    comesForward({ bundleIdentifier: "notes.exe" });
    const handBack = createHandBack({
      shell: { app, BrowserWindow: { getFocusedWindow: () => focused } },
      clock: createTestClock(),
      frontApps,
      openById: (id: string) => asked.push(id),
      pickers: () => null,
      focusReleased() {},
    } as unknown as Parameters<typeof createHandBack>[0]);
    handBack.cardFocusHolder(true, overlay);
    handBack.cardFocusHolder(false, overlay);
    expect(asked).toEqual(opened);
  },
);

test.each([
  { answer: "opens Settings, which keeps the focus", hears: ["press", "raise"], opened: [] },
  { answer: "is heard of before its press", hears: ["raise", "press"], opened: [] },
  { answer: "opens nothing, so the user's app returns", hears: ["press"], opened: ["mail"] },
])("an answer that counts when the button is let go $answer", async ({ hears, opened }) => {
  const app = new EventEmitter();
  const clock = createTestClock();
  const asked: string[] = [];
  const { frontApps, comesForward } = createTestFrontApps();
  comesForward({ bundleIdentifier: "mail" });
  const handBack = createHandBack({
    shell: { app, BrowserWindow: { getFocusedWindow: () => null, getAllWindows: () => [] } },
    clock,
    frontApps,
    openById: (id: string) => asked.push(id),
    pickers: () => null,
  } as unknown as Parameters<typeof createHandBack>[0]);
  for (const what of hears) {
    if (what === "raise") handBack.noteRaise();
    else handBack.cardTapReturnFront(handBack.cardTapMark());
    await clock.advance(100);
  }
  app.emit("did-become-active");
  await clock.advance(1_000);
  expect(asked).toEqual(opened);
});

const MAIL = "com.apple.mail";
const EDITOR = "com.apple.FinalCut";
test.each<{
  name: string;
  /** The apps that came forward since the user was in Mail. */
  since?: string[];
  isInUse?: true;
  isActive?: false;
  /** An editor was asked to open a file. */
  starts?: true;
  opened: string[];
}>([
  { name: "the last other app", opened: [MAIL] },
  {
    name: "not System Settings, which would hide Moxel",
    since: ["com.apple.systempreferences"],
    opened: [MAIL],
  },
  { name: "nothing, if another of our windows has the focus", isInUse: true, opened: [] },
  { name: "nothing, if another app is in front", isActive: false, opened: [] },
  { name: "nothing, while an editor is starting", starts: true, opened: [] },
  { name: "the editor, once it has started", starts: true, since: [EDITOR], opened: [EDITOR] },
])("when a window of ours has closed, this comes forward: $name", async (given) => {
  const app = new EventEmitter();
  const clock = createTestClock();
  const asked: string[] = [];
  const { frontApps, comesForward } = createTestFrontApps();
  comesForward({ bundleIdentifier: MAIL });
  const handBack = createHandBack({
    shell: { app, BrowserWindow: { getFocusedWindow: () => given.isInUse ?? null } },
    clock,
    frontApps,
    openById: (id: string) => asked.push(id),
  } as unknown as Parameters<typeof createHandBack>[0]);
  if (given.starts) handBack.noteStarting();
  for (const bundleIdentifier of [...(given.since ?? []), "com.ottervale"])
    comesForward({ bundleIdentifier });
  if (given.isActive !== false) app.emit("did-become-active");
  handBack.returnFront();
  await clock.advance(0);
  expect(asked).toEqual(given.opened);
});
