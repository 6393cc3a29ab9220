/*
 * Checks that the sender check decides whether a handler runs, that errors of one-way listeners
 * end in `onFault`, and that registering without a check throws. The listener test builds its
 * registry on a fake `ipcMain`, so it can call the stored listeners directly and collect their
 * faults.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createChannelRegistry, type SenderCheck } from "./channel-registry.ts";

test("handles a request from an allowed frame, and refuses others without calling the handler", async () => {
  const channels = createTestChannels();
  const heard: unknown[] = [];
  const { registry, fromTrustedFrame, fromTrustedAppFrame } = channels;
  registry.handle("notes:set", fromTrustedFrame, (_event, text) => {
    heard.push(text);
    return { ok: true, bytes: 4 };
  });
  // The explicit null replaces the default refusal object, so the refused panel gets null. The
  // overlay passes this check although it fails the one on "notes:set".
  registry.handle("moxel:cursor-position", fromTrustedAppFrame, () => ({ x: 1, y: 2 }), null);

  expect(await channels.ask("notes:set", "mine")).toEqual({ ok: true, bytes: 4 });
  expect(await channels.as("overlay").ask("notes:set", "theirs")).toEqual({
    ok: false,
    reason: "untrusted-frame",
  });
  expect(heard).toEqual(["mine"]);
  expect(await channels.as("overlay").ask("moxel:cursor-position")).toEqual({ x: 1, y: 2 });
  expect(await channels.as("panel").ask("moxel:cursor-position")).toBeNull();
});

test("contains synchronous and asynchronous errors of a one-way listener", async () => {
  const faults: unknown[] = [];
  const listeners = new Map<string, (event: never, ...args: unknown[]) => unknown>();
  const registry = createChannelRegistry({
    ipcMain: { handle: () => {}, on: (channel, listener) => listeners.set(channel, listener) },
    onFault: (channel, error) => faults.push([channel, error]),
  });
  registry.listen(
    "cancel",
    () => true,
    () => {
      throw "at once";
    },
  );
  registry.listen(
    "window:quit",
    () => true,
    () => Promise.reject("later"),
  );
  const event = {} as never;
  listeners.get("cancel")?.(event);
  listeners.get("window:quit")?.(event);
  // The thrown error is recorded at once, but the rejected promise reports through `catch` in a
  // microtask. Without this wait only the "cancel" fault would be in the list.
  await Promise.resolve();
  expect(faults).toEqual([
    ["cancel", "at once"],
    ["window:quit", "later"],
  ]);
});

test("no channel is registered without a sender check", () => {
  const { registry } = createTestChannels();
  // The cast gets past the compiler to reach the runtime check, which runs before anything is
  // registered and names the channel in its error.
  const missing = undefined as unknown as SenderCheck;
  expect(() => registry.handle("notes:get", missing, () => "")).toThrow(/notes:get.*sender check/);
  expect(() => registry.listen("cancel", missing, () => {})).toThrow(/cancel.*sender check/);
});
