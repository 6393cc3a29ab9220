/**
 * NAME     dictated: what was typed for somebody lately, and has not been taken back
 * PURPOSE  "delete that" knows what "that" is, also when the keys were let go in between
 * SCOPE    Dictated, one for all runs
 * NOTES    it does not know where the words went: whoever erases looks first
 */
const PIECES_KEPT = 20;

export class Dictated {
  /** The latest last. */
  #pieces: { text: string; isOfThisRun: boolean }[] = [];

  get last(): string {
    return this.#pieces.at(-1)?.text ?? "";
  }

  /** Something that the run under way has typed still stands. */
  get hasOwn(): boolean {
    return this.#pieces.at(-1)?.isOfThisRun === true;
  }

  beginRun(): void {
    this.#pieces = this.#pieces
      .slice(-PIECES_KEPT)
      .map(({ text }) => ({ text, isOfThisRun: false }));
  }

  add(text: string): void {
    this.#pieces.push({ text, isOfThisRun: true });
  }

  /** So many UTF-16 units have gone from the end. */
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
