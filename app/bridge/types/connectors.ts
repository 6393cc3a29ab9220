/**
 * NAME     connectors: the tool servers that the user added, as a page sees them
 * PURPOSE  A token and a tool's input schema never reach a page.
 * SCOPE    Types only.
 */
export interface ConnectorTool {
  name: string;
  title: string;
  description: string;
  /** A tool that writes runs only after the user approved that very call. */
  effect: ToolEffect;
}
export type ToolEffect = "read" | "write";

export interface ConnectorView {
  id: string;
  name: string;
  url: string;
  /** Bundle ids and web hosts. */
  apps: string[];
  /** In ms since 1970. */
  addedAt: number;
  /** When the tools were last listed. */
  listedAt: number | null;
  server: { name: string; version: string } | null;
  /** True once the account that added it has been deleted. */
  disconnected: boolean;
  hasToken: boolean;
  tools: ConnectorTool[];
}

export interface ConnectorRefusal {
  ok: false;
  code?: string;
  error: string;
}
/** `listError`: the connector was added, but its tools could not be listed. */
export type ConnectorAnswer =
  | { ok: true; connector: ConnectorView; listError?: string }
  | ConnectorRefusal;
