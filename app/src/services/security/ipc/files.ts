/**
 * NAME     files: records files dropped onto the main window
 * PURPOSE  Dropped files become readable. Drops claimed by any other frame are ignored.
 * SCOPE    registerFilesIpc, once at start.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";

export interface FilesDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  issuedPaths: Pick<IssuedPaths, "issue">;
}

export function registerFilesIpc({ channels, fromTrustedFrame, issuedPaths }: FilesDeps): void {
  channels.listen("files:issue", fromTrustedFrame, (_event, paths) => {
    issuedPaths.issue(paths);
  });
}
