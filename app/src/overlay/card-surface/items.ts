/**
 * NAME     items: the records that the card surface keeps for what is on screen
 * PURPOSE  The card and the job balloons are laid out, hit-tested and answered in the same way.
 * SCOPE    The item types, and small functions over them and their windows.
 */
import type { CardToggle, SayCard, SayWork } from "#bridge/types/say.ts";
import { attempt } from "#main/shared/errors.ts";
import type { CardEvent } from "../card-desk/contract.ts";
import type { CardSurfaceDeps, CardWindow } from "./contract.ts";
import type { Placed } from "./placed.ts";

export type AnswerSource = "tap" | "keyboard" | "voiceover" | "assistive";

interface ItemBase<W> extends Placed {
  win: W;
  ids: string[];
  answered: boolean;
  /** A layout reported while the window was hidden. It is applied when the window is shown. */
  pendingLayout?: unknown;
}

export interface CardItem<W> extends ItemBase<W> {
  payload: SayCard;
  decision: boolean;
  offer: boolean;
  owner: string;
  report: (event: CardEvent) => void;
  /** The desk knows that it can be seen. */
  isReported: boolean;
  /** The user reads its full words. */
  isOpen: boolean;
  cancelPaintTimeout: (() => void) | null;
  /** Set if the page was still loading: the deadline for both the load and the paint. */
  loadBy: number | null;
  /** Removes the line that told how to answer the card. */
  endHint: (() => void) | null;
}

export interface WorkItem<W> extends ItemBase<W> {
  payload: SayWork;
  onAction: ((id: string) => void) | null;
}

export type Item<W> = CardItem<W> | WorkItem<W>;

export function isWork<W>(item: Item<W>): item is WorkItem<W> {
  return item.payload.slot === "work";
}

export function toggleValues(toggles: readonly CardToggle[]): Record<string, boolean> {
  return Object.fromEntries(toggles.map(({ id, on }) => [id, on]));
}

export function appearance<W>(
  deps: CardSurfaceDeps<W>,
  win: W,
): Required<Pick<SayCard, "skin" | "geometry">> {
  return { skin: deps.moxelSkin(), geometry: { menuBar: deps.menuBarInset(win) } };
}

export const isAlive = (win: CardWindow) => attempt(() => win.isDestroyed()) === false;
export const isVisible = (win: CardWindow) =>
  isAlive(win) && attempt(() => win.isVisible()) === true;
export const isFocused = (win: CardWindow) =>
  isAlive(win) && attempt(() => win.isFocused()) === true;
