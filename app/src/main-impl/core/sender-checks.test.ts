import { expect, test } from "vitest";
import type { PageFrame } from "#main/shell/contract.ts";
import { createSenderChecks } from "./sender-checks.ts";

function window(address: string) {
  const mainFrame: PageFrame = { url: address, parent: null };
  return { isDestroyed: () => false, webContents: { mainFrame } };
}

test("trusts a frame by identity, whatever its URL", () => {
  const main = window("file:///index.html");
  const overlay = window("file:///overlay.html");
  const mark = window("file:///index.html");
  const gone = { ...window("file:///overlay.html"), isDestroyed: () => true };
  const disposed = {
    isDestroyed: () => false,
    get webContents(): never {
      throw new Error("disposed");
    },
  };
  const state = {
    win: main,
    overlays: new Map([
      [1, disposed],
      [2, gone],
      [3, overlay],
    ]),
  };
  const { fromTrustedFrame, fromTrustedAppFrame } = createSenderChecks(state);
  const frame = (of: typeof main) => of.webContents.mainFrame;
  const cases: [name: string, senderFrame: PageFrame | null, main: boolean, app: boolean][] = [
    ["main window", frame(main), true, true],
    ["its subframe", { url: "file:///index.html", parent: frame(main) }, false, false],
    ["overlay", frame(overlay), false, true],
    ["destroyed overlay", frame(gone), false, false],
    ["another window at the same address", frame(mark), false, false],
    ["no frame", null, false, false],
  ];
  for (const [name, senderFrame, isMain, isApp] of cases) {
    expect([fromTrustedFrame({ senderFrame }), fromTrustedAppFrame({ senderFrame })], name).toEqual(
      [isMain, isApp],
    );
  }
  const noWindow = createSenderChecks({ win: null, overlays: new Map() });
  expect(noWindow.fromTrustedAppFrame({ senderFrame: frame(main) })).toBe(false);
});
