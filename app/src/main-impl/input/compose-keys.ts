/**
 * NAME     compose-keys: mirrors the keys that the input helper forwards while the typing box composes
 * PURPOSE  The user types a question without the app in front losing the focus.
 * SCOPE    createComposeKeys, for input/wire.ts.
 */
import type { Send } from "#main/app/channel-registry.ts";
import { decodeComposeCharEscape } from "#main/overlay/gates/compose-mirror.ts";

interface Deps {
  send: Send;
  /** Applies the line to the native field. Returns true if that field is mounted. */
  nativeField: (line: string) => boolean;
}

export function createComposeKeys({ send, nativeField }: Deps): (line: string) => void {
  return function handleComposeEvent(line) {
    const [, step, typed] = /^compose:([a-z]+)(?::([^]*))?$/.exec(line) ?? [];
    const isNative = nativeField(line);
    if (step === "start") send("compose:state", { active: true });
    else if (step === "end" || step === "cancel") send("compose:state", { active: false });
    else if (step === "submit" && !isNative) send("compose:submit", {});
    else if (step === "backspace") send("compose:key", { key: "Backspace" });
    else if (step === "char" && typed) send("compose:key", { key: decodeComposeCharEscape(typed) });
  };
}
