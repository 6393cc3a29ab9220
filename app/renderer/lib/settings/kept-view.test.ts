// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { KeptRow } from "#bridge/types/settings.ts";
import markup from "../../index.html?raw";
import { KeptView } from "./kept-view.ts";

const OFFER: KeptRow = {
  kind: "offer",
  title: "Kept data",
  line: "Bring it back?",
  bring: "Bring it back",
  notNow: "Not now",
};
const KEPT: KeptRow = {
  kind: "kept",
  title: "Kept data",
  line: "Set aside on 18 October 2026",
  button: "Bring back…",
  about: "It restarts Moxel.",
};

// Text made of spaces counts as missing, and one missing text hides the whole row. Which texts are
// needed depends on the kind: an offer needs `notNow`, a kept set needs `about`.
test.each([
  { name: "nothing kept", answer: null, show: false },
  { name: "an offer", answer: OFFER, show: true },
  { name: "an offer that cannot be declined", answer: { ...OFFER, notNow: "" }, show: false },
  { name: "a kept set", answer: KEPT, show: true },
  { name: "a kept set without its details", answer: { ...KEPT, about: " " }, show: false },
  { name: "a blank title", answer: { ...KEPT, title: " " }, show: false },
])("$name: shown $show", ({ answer, show }) => {
  expect(KeptView.rowModel(answer).show).toBe(show);
});

test("the row follows the latest answer, and a failure is reported", async () => {
  // Uses the real page's markup, so that a renamed id fails here. The slice stops before the first
  // script tag.
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  // The row sits inside this page, and `shown` skips whatever has a hidden ancestor, so the page
  // must be revealed first.
  document.getElementById("page-profile")?.removeAttribute("hidden");
  // Lists visible buttons and small texts in page order, by `aria-label` where there is one. That
  // is why the info button shows up as the row's title.
  const shown = () =>
    [...document.querySelectorAll<HTMLElement>("#vault-kept-row :is(button, small)")]
      .filter((it) => !it.closest("[hidden]"))
      .map((it) => it.getAttribute("aria-label") ?? it.textContent);
  const press = (name: string) => document.getElementById(`vault-kept-${name}`)?.click();
  let answerFirst: (it: KeptRow | null) => void = () => {};
  // Stays pending until `answerFirst` is called, which lets the first read finish after the
  // second.
  const first = new Promise<KeptRow | null>((resolve) => (answerFirst = resolve));
  const bridge = {
    vaultKeptRow: vi.fn(async (): Promise<KeptRow | null> => OFFER).mockReturnValueOnce(first),
    vaultKeptBring: async () => ({ ok: false, reason: "failed" }) as const,
    vaultKeptNotNow: async () => ({ ok: true }) as const,
  };
  const onFailed = vi.fn();
  const row = KeptView.mount(document, bridge, onFailed);
  // The first read starts, the second completes with the offer, and only then does the first
  // answer null. Were that late answer painted, the row would be hidden.
  const stale = row.refresh();
  await row.refresh();
  answerFirst(null);
  await stale;
  expect(shown()).toEqual([OFFER.line, OFFER.notNow, OFFER.bring]);

  // Set before the press, because the row reads its answer again once the request has settled.
  bridge.vaultKeptRow.mockResolvedValue(KEPT);
  press("not-now");
  await vi.waitFor(() => expect(shown()).toEqual([KEPT.line, KEPT.title, KEPT.button]));
  press("info");
  expect(shown()).toContain(KEPT.about);
  expect(onFailed).not.toHaveBeenCalled();
  press("bring");
  // The bridge answers this request with the reason `failed`, which must reach the caller exactly
  // once.
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalledOnce());
});
