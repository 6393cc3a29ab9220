import { describe, expect, test, vi } from "vitest";
import { simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { DevClipboardItem } from "#dev/shell/electron-api/clipboard.ts";
import { createMacAdapter } from "#main/platform/mac/index.ts";
import { deferred } from "#main/shared/async.ts";
import { createAxReader } from "./reader/index.ts";
import { createTextInjector, ERASE_MAX, type TextInjectDeps } from "./text-inject.ts";

type Input = ReturnType<TextInjectDeps["input"]>;

function memoryClipboard(): TextInjectDeps["clipboard"] & { text: () => string } {
  let text = "mine";
  return {
    text: () => text,
    clear: () => void (text = ""),
    readText: async () => text,
    writeText: async (fresh) => void (text = fresh),
    read: async () => [new DevClipboardItem({ "text/plain": new Blob([text]) })],
    async write([entry]) {
      const value = await entry?.getType("text/plain");
      if (value instanceof Blob) text = await value.text();
    },
  };
}

/** An injector over a fake system that records its calls. */
function typist({ secure = false, ...more }: Partial<Input> & { secure?: boolean } = {}) {
  const log: string[] = [];
  const clipboard = memoryClipboard();
  const clock = createTestClock();
  const input: Input = {
    injectRun: async (argv, text) => {
      log.push(`${argv.join(" ")}|${text}`);
      return { ok: true, tier: "ax-selection" };
    },
    pasteKeystroke: async () => {
      log.push(`paste ${clipboard.text()}`);
      return { ok: true };
    },
    postKey: async (key) => {
      log.push(key);
      return { ok: true };
    },
    hasTextInput: () => true,
    textByPaste: () => false,
    ...more,
  };
  const readSelection = async () => ({ secure });
  const deps = { clipboard, ClipboardItem: DevClipboardItem, clock, readSelection };
  return { log, clipboard, clock, ...createTextInjector({ input: () => input, ...deps }) };
}
const byPaste = { textByPaste: () => true };

test("each way of typing reaches the inserter with its text whole", async () => {
  const { log, insertText, replaceText, injectText } = typist();
  await insertText("a\r\nb", { collapseNewlines: true, args: ["--slow"] });
  await replaceText("b", 3);
  await replaceText("", 5);
  await replaceText("c", -1);
  await injectText("all");
  expect(log).toEqual([
    "--insert --slow|a  b",
    "--replace 3|b",
    "--replace 5|",
    "--insert|c",
    "|all",
  ]);
});

test("nothing to type and nothing to erase does nothing", async () => {
  const { log, insertText, replaceText, pasteText } = typist();
  const nothing = { ok: false, reason: "no-text" };
  expect(await insertText("")).toEqual(nothing);
  expect(await replaceText("", 0)).toEqual(nothing);
  expect(await pasteText("")).toEqual(nothing);
  expect(log).toEqual([]);
});

test("reports typing while it runs, including when it fails", async () => {
  const reply = deferred<unknown>();
  const { insertText, typingNow } = typist({ injectRun: () => reply.promise });
  const typing = insertText("a");
  expect(typingNow()).toBe(true);
  reply.resolve({ ok: false, reason: "cannot-focus" });
  expect(await typing).toEqual({ ok: false, reason: "cannot-focus" });
  expect(typingNow()).toBe(false);
});

test("an app that refuses writing gets a paste, and the text stays on the clipboard", async () => {
  const { log, clipboard, clock, insertText } = typist();
  expect(await insertText("hi", { usePasteboard: true })).toEqual({ ok: true, tier: "paste" });
  await clock.advance(5000);
  expect([log, clipboard.text()]).toEqual([["paste hi"], "hi"]);
  const none = typist({ hasTextInput: () => false });
  expect(await none.pasteText("hi")).toEqual({ ok: false, reason: "not-darwin" });
  expect(none.clipboard.text()).toBe("mine");
});

describe("where text goes in only by pasting", () => {
  test("the user's clipboard comes back, after two pastes and after a failed one", async () => {
    const keys = { ...byPaste, pasteKeystroke: vi.fn() };
    keys.pasteKeystroke.mockResolvedValueOnce({ ok: true });
    keys.pasteKeystroke.mockResolvedValueOnce({
      ok: false,
      reason: "failed",
      detail: "no front app",
    });
    const { clipboard, clock, insertText } = typist(keys);
    await insertText("one");
    await clock.advance(100);
    expect(await insertText("two")).toEqual({ ok: false, tier: "paste", reason: "no front app" });
    expect(clipboard.text()).toBe("two");
    await clock.advance(5000);
    expect(clipboard.text()).toBe("mine");
  });

  test("keeps what the user copies meanwhile", async () => {
    const { clipboard, clock, insertText } = typist(byPaste);
    await insertText("one");
    await clipboard.writeText("copied just now");
    await clock.advance(5000);
    expect(clipboard.text()).toBe("copied just now");
  });

  test("a replacement erases exactly what was typed", async () => {
    const { log, insertText, replaceText } = typist(byPaste);
    await insertText("ok 👍");
    await replaceText("fine", 5);
    expect(log).toEqual(["paste ok 👍", ...Array(4).fill("delete"), "paste fine"]);
  });

  test("refuses a password field and an overlong replacement", async () => {
    const secure = typist({ ...byPaste, secure: true });
    expect(await secure.insertText("a")).toEqual({ ok: false, reason: "secure-field" });
    expect(await secure.replaceText("a", 2)).toEqual({ ok: false, reason: "secure-field" });
    expect([secure.log, secure.clipboard.text()]).toEqual([[], "mine"]);
    const long = typist(byPaste);
    expect(await long.replaceText("a", ERASE_MAX + 1)).toEqual({ ok: false, reason: "too-long" });
    expect(long.log).toEqual([]);
  });
});

const simulate = simulatedSystem("mac");
test("through the system's own helpers, words go in at the caret, are swapped and read back", async () => {
  const { desktop, io } = await simulate("morning");
  const { input, screen } = createMacAdapter(io);
  const ax = createAxReader({
    hasReader: () => screen.hasReader() === true,
    readerPath: () => screen.axBinaryPath(),
    run: (argv) => screen.axRun(argv, { timeoutMs: 30_000 }),
    now: () => 0,
  });
  const field = createTextInjector({
    input: () => input,
    clipboard: memoryClipboard(),
    ClipboardItem: DevClipboardItem,
    clock: createTestClock(),
    readSelection: ax.readSelection,
  });
  const before = desktop.focusedField()?.text ?? { value: "", caret: 0 };
  expect(await field.insertText("Hallo 👋")).toMatchObject({ ok: true });
  expect(await field.replaceText("Hello", "Hallo 👋".length)).toMatchObject({ ok: true });
  const value = before.value.slice(0, before.caret) + "Hello" + before.value.slice(before.caret);
  const cursor = before.caret + "Hello".length;
  expect(await field.readFieldContext()).toEqual({ ok: true, value, cursor, selLength: 0 });

  const scene = await ax.readFrontmostScene();
  const front = await ax.readFrontmost();
  expect(scene).toMatchObject({ available: true, menusSource: "live", app: front.app });
  expect(scene.targets.filter(({ focused }) => focused)).toMatchObject([{ value }]);
  expect(front.targets.some(({ focused }) => focused)).toBe(true);
  const share = desktop.find("Style")?.at;
  expect(scene.targets.find(({ label }) => label === "Style")?.bounds).toEqual({
    x: share?.x,
    y: share?.y,
    w: share?.width,
    h: share?.height,
  });
});
