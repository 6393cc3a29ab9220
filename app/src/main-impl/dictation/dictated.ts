/**
 * NAME     dictated: the recently dictated text that has not been erased
 * PURPOSE  Lets "delete that" find its target, even in a later hold.
 * SCOPE    Dictated; one instance serves all runs.
 * NOTES    It does not track which field the text went into, so check the field before erasing.
 */
const PIECES_KEPT = 20;

export class Dictated {
  /** Oldest first. */
  #pieces: { text: string; isOfThisRun: boolean; replaced: string }[] = [];

  get last(): string {
    return this.#pieces.at(-1)?.text ?? "";
  }

  /** What stood in the place of `last`: the user's own text, if a selection was rewritten. */
  get replaced(): string {
    return this.#pieces.at(-1)?.replaced ?? "";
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
    this.#pieces.push({ text, isOfThisRun: true, replaced });
  }

  /** Records that `count` UTF-16 units were erased from the end. */
  takeBack(count: number): void {
    for (let left = count; left > 0;) {
      const last = this.#pieces.pop();
      if (!last) return;
      if (last.text.length > left) this.#pieces.push({ ...last, text: last.text.slice(0, -left) });
      left -= last.text.length;
    }
  }

  reword(text: string): void {
    const last = this.#pieces.at(-1);
    if (last) last.text = text;
  }
}
