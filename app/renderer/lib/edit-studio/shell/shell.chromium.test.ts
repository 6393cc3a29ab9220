import { expect, test } from "vitest";
import {
  byKey,
  lastAsked,
  madeState,
  main,
  show,
  showMade,
  useEditStudio,
} from "#dev/test-kit/page/edit-studio.chromium.ts";

useEditStudio();

test("a redraw while a button is held down loses no click", async () => {
  await showMade();
  const button = byKey("part.sound");
  button.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  main.asked.length = 0;
  main.changed();
  await lastAsked().toBe("state");
  expect(byKey("part.sound")).toBe(button);
  button.click();
  expect(byKey("part.sound").ariaCurrent).toBe("true");
});

test("an edit that can't be read says so, also to a screen reader", async () => {
  show({ ...madeState(), edit: null, editWhy: "unavailable" });
  await expect.poll(() => document.querySelector("h1")?.textContent).toMatch(/can’t be read/);
  expect(document.querySelector("[role=status]")?.textContent).toBe(
    "This edit can’t be read just now. Check your connection, then try again.",
  );
});

test("a closed edit says so", async () => {
  byKey("footer.cancel").click();
  await expect
    .poll(() => document.querySelector("#studio")?.textContent)
    .toContain("This edit is closed");
});
