/**
 * NAME     answer-page: shows the page on which a card's question can be answered, too
 * PURPOSE  The tap takes the card down. The card comes back once the window is closed, if the edit still waits.
 */
import type { MainWindow } from "../window/contract.ts";

export function createAnswerPage({
  window,
  repaint,
}: {
  window: Pick<MainWindow, "present" | "settingsShown">;
  /** Paints the lane's first card, if it has one. */
  repaint: () => void;
}): () => void {
  let isOpen = false;
  window.settingsShown.on((isShown) => {
    if (isShown || !isOpen) return;
    isOpen = false;
    repaint();
  });
  return () => {
    isOpen = true;
    window.present("edits");
  };
}
