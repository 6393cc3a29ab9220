/**
 * NAME     codex-config: the settings file of OpenAI's coding agent
 * PURPOSE  An agent that ships with the app one day asks before it acts and stays in its workspace.
 * SCOPE    renderConfigToml, moxelMcpServers, configTomlPath
 * NOTES    No caller yet. Before first use: put `env` on one line, since strict parsers reject a multi-line
 *          inline table, and review the file-based sign-in and the fixed socket path.
 */
import { join } from "node:path";

export const DEFAULT_APPROVAL_POLICY = "on-request";
export const DEFAULT_SANDBOX_MODE = "workspace-write";

const DRIVER_SOCKET = "/tmp/moxel-cua-driver.sock";
const DOCS_SERVER = "https://developers.openai.com/mcp";
const BUNDLE_ID = "app.ottervale";
const KEY_WIDTH = 27;

/** A URL or a command. The URL wins when both are given. */
export interface McpServer {
  url?: string;
  command?: string;
  args?: readonly string[];
  env?: Readonly<Record<string, string>>;
  startup_timeout_sec?: number;
  enabled?: boolean;
}

type McpServers = Readonly<Record<string, McpServer | null | undefined>>;

export interface ConfigOptions {
  approvalPolicy?: string;
  sandboxMode?: string;
  preferredAuthMethod?: string;
  personality?: string;
  fastMode?: boolean;
  jsRepl?: boolean;
  multiAgent?: boolean;
  mcpServers?: McpServers;
}

export function renderConfigToml(options: ConfigOptions = {}): string {
  const setting = (key: string, value: string): string => `${key.padEnd(KEY_WIDTH)} = ${value}`;
  const lines = [
    "# Moxel agent runtime — rendered by src/providers/codex-config",
    "# Safer defaults: on-request approval + workspace-scoped sandbox.",
    "",
    'mcp_oauth_credentials_store = "file"',
    setting("preferred_auth_method", quoted(options.preferredAuthMethod ?? "apikey")),
    setting("approval_policy", quoted(options.approvalPolicy ?? DEFAULT_APPROVAL_POLICY)),
    setting("sandbox_mode", quoted(options.sandboxMode ?? DEFAULT_SANDBOX_MODE)),
    setting("personality", quoted(options.personality ?? "friendly")),
    setting("fast_mode", String(options.fastMode ?? false)),
    setting("js_repl", String(options.jsRepl ?? false)),
    setting("multi_agent", String(options.multiAgent ?? true)),
    ...Object.entries(options.mcpServers ?? {}).flatMap(([name, server]) =>
      server ? serverLines(name, server) : [],
    ),
  ];
  return `${lines.join("\n")}\n`;
}

function serverLines(name: string, server: McpServer): string[] {
  const lines = ["", `[mcp_servers.${name}]`];
  if (server.url) lines.push(`url = ${quoted(server.url)}`);
  else if (server.command) {
    lines.push(`command = ${quoted(server.command)}`);
    if (server.args) lines.push(`args = [${server.args.map(quoted).join(", ")}]`);
    if (server.env) {
      const variables = Object.entries(server.env).map(([key, it]) => `  ${key} = ${quoted(it)}`);
      lines.push("env = {", variables.join(",\n"), "}");
    }
    if (server.startup_timeout_sec !== undefined) {
      lines.push(`startup_timeout_sec = ${server.startup_timeout_sec}`);
    }
  }
  return [...lines, `enabled = ${server.enabled !== false}`];
}

export interface MoxelServersOptions {
  computerUseCommand?: string;
  computerUseSocket?: string;
  computerUseEnv?: Readonly<Record<string, string>>;
  composioMcpUrl?: string;
  openaiDocsMcpEnabled?: boolean;
}

export function moxelMcpServers(options: MoxelServersOptions = {}): Record<string, McpServer> {
  const { computerUseCommand: command, composioMcpUrl, openaiDocsMcpEnabled } = options;
  return {
    ...(command && {
      "computer-use": {
        command,
        args: ["--socket", options.computerUseSocket ?? DRIVER_SOCKET],
        env: {
          CUA_DRIVER_EMBEDDED: "1",
          CUA_DRIVER_RS_TELEMETRY_ENABLED: "false",
          CUA_DRIVER_RS_UPDATE_CHECK: "false",
          CUA_DRIVER_HOST_BUNDLE_ID: BUNDLE_ID,
          CUA_DRIVER_PARENT_LIVENESS_STDIN: "1",
          ...options.computerUseEnv,
        },
        enabled: true,
      },
    }),
    ...(composioMcpUrl && { composio: { url: composioMcpUrl, enabled: true } }),
    ...(openaiDocsMcpEnabled === true && {
      openaiDeveloperDocs: { url: DOCS_SERVER, enabled: true },
    }),
  };
}

export const configTomlPath = (home: string): string => join(home, "config.toml");

/** A TOML basic string: JSON's escapes, plus DEL. */
function quoted(text: string): string {
  return JSON.stringify(text).replaceAll("\x7f", "\\u007F");
}
