/**
 * NAME     markdown: the main window's Markdown renderer
 * PURPOSE  Turns answers and summaries into HTML in which no source character is markup.
 * SCOPE    Exports OvMarkdown.
 * NOTES    For a stream, append `render(settled)` once, keep only the tail, and redraw `render(closeFences(tail))`.
 */
import { render } from "./blocks.ts";
import { closeFences, splitSettled } from "./settled.ts";

export const OvMarkdown = Object.freeze({ render, splitSettled, closeFences });
