/**
 * NAME     messages: the messages between a page's bridge and the development shell
 * PURPOSE  Both ends use the same types.
 * SCOPE    Types only.
 */
export type FromBridge =
  | { kind: "invoke"; id: number; channel: string; args: unknown[] }
  | { kind: "send"; channel: string; args: unknown[] }
  | { kind: "port"; port: number; value: unknown }
  | { kind: "port-closed"; port: number }
  /** The page requests the microphone, a camera or the screen. */
  | { kind: "may"; id: number; permission: string }
  /** The page has played the sound that stands for the microphone to its end, or has closed the microphone before. */
  | { kind: "microphone-ended"; opening: number; isWhole: boolean };

export type ToBridge =
  | { kind: "answer"; id: number; ok: boolean; value: unknown }
  | { kind: "push"; channel: string; args: unknown[]; ports: number[] }
  | { kind: "port"; port: number; value: unknown }
  | { kind: "port-closed"; port: number }
  | { kind: "focus"; on: boolean };
