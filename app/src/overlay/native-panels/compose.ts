/**
 * NAME     compose: the native question field in the drawer
 * PURPOSE  Its text is submitted like any typed question, whether it was typed directly or through the input tap.
 * SCOPE    Exports createNativeCompose, for chrome.ts.
 */
import type { Send } from "#main/app/channel-registry.ts";
import {
  decodeComposeCharEscape,
  mirrorAfterBackspace,
  mirrorAfterChar,
} from "../gates/compose-mirror.ts";
import type { MacOverlay } from "../mac-overlay-native/index.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { QUESTION_MAX } from "#page/lib/words/question-length.ts";
import { isRecord } from "#main/shared/values.ts";

const COMPOSE_MAX_LEN = QUESTION_MAX;
const PLACEHOLDER = "Ask about what you see or hear…";
const FONT_SIZE = 15;
/** The row under the drawer's pills, in points of its content. */
const FRAME = { x: 16, y: 68, width: 500, height: 34 } as const;

interface Deps {
  overlay: MacOverlay;
  /** True if the drawer is mounted and the field's other prerequisites hold. */
  mayMount: () => boolean;
  send: Send;
  /** Submits a typed question, which is never empty. */
  ask: (words: string) => void;
}

export interface NativeCompose {
  mountNativeComposeInput: () => void;
  destroyNativeComposeInput: () => void;
  clear: () => void;
  mounted: () => boolean;
  /** Handles one typing line from the input tap. Returns true if this field took it. */
  takeKey: (line: string) => boolean;
}

export function createNativeCompose({ overlay, mayMount, send, ask }: Deps): NativeCompose {
  let isMounted = false;
  /** A copy of the field's text. */
  let composeMirror = "";

  function rebuildComposeMirror(): void {
    const held = overlay.getComposeText();
    if (held.ok) composeMirror = held.text ?? "";
  }

  function clear(): void {
    if (isMounted) overlay.setComposeText("", 0, 0);
    composeMirror = "";
  }

  function submit(text: string): void {
    const words = cutText(text, COMPOSE_MAX_LEN).trim();
    clear();
    send("nativeCompose:submit", { text: words });
    if (words) ask(words);
  }

  function heard(event: unknown): void {
    if (!isRecord(event)) return;
    const text = typeof event["text"] === "string" ? event["text"] : "";
    const finite = (name: string, otherwise: number) =>
      Number.isFinite(event[name]) ? Number(event[name]) : otherwise;
    switch (event["kind"]) {
      case "change": {
        composeMirror = text;
        const selectionStart = finite("selectionStart", text.length);
        const selectionEnd = finite("selectionEnd", selectionStart);
        const typed = { text, selectionStart, selectionEnd, source: "user" } as const;
        return send("nativeCompose:userTyped", typed);
      }
      case "submit":
        return submit(text);
      case "cancel":
        return send("nativeCompose:cancel", { text });
      case "focus":
        rebuildComposeMirror();
        return send("nativeCompose:focused", {});
      case "blur":
        return send("nativeCompose:blurred", {});
    }
  }

  return {
    mounted: () => isMounted,
    clear,
    mountNativeComposeInput() {
      if (isMounted || !mayMount()) return;
      const { x, y, width, height } = FRAME;
      const look = { placeholder: PLACEHOLDER, font: FONT_SIZE, maxLength: COMPOSE_MAX_LEN };
      if (!overlay.createComposeInput(x, y, width, height, look).ok) return;
      overlay.registerComposeTextCallback(heard);
      isMounted = true;
      send("nativecompose:mounted", {});
    },
    destroyNativeComposeInput() {
      if (!isMounted) return;
      overlay.unregisterComposeTextCallback();
      overlay.destroyComposeInput();
      composeMirror = "";
      isMounted = false;
      send("nativecompose:unmounted", {});
    },
    takeKey(line) {
      if (!isMounted) return false;
      const [, step = "", typed = ""] = /^compose:([a-z]+)(?::([^]*))?$/.exec(line) ?? [];
      if (step === "start") rebuildComposeMirror();
      if (step === "submit") submit(composeMirror);
      if (step !== "backspace" && step !== "char") return true;
      composeMirror =
        step === "char"
          ? mirrorAfterChar(composeMirror, decodeComposeCharEscape(typed), COMPOSE_MAX_LEN)
          : mirrorAfterBackspace(composeMirror);
      overlay.setComposeText(composeMirror, composeMirror.length, composeMirror.length);
      return true;
    },
  };
}
