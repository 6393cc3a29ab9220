/**
 * NAME     dictated: the recently dictated text that has not been erased
 * PURPOSE  Lets "delete that" find its target, even in a later hold.
 * SCOPE    Dictated; one instance serves all runs.
 * NOTES    It does not track which field the text went into, so check the field before erasing.
 */
const PIECES_KEPT = 20;

interface Piece {
  text: string;
  isOfThisRun: boolean;
  replaced: string;
  /** What stood in its place before each rewrite, oldest first. Empty unless its latest change was one. */
  earlier: string[];
}

export class Dictated {
  /** Oldest first. */
  #pieces: Piece[] = [];

  get last(): string {
    return this.#pieces.at(-1)?.text ?? "";
  }

  /** What stood in the place of `last`: the user's own text, if a selection was rewritten. */
  get replaced(): string {
    return this.#pieces.at(-1)?.replaced ?? "";
  }

  /** What "undo" brings back, or null if the latest change was not a rewrite. */
  get beforeRewrite(): string | null {
    return this.#pieces.at(-1)?.earlier.at(-1) ?? null;
  }

  /** True while text typed by the current run remains. */
  get hasOwn(): boolean {
    return this.#pieces.at(-1)?.isOfThisRun === true;
  }

  beginRun(): void {
    this.#pieces = this.#pieces
      .slice(-PIECES_KEPT)
      .map((piece) => ({ ...piece, isOfThisRun: false }));
  }

  add(text: string, replaced = ""): void {
    this.#pieces.push({ text, isOfThisRun: true, replaced, earlier: replaced ? [replaced] : [] });
  }

  /**
   * Records that `count` UTF-16 units were erased from the end. "Undo" still means the rewrite before them, because
   * the words of a spoken command can be shown and erased again.
   */
  takeBack(count: number): void {
    for (let left = count; left > 0;) {
      const last = this.#pieces.pop();
      if (!last) return;
      if (last.text.length > left) this.#pieces.push({ ...last, text: last.text.slice(0, -left) });
      left -= last.text.length;
    }
  }

  /** What `takeBack` would leave of a piece that it cuts, or "" if it cuts none. */
  leftBy(count: number): string {
    let left = count;
    for (const { text } of this.#pieces.toReversed()) {
      if (text.length > left) return left > 0 ? text.slice(0, -left) : "";
      left -= text.length;
    }
    return "";
  }

  /** Records a later change, which "undo" means now. */
  forgetRewrite(): void {
    const last = this.#pieces.at(-1);
    if (last) last.earlier = [];
  }

  reword(text: string): void {
    const last = this.#pieces.at(-1);
    if (!last) return;
    // The app's undo steps are now parts of the text, so a second "undo" has to take back the dictated text too.
    if (last.earlier.length === 0) last.earlier.push(last.replaced);
    last.earlier.push(last.text);
    last.text = text;
  }

  /** Records that `beforeRewrite` stands in the place of `last` again. */
  undoRewrite(): void {
    const undone = this.#pieces.at(-1);
    const text = undone?.earlier.pop() ?? "";
    if (undone && undone.earlier.length > 0) {
      undone.text = text;
      return;
    }
    this.#pieces.pop();
    // The selected text may have been dictated too.
    const last = this.#pieces.at(-1);
    if (text && last?.earlier.length === 0 && last.text.endsWith(text))
      last.earlier = [last.replaced];
  }
}
