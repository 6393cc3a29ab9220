/**
 * NAME     markdown: the main window's Markdown renderer
 * PURPOSE  Turns answers and summaries into HTML in which no source character is markup.
 * SCOPE    Exports OvMarkdown and openLinksWith. For a text that is still arriving, use MarkdownStream of stream.ts.
 */
import { render } from "./blocks.ts";
import { closeFences, splitSettled } from "./settled.ts";

export const OvMarkdown = Object.freeze({ render, splitSettled, closeFences });

/** Has `open` follow the links inside an element, now and later, in place of the page. */
export function openLinksWith(open: (address: string) => void, within: HTMLElement): void {
  within.addEventListener("click", (event) => {
    const link = event.target instanceof Element ? event.target.closest("a") : null;
    if (!link) return;
    event.preventDefault();
    open(link.href);
  });
}
