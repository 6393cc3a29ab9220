/**
 * NAME     broll-pane: asks which cutaways from the user's own footage an edit may use
 */
import { type BrollModel, BrollView as View } from "#page/lib/video-lane/broll.ts";
import { byId } from "../../elements.ts";
import { answered } from "./errors.ts";

let model: BrollModel | null = null;
/** The run that the pane shows, or is about to show. */
let shownRun: string | null = null;
let reads = 0;

/** The pane closes with the answer, so its last line goes to the page's own. */
const brSay = (line: string) => (byId(model ? "br-status" : "vt-status").textContent = line);

export async function brOpen(runId: string): Promise<void> {
  byId("br-status").textContent = "";
  await brLoad(runId);
}

async function brLoad(runId: string): Promise<void> {
  const read = ++reads;
  shownRun = runId;
  const answer = await answered(window.editing.brollView({ runId }));
  if (read !== reads) return; // a newer read, or the run has moved on
  const next = View.modelOf(View.readView(answer));
  const { runId: run, hash } = model?.view ?? {};
  // Opened again, the same cutaways keep what was turned on.
  if (next?.view.runId !== run || next?.view.hash !== hash) model = next;
  brPaint();
}

export function brClear(): void {
  reads += 1;
  model = null;
  shownRun = null;
  brPaint();
}

function brPaint(): void {
  const parts = View.render(document, model);
  const focused = document.activeElement?.getAttribute("data-id");
  byId("br-host").replaceChildren(...parts);
  byId("br-panel").hidden = parts.length === 0;
  if (focused) byId("br-host").querySelector<HTMLElement>(`[data-id="${focused}"]`)?.focus();
}

async function brAct({ act, id = "" }: DOMStringMap): Promise<void> {
  const acting = model;
  if (!acting || acting.busy) return;
  if (act === "toggle") {
    if (View.toggle(acting, id)) brPaint();
    return;
  }
  const answer = View.answerOf(acting, act === "none");
  if (act === "use" && answer.accept.length === 0) return;
  acting.busy = true;
  brPaint();
  try {
    const taken: unknown = await window.editing.brollAnswer(answer);
    if (Object(taken).ok === true) {
      const placing = answer.accept.length > 0 ? "Placing your cutaways." : "No B-roll.";
      if (model === acting) model = shownRun = null;
      brSay(`${placing} The edit goes on.`);
    } else brSay("Those cutaways changed. Have another look on screen.");
  } catch {
    brSay("That didn't go through. Try again in a moment.");
  }
  acting.busy = false;
  brPaint();
}

export function brollEvent({ type, runId, state, hash }: Record<string, unknown>): void {
  if (shownRun === null || runId !== shownRun) return;
  if (type === "broll" && hash !== model?.view.hash) void brLoad(shownRun);
  if (type === "state" && state !== "awaiting-broll") brClear();
}

export function wireBroll(): void {
  byId("br-host").addEventListener("click", ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>("button") : null;
    if (button?.dataset["act"] && !button.disabled) void brAct(button.dataset);
  });
}
