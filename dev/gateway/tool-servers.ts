/**
 * NAME     tool-servers: calls a simulated tool server for the app
 * PURPOSE  A connector can be added, listed and used without a network.
 * SCOPE    createToolServer, for the gateway's route; HARBOUR, the address and token of the only server there is
 * NOTES    Refuses what the real gateway refuses, whatever the app has checked before.
 */
import { checkAddress } from "#main/connectors/mcp/address.ts";
import { MAX_ARGUMENTS_BYTES } from "#main/connectors/mcp/ipc/mcp.ts";
import { toolEffect } from "#main/connectors/mcp/tool-effect.ts";
import type { Fields } from "./exchange.ts";
import { Refused } from "./refusals.ts";

export const HARBOUR = { url: "https://harbour.example/mcp", token: "gull-and-anchor" } as const;

/** Returns the answer to each request of the app. */
export function createToolServer(): (body: Fields) => object {
  const tools = harbourTools();
  return (body) => {
    const op = body.oneOf("op", ["tools", "call", "revoke"]);
    const server = body.recordOr("server");
    if (!isPublic(server.get("url"))) throw new Refused("connector_url_invalid");
    if (server.get("url") !== HARBOUR.url) throw new Refused("connector_unreachable");
    if (server.get("token") !== HARBOUR.token) throw new Refused("connector_auth");
    if (op === "revoke") return { outcome: "revoked" };
    if (op === "tools") {
      const listed = tools.map((tool) => ({
        name: tool.name,
        description: tool.description,
        readOnly: tool.readOnly,
        destructive: tool.destructive,
        inputSchema: { type: "object" },
        effect: toolEffect(tool).effect,
      }));
      return { server: { name: "Harbour office", version: "1.2" }, tools: listed };
    }

    const args = body.recordOr("arguments");
    if (Buffer.byteLength(args.toText()) > MAX_ARGUMENTS_BYTES) {
      throw new Refused("payload_too_large");
    }
    const approval = body.oneOf("approval", ["read", "click", "voice"]);
    const tool = tools.find(({ name }) => name === body.text("tool"));
    if (!tool) throw new Refused("connector_tool_unknown");
    if (toolEffect(tool).effect === "write" && approval === "read") {
      throw new Refused("connector_needs_approval");
    }
    return { content: [{ type: "text", text: tool.run(args) }] };
  };
}

function harbourTools() {
  const berths = new Map<string, string>();
  return [
    {
      name: "berth_list",
      description: "Shows which ship lies where.",
      readOnly: true,
      destructive: false,
      run: () => [...berths].map(([berth, ship]) => `${berth}: ${ship}`).join("\n") || "All free.",
    },
    {
      name: "book_berth",
      description: "Gives a free berth to a ship.",
      readOnly: false,
      destructive: false,
      run: (args: Fields): string => {
        berths.set(args.text("berth"), args.text("ship"));
        return `${args.text("ship")} has berth ${args.text("berth")}.`;
      },
    },
  ];
}

function isPublic(url: unknown): boolean {
  try {
    return checkAddress(url) === url;
  } catch {
    return false;
  }
}
