/**
 * NAME     escape-owner: owns the global Escape shortcut for content shown over other apps
 * PURPOSE  Overlays never have keyboard focus, and the shell allows only one handler per shortcut.
 * SCOPE    createEscapeOwner; other modules claim and release the key through it
 * NOTES    Escape goes to the latest claim, and back to other apps once no claim is left.
 */
import { attempt } from "#main/shared/errors.ts";

export interface EscapeOwner {
  /**
   * Pushes the claim to the top, even if the name already has one. Returns whether the shortcut is
   * registered.
   */
  claim(name: string, onEscape: () => unknown): boolean;
  release(name: string): void;
  has(name: string): boolean;
  top(): string | null;
  /** Oldest claim first. */
  owners(): string[];
  held(): boolean;
  /** Call after all global shortcuts were unregistered elsewhere. */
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
