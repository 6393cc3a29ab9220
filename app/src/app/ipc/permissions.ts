/**
 * NAME     permissions: reads and requests system permissions
 * PURPOSE  System prompts appear only after the user presses a button that explains them.
 * SCOPE    registerPermissionsIpc
 */
import type { Grant, Grants } from "#bridge/types/host.ts";
import type { PermissionsArea } from "#main/platform/types.ts";
import { toText } from "#main/shared/values.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { ChannelRegistry, SenderCheck } from "../channel-registry.ts";

export function registerPermissionsIpc(deps: {
  channels: ChannelRegistry;
  isTrusted: SenderCheck;
  permissions: () => Pick<
    PermissionsArea,
    "mediaStatus" | "axTrusted" | "askMicrophone" | "settingsAddress"
  >;
  /** Triggers the Accessibility prompt as a user-initiated request. */
  onAccessibility: () => unknown;
  desktopCapturer: Shell["desktopCapturer"];
  openAddress: (address: string) => Promise<unknown>;
}): void {
  const { channels, isTrusted, permissions } = deps;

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
      // macOS prompts for Screen Recording only on a real capture, so take a minimal one and
      // discard it.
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
        // the current system status is returned either way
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
