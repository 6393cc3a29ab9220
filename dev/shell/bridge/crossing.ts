/**
 * NAME     crossing: passes values and functions between a page's world and its preload's isolated world
 * PURPOSE  Copies data and proxies functions synchronously, as Electron's contextBridge does.
 * SCOPE    Exports createCrossing. Each world creates one.
 * NOTES    The transport is a detached element: both worlds see its events, and page code has no reference to it.
 */
export type End = "page" | "bridge";

export interface Crossing {
  /** Encodes a value for the other world: data is copied, functions and promises become references. */
  pack(value: unknown): Packed;
  unpack(packed: Packed): unknown;
  call(id: number, args: unknown[]): unknown;
  /** Makes a function callable from the other world, and returns its id. */
  offer(fn: Fn, id?: number): number;
}

/** Ids of the functions that both ends know from the start. All others are passed by reference. */
export const EXPOSE = -1;
export const ASK_PERMISSION = -2;
export const MICROPHONE_ENDED = -3;

/** Asked for like a permission, and answered when the sound that stands for the microphone may start. */
export const START_SOUND = "start-sound";
/** Told the same way, once the system's own sound is playing. */
export const SYSTEM_SOUND_STARTED = "system-sound-started";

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
  /** The ids of the other world's functions, by their local proxy. */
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
    // No response means that the browser could not clone the request or the result.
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

/** True for plain objects only. Class instances lose their class, as in Electron. */
function isRecord(value: object): boolean {
  return Object.prototype.toString.call(value) === "[object Object]";
}

function plainError(error: unknown): Error {
  return new Error(error instanceof Error ? error.message : String(error));
}

/** Defines the property, so that a key such as "__proto__" is safe. */
function put(holder: object, key: string, value: unknown): void {
  Object.defineProperty(holder, key, {
    value,
    configurable: true,
    enumerable: true,
    writable: true,
  });
}
