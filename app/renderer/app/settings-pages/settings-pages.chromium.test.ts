import { expect, test, vi } from "vitest";
import {
  edit,
  GRANTS,
  holdNextSave,
  isOn,
  main,
  notice,
  ov,
  sent,
  settle,
  STORED,
  useSettingsWindow,
} from "#dev/test-kit/page/settings-window.chromium.ts";
import { deferred } from "#main/shared/async.ts";
import { byId, field, rowOf } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { flushCommits } from "../saving/index.ts";
import { readSettingsAgain, whenSettingsRead } from "./fill.ts";
import { readGate } from "./video.ts";
import { refreshWordLists } from "./vocabulary.ts";
import { showSettingsPage } from "../settings-window/pages.ts";

useSettingsWindow();

test("placeholders for settings that cannot be read are not offered for editing", async () => {
  const isOffered = () => field("resume").closest("[inert]") === null;
  const readPlaceholders = (accountEpoch: number) => {
    ov.settingsGet.mockResolvedValueOnce({
      ...STORED,
      resume: "",
      accountEpoch,
      _unreadable: true,
    });
    return readSettingsAgain();
  };
  main.stored = { ...STORED, resume: "I keep bees." };
  await readSettingsAgain();
  await readPlaceholders(1);
  expect([field("resume").value, isOffered()]).toEqual(["I keep bees.", true]);
  await readPlaceholders(2); // of another account
  expect([field("resume").value, isOffered()]).toEqual(["", false]);
  await readSettingsAgain();
  expect([field("resume").value, isOffered()]).toEqual(["I keep bees.", true]);
});

test("setup waits for the first read that is answered, and starts once", async () => {
  const start = vi.fn();
  pageState.settings = null;
  ov.settingsGet.mockRejectedValueOnce(new Error("gone"));
  vi.spyOn(console, "error").mockReturnValueOnce();
  await readSettingsAgain();
  whenSettingsRead(start);
  expect(start).not.toHaveBeenCalled();
  byId("notice").querySelector("button")?.click(); // Try Again
  await settle();
  await readSettingsAgain();
  expect(start).toHaveBeenCalledOnce();
});

test("controls are unavailable only until a read has worked", async () => {
  const failOnce = () => ov.settingsGet.mockRejectedValueOnce(new Error("busy"));
  pageState.settings = null;
  failOnce();
  await readSettingsAgain();
  expect([notice(), rowOf("resume").inert, rowOf("quit").inert]).toEqual([
    "Couldn’t read your settings.",
    true,
    false,
  ]);
  byId("notice").querySelector<HTMLElement>(".ot-btn")?.click();
  await settle();
  expect([notice(), rowOf("resume").inert]).toEqual(["", false]);
  failOnce();
  await readSettingsAgain();
  expect([field("pf-last").value, rowOf("resume").inert]).toEqual(["Keller", false]);
});

test("the Edit Studio's switch is hidden only on a clear no", async () => {
  const studioGate = vi.fn<() => Promise<unknown>>();
  Object.assign(window, { editing: { studioGate } });
  const row = byId("video-studio-row");
  const isHiddenAfter = async (answer: Promise<unknown>) => {
    studioGate.mockReturnValueOnce(answer);
    await readGate();
    return row.hidden;
  };
  expect(await isHiddenAfter(Promise.resolve({ ok: true, offered: false }))).toBe(true);
  expect(await isHiddenAfter(Promise.reject(new Error("gone")))).toBe(true); // as it was
  expect(await isHiddenAfter(Promise.resolve({ ok: false, error: "unavailable" }))).toBe(false);

  const slow = deferred<unknown>();
  studioGate.mockReturnValueOnce(slow.promise);
  const earlier = readGate();
  expect(await isHiddenAfter(Promise.resolve({ ok: true, offered: true }))).toBe(false);
  slow.resolve({ ok: true, offered: false });
  await earlier;
  expect(row.hidden).toBe(false);
});

test("of two quick colours the last one holds, and one that is not saved goes back", async () => {
  const swatch = (skin: string) =>
    byId("moxel-skin").querySelector<HTMLElement>(`[data-skin="${skin}"]`);
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  showSettingsPage("moxel");
  const release = holdNextSave();
  swatch("coral")?.focus();
  for (const key of ["End", "ArrowRight", "ArrowRight"]) press(key); // white, turquoise, coral
  release();
  await settle();
  expect(sent()).toEqual(["white", "turquoise", "coral"].map((moxelSkin) => ({ moxelSkin })));
  expect(document.activeElement?.getAttribute("aria-checked")).toBe("true");
  ov.settingsSet.mockRejectedValueOnce(new Error("gone"));
  swatch("purple")?.click();
  expect(pageState.skin).toBe("purple");
  await settle();
  expect([pageState.skin, notice()]).toEqual([
    "coral",
    "Couldn’t change Moxel’s colour. Try again.",
  ]);
});

test("a chosen photo is saved and shown, and a refused one says so", async () => {
  const tiles = () => document.querySelectorAll(".ot-avatar img").length;
  async function choose(): Promise<void> {
    const canvas = new OffscreenCanvas(9, 9);
    canvas.getContext("2d");
    const picture = await canvas.convertToBlob();
    const files = new DataTransfer();
    files.items.add(new File([picture], "me.png", { type: "image/png" }));
    const picker = field("pf-photo-file");
    Object.assign(picker, { files: files.files });
    picker.dispatchEvent(new Event("change"));
    await vi.waitFor(() => expect(ov.settingsSet).toHaveBeenCalled());
    await settle();
  }
  ov.settingsSet.mockImplementationOnce(async () => ({ ...main.stored, _rejected: ["account"] }));
  await choose();
  expect([notice(), tiles()]).toEqual(["Couldn’t save the photo. Try again.", 0]);
  ov.settingsSet.mockClear();
  await choose();
  expect(tiles()).toBe(3);
  byId("pf-photo-remove").click();
  await settle();
  expect([tiles(), byId("pf-photo-remove").hasAttribute("disabled")]).toEqual([0, true]);
});

test("choosing the default model removes the override and keeps the other tier", async () => {
  expect(field("smart-model").value).toBe("deep");
  edit("smart-model", "usual", "change");
  await flushCommits();
  expect(sent()).toEqual([{ models: { anthropic: { fast: "quick" } } }]);
});

test("a blank key is never sent, and a key that was not stored stays in its field", async () => {
  edit("apikey", " ", "change");
  await settle();
  expect(ov.keysSet).not.toHaveBeenCalled();
  edit("apikey", "secret", "change");
  await settle();
  expect([field("apikey").value, notice()]).toEqual([
    "secret",
    "Couldn’t save that change. Try again.",
  ]);
});

test("a double-click on a snippet's × spares the one that moves under the pointer", async () => {
  let snippets: Record<string, string> = { bye: "Kind regards, Ann", hi: "Hello there" };
  Object.assign(ov, {
    dictationVocabulary: async () => ({ terms: [] }),
    dictationSnippets: async () => ({ snippets }),
    async dictationRemoveSnippet({ trigger }: { trigger: string }) {
      snippets = Object.fromEntries(Object.entries(snippets).filter(([it]) => it !== trigger));
      return { ok: true };
    },
  });
  await refreshWordLists();
  for (const detail of [1, 2]) {
    document
      .querySelector("#snippet-list button")
      ?.dispatchEvent(new MouseEvent("click", { detail }));
    await settle();
  }
  expect(Object.keys(snippets)).toEqual(["hi"]);
});

test("back in the window, a new grant shows at once, however slow the account's service is", async () => {
  showSettingsPage("permissions");
  await settle();
  ov.authStatus.mockReturnValueOnce(new Promise(() => {}));
  ov.permStatus.mockResolvedValueOnce({ ...GRANTS, screen: "granted" });
  window.dispatchEvent(new Event("focus"));
  await settle();
  expect(document.querySelector('[data-grant="screen"]')?.textContent).toContain("Allowed");
  showSettingsPage("general");
});

test("a grant that was asked for offers the fix, and a login item can wait for approval", async () => {
  showSettingsPage("permissions");
  await settle();
  expect(byId("grant-screen").textContent).toBe("Allow…");
  byId("grant-screen").click();
  await settle();
  expect(byId("grant-screen").textContent).toBe("Open System Settings");
  showSettingsPage("general");
  await settle();
  byId("login-item").click();
  await settle();
  expect([isOn("login-item"), byId("login-approve").hidden]).toEqual([true, false]);
});
