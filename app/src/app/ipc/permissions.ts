/**
 * NAME     permissions: what the system has granted, and the way to grant it
 * PURPOSE  the system's own boxes come only after the user has pressed a button that says what for
 * SCOPE    registerPermissionsIpc
 */
import type { Grant, Grants } from "#bridge/types/host.ts";
import type { PermissionsArea } from "#main/platform/types.ts";
import { toText } from "#main/shared/values.ts";
import type { Shell } from "#main/shell/contract.ts";
import { type ChannelRegistry, fromNobody, type SenderCheck } from "../channel-registry.ts";

export function registerPermissionsIpc(deps: {
  channels: ChannelRegistry;
  isTrusted?: SenderCheck;
  permissions: () => Pick<
    PermissionsArea,
    "mediaStatus" | "axTrusted" | "askMicrophone" | "settingsAddress"
  >;
  /** The app's one prompt for Accessibility, as the user's own wish. */
  onAccessibility: () => unknown;
  desktopCapturer: Shell["desktopCapturer"];
  openAddress: (address: string) => Promise<unknown>;
}): void {
  const { channels, isTrusted = fromNobody, permissions } = deps;

  const media = (kind: "screen" | "microphone"): Grant => {
    const word = permissions().mediaStatus(kind);
    return word === "granted" || word === "denied" || word === "restricted"
      ? word
      : "not-determined";
  };
  const read = (): Grants => ({
    screen: media("screen"),
    microphone: media("microphone"),
    accessibility: permissions().axTrusted(false) === true ? "granted" : "not-determined",
  });
  const statusOf = (kind: string): Grant =>
    Object.entries(read()).find(([name]) => name === kind)?.[1] ?? "not-determined";

  const ask = new Map<string, () => unknown>([
    ["microphone", () => permissions().askMicrophone()],
    ["accessibility", () => deps.onAccessibility()],
    [
      "screen",
      // macOS asks for Screen Recording only at a real capture, so this takes the smallest and drops it.
      () =>
        deps.desktopCapturer.getSources({
          types: ["screen"],
          thumbnailSize: { width: 1, height: 1 },
        }),
    ],
  ]);

  channels.handle("perm:status", isTrusted, read, null);
  channels.handle(
    "perm:request",
    isTrusted,
    async (_event, wish) => {
      const kind = toText(wish);
      try {
        await ask.get(kind)?.();
      } catch {
        // what the system says now is the answer
      }
      return { status: statusOf(kind) };
    },
    null,
  );
  channels.handle(
    "perm:open-settings",
    isTrusted,
    async (_event, wish) => {
      const kind = toText(wish);
      const address = permissions().settingsAddress(kind);
      if (!address) return { ok: false };
      await deps.openAddress(address).catch(() => undefined);
      return { ok: true, status: statusOf(kind) };
    },
    null,
  );
}
