/*
 * Arms the pause handler on a bare event emitter, emits one pause from the "observe" lane, and
 * expects a single warning with the text of `accessibilityOff`, although `tellRefusal` would
 * return true.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import type { CompanionSession } from "#main/moxel/walkthrough/index.ts";
import { armErrorPause } from "./error-pause.ts";

test("a walkthrough that may not read other apps names the permission", () => {
  const session = new EventEmitter();
  const send = vi.fn();
  const message = "Turn it on.";
  armErrorPause(session as CompanionSession, {
    send,
    log: () => {},
    accessibilityOff: () => message,
    tellRefusal: () => true,
  });
  session.emit("error-paused", { lane: "observe", cause: "unreadable" });
  expect(send).toHaveBeenCalledExactlyOnceWith("notice", { message, kind: "warning" });
});
