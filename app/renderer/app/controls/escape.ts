/**
 * NAME     escape: lets Escape take back a question that stands inside a page
 * PURPOSE  Otherwise the window would close, and still ask when it opens again.
 * SCOPE    onEscapeFrom, for questions that are part of the markup
 */
import { byId } from "../elements.ts";

/** Calls `takeBack` while the question is shown, wherever the focus is. */
export function onEscapeFrom(questionId: string, takeBack: () => void): void {
  document.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.defaultPrevented || event.isComposing) return;
    if (byId(questionId).closest("[hidden]")) return;
    event.preventDefault();
    takeBack();
  });
}
