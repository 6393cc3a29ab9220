/**
 * NAME     work-slots: the progress balloons of running jobs
 * PURPOSE  A job updates its balloon in place, so that its buttons stay pressable while it reports progress.
 * SCOPE    Exports WorkSlots, used only by the card surface.
 */
import type { SayWork } from "#bridge/types/say.ts";
import { CARD_STEPS_MAX, cleanExtras } from "#main/notch/notch-helper/card-rules.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { sanitizeActions } from "#page/lib/moxel/say-card/sanitize.ts";
import type { CardSurfaceDeps } from "./contract.ts";
import { appearance, type WorkItem } from "./items.ts";
import type { WorkWish } from "./kinds.ts";
import { unplaced } from "./placed.ts";

const WORK_MAX = 4;
const JOB_KEY_MAX = 32;

export class WorkSlots<W> {
  readonly #deps: CardSurfaceDeps<W>;
  readonly #items = new Map<string, WorkItem<W>>();

  constructor(deps: CardSurfaceDeps<W>) {
    this.#deps = deps;
  }

  get items(): ReadonlyMap<string, WorkItem<W>> {
    return this.#items;
  }

  show(name: string, wish: WorkWish, onAction?: (id: string) => void): boolean {
    const deps = this.#deps;
    const key = cutText(name, JOB_KEY_MAX);
    const old = this.#items.get(key);
    const win = deps.getHolder();
    if (!key || !win || (!old && this.#items.size >= WORK_MAX)) return false;
    const isUpdate = old && !old.answered && old.win === win;
    const nonce = isUpdate ? old.payload.nonce : deps.randomNonce();
    if (!nonce) return false;
    if (old && old.win !== win) deps.takeDown(old.win, { slot: "work", key });
    const { lead = "", meta = "", sub = meta, progress, steps } = wish;
    const actions = sanitizeActions(wish.actions);
    const payload: SayWork = {
      slot: "work",
      key,
      nonce,
      kind: "progress",
      lead,
      sub,
      progress: isNumber(progress) ? clamp(progress, 0, 1) : null,
      actions,
      ...appearance(deps, win),
      ...cleanExtras(wish),
      ...(steps && {
        steps: steps
          .slice(0, CARD_STEPS_MAX)
          .map(({ label, status = "pending" }) => ({ label, status })),
      }),
    };
    const item: WorkItem<W> = {
      ...(isUpdate ? old : unplaced()),
      win,
      payload,
      ids: actions.map(({ id }) => id),
      answered: false,
      onAction: onAction ?? null,
    };
    this.#items.set(key, item);
    return this.#send(item);
  }

  clear(name: string): void {
    const key = cutText(name, JOB_KEY_MAX);
    const item = this.#items.get(key);
    if (!item) return;
    this.#items.delete(key);
    this.#deps.takeDown(item.win, { slot: "work", key });
  }

  press(item: WorkItem<W>, id: string): void {
    item.answered = true;
    try {
      item.onAction?.(id);
    } catch {
      this.#deps.log("work action threw");
    }
  }

  holderLost(win: W): void {
    for (const [key, item] of this.#items) if (item.win === win) this.#items.delete(key);
  }

  /** Moves the balloons from `old` to the window that replaces it. Returns how many were moved. */
  holderRebuilt(old: W, win: W | null): number {
    let moved = 0;
    for (const [key, item] of this.#items) {
      if (item.win !== old) continue;
      if (this.#move(item, win)) moved++;
      else this.#items.delete(key);
    }
    return moved;
  }

  #move(item: WorkItem<W>, win: W | null): boolean {
    const nonce = this.#deps.randomNonce();
    if (!win || !nonce) return false;
    Object.assign(item, unplaced(), { win, pendingLayout: undefined });
    item.payload = { ...item.payload, nonce, ...appearance(this.#deps, win) };
    return this.#send(item);
  }

  #send(item: WorkItem<W>): boolean {
    return attempt(() => this.#deps.present(item.win, item.payload, () => {})) !== undefined;
  }
}
