/**
 * NAME     escape-owner: the one holder of Escape for what he shows over other apps
 * PURPOSE  his overlays never have the keyboard, and the shell gives a key to one taker only
 * SCOPE    createEscapeOwner; everybody else claims and releases through `services.escape`
 * NOTES    Escape goes to whoever claimed it last, and back to the other apps once nobody is left
 */
import { attempt } from "#main/shared/errors.ts";

export interface EscapeOwner {
  /** On top, also when the name was there before. Answers whether the key is held. */
  claim(name: string, onEscape: () => unknown): boolean;
  release(name: string): void;
  has(name: string): boolean;
  top(): string | null;
  /** From the bottom up. */
  owners(): string[];
  held(): boolean;
  /** Somebody released every shortcut there was. */
  lost(): void;
}

export function createEscapeOwner(key: {
  register(onEscape: () => void): boolean;
  unregister(): void;
}): EscapeOwner {
  /** In the order of their claims. */
  const stack = new Map<string, () => unknown>();
  let isHeld = false;

  const top = () => [...stack].at(-1);
  const fire = () => void attempt(() => top()?.[1]());
  const hold = () => {
    isHeld ||= attempt(() => key.register(fire)) === true;
    return isHeld;
  };
  return {
    claim(name, onEscape) {
      stack.delete(name);
      stack.set(name, onEscape);
      return hold();
    },
    release(name) {
      stack.delete(name);
      if (stack.size > 0 || !isHeld) return;
      isHeld = false;
      attempt(() => key.unregister());
    },
    has: (name) => stack.has(name),
    top: () => top()?.[0] ?? null,
    owners: () => [...stack.keys()],
    held: () => isHeld,
    lost() {
      isHeld = false;
      if (stack.size > 0) hold();
    },
  };
}
