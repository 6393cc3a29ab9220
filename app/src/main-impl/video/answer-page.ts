/**
 * NAME     answer-page: shows the page on which a card's question can be answered, too
 * PURPOSE  The tap takes the card down. The card comes back once the window is closed, if the edit still waits.
 */
import type { MainWindow } from "../window/contract.ts";

interface FrontCard {
  runId: string;
  kind: string;
}

export function createAnswerPage({
  window,
  frontCard,
  repaint,
}: {
  window: Pick<MainWindow, "present" | "settingsShown">;
  /** The lane's first card, painted or not. */
  frontCard: () => FrontCard | null;
  /** Paints the lane's first card, if it has one. */
  repaint: () => void;
}): () => void {
  let left: FrontCard | null = null;
  window.settingsShown.on((isShown) => {
    if (isShown || !left) return;
    const { runId, kind } = left;
    left = null;
    // Any other card has come since, and the user may have closed it.
    const front = frontCard();
    if (front?.runId === runId && front.kind === kind) repaint();
  });
  return () => {
    left = frontCard();
    window.present("edits");
  };
}
