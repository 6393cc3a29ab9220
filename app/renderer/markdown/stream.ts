/**
 * NAME     stream: shows a Markdown text that is still arriving
 * PURPOSE  What can no longer change is rendered once, so a frame costs only the tail, and a selection survives.
 * SCOPE    Exports MarkdownStream. The page must load markdown.css.
 */
import { render } from "./blocks.ts";
import { closeFences, splitSettled } from "./settled.ts";

export class MarkdownStream {
  readonly #host: Element;
  /** Holds the tail, which is rendered again for each piece. */
  readonly #live: HTMLElement;
  /** The source of what stands before the tail. */
  #settled = "";

  constructor(host: Element) {
    this.#host = host;
    this.#live = host.ownerDocument.createElement("div");
    this.#live.className = "md-live";
  }

  /** Takes the whole text so far. One that does not continue the last one is drawn anew. */
  show(text: string): void {
    if (!text.startsWith(this.#settled) || text === "") {
      this.#host.replaceChildren();
      this.#settled = "";
    }
    if (text === "") return;
    if (!this.#live.parentNode) this.#host.append(this.#live);
    const [settled, tail] = splitSettled(text.slice(this.#settled.length));
    // The renderer escapes every character of its source.
    if (settled) this.#live.insertAdjacentHTML("beforebegin", render(settled));
    this.#live.innerHTML = render(closeFences(tail));
    this.#settled += settled;
  }
}
