/**
 * NAME     is-present: whether anything lies under a name
 * PURPOSE  what is moved never lands on something else, be it a link that leads nowhere
 * SCOPE    isPresent; throws when it cannot be told
 */
import { lstatSync } from "node:fs";

export function isPresent(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}
