/*
 * Pins the rendered settings text: in full for the defaults, in excerpts for the tables of tool
 * servers. The comparisons are on plain strings, so the padding before each equals sign and the
 * order of keys count as much as the values.
 */
import { expect, test } from "vitest";
import { moxelMcpServers, renderConfigToml } from "./codex-config.ts";

test("the agent asks first and stays in its workspace unless told otherwise", () => {
  expect(renderConfigToml()).toBe(`# Moxel agent runtime — rendered by src/providers/codex-config
# Safer defaults: on-request approval + workspace-scoped sandbox.

mcp_oauth_credentials_store = "file"
preferred_auth_method       = "apikey"
approval_policy             = "on-request"
sandbox_mode                = "workspace-write"
personality                 = "friendly"
fast_mode                   = false
js_repl                     = false
multi_agent                 = true
`);
});

test("each tool server has its table", () => {
  const mcpServers = {
    ...moxelMcpServers({
      computerUseCommand: '/a "b"',
      computerUseEnv: { CUA_DRIVER_EMBEDDED: "0" },
    }),
    both: { url: "https://a.example", command: "a", enabled: false },
    gone: null,
  };
  const text = renderConfigToml({ mcpServers });
  // The caller's "0" replaces the default "1" yet stays the first variable, because a later spread
  // changes a key's value without moving the key.
  expect(text).toContain(`
[mcp_servers.computer-use]
command = "/a \\"b\\""
args = ["--socket", "/tmp/moxel-cua-driver.sock"]
env = {
  CUA_DRIVER_EMBEDDED = "0",
`);
  // The pattern is anchored at the end, so it also proves that `gone: null` wrote no table after
  // `both`.
  expect(text).toMatch(/\[mcp_servers\.both\]\nurl = "https:\/\/a\.example"\nenabled = false\n$/);
});
