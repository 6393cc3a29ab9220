import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createOverlayPresenter } from "../present-window.ts";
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
    const handBack = createHandBack({
      shell: { app, BrowserWindow: { getFocusedWindow: () => focused } },
      clock: createTestClock(),
      presenter: { frontmostApp: () => "notes.exe", lastAppExcept: () => null },
      ownIds: () => ["ottervale.exe"],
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
  { answer: "opens Settings, which keeps the focus", raises: true, opened: [] },
  { answer: "opens nothing, so the user's app returns", raises: false, opened: ["mail"] },
])("an answer that counts when the button is let go $answer", async ({ raises, opened }) => {
  const app = new EventEmitter();
  const clock = createTestClock();
  const asked: string[] = [];
  const handBack = createHandBack({
    shell: { app, BrowserWindow: { getFocusedWindow: () => null, getAllWindows: () => [] } },
    clock,
    presenter: { frontmostApp: () => "mail", lastAppExcept: () => "mail" },
    ownIds: () => ["ottervale"],
    openById: (id: string) => asked.push(id),
    pickers: () => null,
  } as unknown as Parameters<typeof createHandBack>[0]);
  handBack.cardTapReturnFront(handBack.cardTapMark());
  app.emit("did-become-active"); // by the press
  await clock.advance(100);
  if (raises) handBack.noteRaise();
  await clock.advance(1_000);
  expect(asked).toEqual(opened);
});

test.each([
  { name: "the last other app", opened: ["com.apple.mail"] },
  {
    name: "not System Settings, which would hide Moxel",
    since: "com.apple.systempreferences",
    opened: ["com.apple.mail"],
  },
  { name: "nothing, if another of our windows has the focus", isInUse: true, opened: [] },
  { name: "nothing, if another app is in front", isActive: false, opened: [] },
])("when Settings has closed, this comes forward: $name", (given) => {
  const app = new EventEmitter();
  const asked: string[] = [];
  const presenter = createOverlayPresenter(() => null);
  for (const bundleIdentifier of ["com.apple.mail", given.since, "com.ottervale"])
    presenter.noteFrontmostApp({ NSWorkspaceApplicationKey: { bundleIdentifier } });
  const handBack = createHandBack({
    shell: { app, BrowserWindow: { getFocusedWindow: () => given.isInUse ?? null } },
    clock: createTestClock(),
    presenter,
    ownIds: () => ["com.ottervale"],
    openById: (id: string) => asked.push(id),
  } as unknown as Parameters<typeof createHandBack>[0]);
  if (given.isActive !== false) app.emit("did-become-active");
  handBack.returnFront();
  expect(asked).toEqual(given.opened);
});
