import { expect, test, vi } from "vitest";
import { createEvent } from "./events.ts";

test("an event reaches the remaining listeners when one throws or unsubscribes", () => {
  vi.spyOn(console, "error").mockReturnValue();
  const event = createEvent<[step: number]>("step");
  const seen: string[] = [];
  const unsubscribe = event.on((step) => {
    seen.push(`once ${step}`);
    unsubscribe();
    throw new Error("broken");
  });
  event.on((step) => seen.push(`always ${step}`));
  event.emit(1);
  event.emit(2);
  expect(seen).toEqual(["once 1", "always 1", "always 2"]);
});
