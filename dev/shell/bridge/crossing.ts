/**
 * NAME     crossing: hands values and functions between a page and its bridge, which run in two worlds of one document
 * PURPOSE  copies what is data and calls what is a function, at once, as the real shell's context bridge does
 * SCOPE    createCrossing, one at each end of the wire
 * NOTES    the wire is an element outside the document: both worlds see its events, and page code never gets hold of it
 */
export type End = "page" | "bridge";

export interface Crossing {
  /** What the other world may take: data as a copy, functions and promises as marks that lead back here. */
  pack(value: unknown): Packed;
  unpack(packed: Packed): unknown;
  call(id: number, args: unknown[]): unknown;
  /** Makes a function callable from the other world, under the id that is answered. */
  offer(fn: Fn, id?: number): number;
}

/** Functions both ends know from the start; all others are told by their marks. */
export const EXPOSE = -1;
export const ASK_PERMISSION = -2;

type Fn = (...args: unknown[]) => unknown;
interface Mark {
  path: string[];
  kind: "function" | "promise" | "yours";
  id: number;
}
export interface Packed {
  value: unknown;
  marks: Mark[];
}
type Word =
  | { kind: "call"; id: number; args: Packed }
  | { kind: "return"; ok: boolean; value: Packed }
  | { kind: "settle"; id: number; ok: boolean; value: Packed };

const MAX_DEPTH = 100;

export function createCrossing(wire: EventTarget, here: End): Crossing {
  const there: End = here === "page" ? "bridge" : "page";
  const offered = new Map<number, Fn>();
  const ids = new WeakMap<Fn, number>();
  /** Functions of the other world, by the stand-in that is called here. */
  const foreign = new WeakMap<Fn, number>();
  const waiting = new Map<number, { done: Fn; fail: Fn }>();
  let last = 0;
  let returned: Extract<Word, { kind: "return" }> | null = null;

  wire.addEventListener(`to-${here}`, (event) => {
    if (event instanceof CustomEvent) hear(event.detail);
  });
  const say = (word: Word) => wire.dispatchEvent(new CustomEvent(`to-${there}`, { detail: word }));
  return { pack, unpack, call, offer };

  function hear(word: Word | null): void {
    if (word?.kind === "return") returned = word;
    if (word?.kind === "call") say(answer(word));
    if (word?.kind !== "settle") return;
    const promise = waiting.get(word.id);
    waiting.delete(word.id);
    if (word.ok) promise?.done(unpack(word.value));
    else promise?.fail(unpack(word.value));
  }

  function answer({ id, args }: Extract<Word, { kind: "call" }>): Word {
    try {
      const fn = offered.get(id);
      const list = unpack(args);
      if (!fn || !Array.isArray(list)) throw new Error("This function has gone.");
      return { kind: "return", ok: true, value: pack(fn(...list)) };
    } catch (error) {
      return { kind: "return", ok: false, value: pack(plainError(error)) };
    }
  }

  function call(id: number, args: unknown[]): unknown {
    returned = null;
    say({ kind: "call", id, args: pack(args) });
    const answered = take();
    // no answer: the browser could not copy what was sent, one way or the other
    if (!answered) throw new Error("An object could not be cloned.");
    const value = unpack(answered.value);
    if (!answered.ok) throw value;
    return value;
  }

  function take(): typeof returned {
    const answered = returned;
    returned = null;
    return answered;
  }

  function offer(fn: Fn, id = ids.get(fn) ?? ++last): number {
    offered.set(id, fn);
    ids.set(fn, id);
    return id;
  }

  function follow(promise: Promise<unknown>): number {
    const id = ++last;
    const settle = (ok: boolean) => (result: unknown) => {
      let value: Packed;
      try {
        value = pack(ok ? result : plainError(result));
      } catch (error) {
        [ok, value] = [false, pack(plainError(error))];
      }
      say({ kind: "settle", id, ok, value });
    };
    promise.then(settle(true), settle(false));
    return id;
  }

  function pack(value: unknown): Packed {
    const marks: Mark[] = [];
    const copies = new Map<object, unknown>();
    return { value: copy(value, []), marks };

    function copy(one: unknown, path: string[]): unknown {
      if (path.length > MAX_DEPTH) throw new Error("This object is nested too deeply.");
      if (typeof one === "symbol") throw new Error("An object could not be cloned.");
      if (isFunction(one)) {
        const theirs = foreign.get(one);
        if (theirs === undefined) marks.push({ path, kind: "function", id: offer(one) });
        else marks.push({ path, kind: "yours", id: theirs });
        return undefined;
      }
      if (typeof one !== "object" || one === null) return one;
      if (one instanceof Promise) {
        marks.push({ path, kind: "promise", id: follow(one) });
        return undefined;
      }
      if (one instanceof Error) return plainError(one);
      const copied = copies.get(one);
      if (copied) return copied;
      if (!Array.isArray(one) && !isRecord(one)) return one; // files, bytes, maps: the browser copies them
      const made = Array.isArray(one) ? [] : {};
      copies.set(one, made);
      for (const [key, item] of Object.entries(one)) put(made, key, copy(item, [...path, key]));
      return made;
    }
  }

  function unpack({ value, marks }: Packed): unknown {
    const root = { value };
    for (const { path, kind, id } of marks) {
      const steps = ["value", ...path];
      const key = steps.pop() ?? "value";
      let holder: unknown = root;
      for (const step of steps) holder = Reflect.get(Object(holder), step);
      if (typeof holder === "object" && holder) put(holder, key, grown(kind, id));
    }
    return root.value;
  }

  function grown(kind: Mark["kind"], id: number): unknown {
    if (kind === "yours") return offered.get(id);
    if (kind === "promise") return new Promise((done, fail) => waiting.set(id, { done, fail }));
    const standIn = (...args: unknown[]) => call(id, args);
    foreign.set(standIn, id);
    return standIn;
  }
}

function isFunction(value: unknown): value is Fn {
  return typeof value === "function";
}

/** Plain records only; instances of classes lose their class, as they do in the real shell. */
function isRecord(value: object): boolean {
  return Object.prototype.toString.call(value) === "[object Object]";
}

function plainError(error: unknown): Error {
  return new Error(error instanceof Error ? error.message : String(error));
}

/** Also for a key such as "__proto__", which plain assignment would take for something else. */
function put(holder: object, key: string, value: unknown): void {
  Object.defineProperty(holder, key, {
    value,
    configurable: true,
    enumerable: true,
    writable: true,
  });
}
