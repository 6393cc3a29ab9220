import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import {
  byKey,
  focusedKey,
  madeState,
  main,
  press,
  show,
  showMade,
  waiting,
  useEditStudio,
} from "#dev/test-kit/page/edit-studio.chromium.ts";

useEditStudio();

test("behind the Export sheet nothing can be reached, and Escape puts it down", async () => {
  show(madeState());
  await expect.poll(() => document.querySelector("[data-key='footer.export']")).not.toBeNull();
  byKey("footer.export").click();
  expect(focusedKey()).toBe("export.codec.0");
  expect(document.querySelectorAll(".ws > :not([inert])")).toHaveLength(1);
  await userEvent.keyboard("{Escape}");
  expect(document.querySelector("[role=dialog]")).toBeNull();
  expect(focusedKey()).toBe("footer.export");
});

test("the Export sheet offers to make the words typed into a caption a version first", async () => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like grass");
  byKey("footer.export").click();
  expect(document.querySelector("[role=dialog]")?.textContent).toContain("1 change isn’t made yet");
  byKey("export.make").click();
  await expect.poll(waiting).toBeUndefined();
  expect(main.asked.at(-1)).toMatch(/^edit .*"base":2/);
  expect(document.querySelector("[role=dialog]")).toBeNull();
});
