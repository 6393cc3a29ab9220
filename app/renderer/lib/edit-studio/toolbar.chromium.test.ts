import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import {
  byKey,
  focusedKey,
  lastAsked,
  main,
  PLAN,
  said,
  show,
  useEditStudio,
} from "#dev/test-kit/page/edit-studio.chromium.ts";

useEditStudio();

const choosePreset = (value: string) => userEvent.selectOptions(byKey("preset.menu"), value);
const price = () => document.querySelector(".ws-price")?.textContent;

test("“Match a video” lets the user choose the video", async () => {
  await choosePreset("p:match-a-video");
  await expect.poll(() => byKey("preset.menu").ariaLabel).toBe("Start from: Match a video");
  const isOffered = () =>
    main.asked.includes("pick reference") ||
    document.querySelector("[data-key='cuts.styleVideo']") !== null;
  await expect.poll(isOffered).toBe(true);
});

test("a preset that there is no room for isn't blamed on its name", async () => {
  await choosePreset("save");
  main.refusal = { why: "full" };
  await userEvent.keyboard("Mine{Enter}");
  await expect.poll(said).toMatch(/^You can’t keep more presets/);
  main.refusal = null;
  await userEvent.keyboard("{Escape}");
});

test("the price is asked once, and every redraw keeps what is being typed", async () => {
  byKey("footer.show-plan").click();
  byKey("footer.show-plan").click();
  await expect.poll(price).toBe("About 73 creditsready in 3 min");
  expect(main.asked.filter((one) => one === "price")).toHaveLength(1);

  await choosePreset("save");
  await userEvent.keyboard("My ok{ArrowLeft}{ArrowLeft}");
  main.changed();
  await lastAsked().toBe("state");
  await expect.poll(focusedKey).toBe("preset.name");
  const ofInputMethod = new KeyboardEvent("keydown", { key: "Escape", isComposing: true });
  document.activeElement?.dispatchEvent(ofInputMethod);
  await userEvent.keyboard("lo{Enter}"); // the caret is where it was
  await lastAsked().toBe("save My look");
});

test("a price that is refused says why", async () => {
  const line = "Edit Studio is off.";
  main.refusal = { why: "studio-off", line };
  byKey("footer.show-plan").click();
  await expect.poll(said).toBe(line);
  main.refusal = null;
});

test("“Show the edit” works no price out", async () => {
  show({ ...PLAN, price: { state: "made", line: null, why: null } });
  await expect.poll(price).toBe("This edit is made");
  main.asked.length = 0;
  byKey("footer.show-plan").click();
  expect(price()).toBe("Opening the edit…");
  await lastAsked().toBe("price");
});
