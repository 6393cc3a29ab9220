/**
 * NAME     hand-back: gives the front back to the app the user was in
 * PURPOSE  a click on a card makes this app active, which nobody asked for
 * SCOPE    createHandBack; `_movedOnFromPickers` as a new turn begins
 */
import { decideCardHandBack } from "../gates/card-hand-back.ts";
import type { OverlayPresenter } from "../present-window.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Shell, ShellWindow } from "#main/shell/contract.ts";

/** A click makes the app active within this time, or not at all. */
const CARD_TAP_RETURN_MS = 1_500;

/** How things stood as the button went down. */
export interface TapMark {
  front: string | null;
  raises: number;
  visible: ReadonlySet<number>;
  ownInUse: boolean;
  lastOther: string | null;
  activeBefore: boolean;
}

export interface HandBack {
  _cardTapMark(): TapMark;
  /** After a click on something of ours. */
  _cardTapReturnFront(mark: TapMark): void;
  /** An answer opened Settings, a link or a file: the front stays there. */
  noteRaise(): void;
  /** Gives an overlay the keyboard for VoiceOver, and takes it back. */
  _cardFocusHolder(on: boolean, win: ShellWindow): void;
  /** The user moved on: open file panels are given up. Answers how many. */
  _movedOnFromPickers(): number;
}

interface Deps {
  shell: Pick<Shell, "app" | "BrowserWindow">;
  clock: Pick<Clock, "monotonic">;
  presenter: Pick<OverlayPresenter, "frontmostApp" | "lastAppExcept">;
  /** Every id the system may call this app by. */
  ownIds: () => readonly string[];
  openById: (appId: string) => unknown;
  pickers: () => { pickerOpen(): boolean; yieldPickers(): number } | null;
  focusReleased: () => void;
}

export function createHandBack(deps: Deps): HandBack {
  const { shell, presenter } = deps;
  let activeSince: number | null = null;
  let raises = 0;
  let waiting: { mark: TapMark; until: number } | null = null;
  let returnTo: string | null = null;

  const now = () => deps.clock.monotonic();
  const isOwn = (id: string) => deps.ownIds().some((own) => own.toLowerCase() === id.toLowerCase());

  shell.app.on("did-become-active", () => {
    activeSince = now();
    const click = waiting;
    waiting = null;
    if (click && now() <= click.until) giveBack(click.mark);
  });
  shell.app.on("did-resign-active", () => {
    activeSince = null;
  });

  function _cardHandBackVerdict(mark: TapMark) {
    const focused = shell.BrowserWindow.getFocusedWindow();
    return decideCardHandBack({
      ...mark,
      own: deps.ownIds(),
      panelOpen: deps.pickers()?.pickerOpen() ?? false,
      active: activeSince !== null,
      raised: raises !== mark.raises,
      newWindow: !!focused && !mark.visible.has(focused.id),
    });
  }

  function giveBack(mark: TapMark): void {
    const verdict = _cardHandBackVerdict(mark);
    if (verdict.act === "restore") deps.openById(verdict.to);
    waiting = verdict.act === "wait" ? { mark, until: now() + CARD_TAP_RETURN_MS } : null;
  }

  return {
    _cardTapMark: () => ({
      front: presenter.frontmostApp(),
      raises,
      visible: new Set(
        shell.BrowserWindow.getAllWindows()
          .filter((win) => !win.isDestroyed() && win.isVisible())
          .map(({ id }) => id),
      ),
      ownInUse: shell.BrowserWindow.getFocusedWindow() !== null,
      lastOther: presenter.lastAppExcept(deps.ownIds()),
      activeBefore: activeSince !== null && now() - activeSince >= CARD_TAP_RETURN_MS,
    }),
    _cardTapReturnFront: giveBack,
    noteRaise() {
      raises++;
    },
    _cardFocusHolder(on, win) {
      if (win.isDestroyed()) return;
      if (on) {
        const front = presenter.frontmostApp();
        if (front && !isOwn(front)) returnTo = front; // else the one noted first stays noted
        win.setFocusable(true);
        win.focus();
        return;
      }
      const app = returnTo;
      returnTo = null;
      win.setFocusable(false);
      deps.focusReleased();
      const elsewhere = shell.BrowserWindow.getFocusedWindow();
      const isInUse = elsewhere !== null && elsewhere !== win;
      if (app && activeSince !== null && !isInUse) deps.openById(app);
    },
    _movedOnFromPickers() {
      const count = deps.pickers()?.yieldPickers() ?? 0;
      const front = presenter.frontmostApp();
      const isOurs = activeSince !== null || (front !== null && isOwn(front));
      const to = presenter.lastAppExcept(deps.ownIds());
      if (count > 0 && isOurs && to && !shell.BrowserWindow.getFocusedWindow()) deps.openById(to);
      return count;
    },
  };
}
