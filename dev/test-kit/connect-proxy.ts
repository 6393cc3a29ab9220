/**
 * NAME     connect-proxy: a proxy that opens tunnels, as in an office
 * PURPOSE  Tests see which connections leave through it.
 * SCOPE    startProxy, which the test must close, and nameProxy
 */
import { connect } from "node:net";
import { onTestFinished } from "vitest";
import { followSystemProxy } from "#main/services/security/system-proxy.ts";
import { listenOnLoopback } from "./loopback-server.ts";

export interface ConnectProxy {
  /** "127.0.0.1:PORT" */
  readonly host: string;
  /** The hosts and ports that tunnels were asked for. */
  readonly asked: string[];
  close(): Promise<void>;
}

/** All tunnels lead to `port` on this computer. Without it, they are refused. */
export async function startProxy(port?: number): Promise<ConnectProxy> {
  const asked: string[] = [];
  const server = await listenOnLoopback((_request, response) => response.writeHead(502).end());
  server.on("connect", ({ url = "" }, client) => {
    asked.push(url);
    if (port === undefined) return void client.end("HTTP/1.1 502 Bad Gateway\r\n\r\n");
    const target = connect(port, "127.0.0.1", () => {
      client.write("HTTP/1.1 200 Connection established\r\n\r\n");
      client.pipe(target).pipe(client);
    });
    for (const end of [client, target]) end.on("error", () => target.destroy());
  });
  return { host: new URL(server.origin).host, asked, close: () => server.close() };
}

/** Until the test ends, the system's settings answer this, such as "PROXY office:8080; DIRECT". */
export function nameProxy(answer: string): void {
  const follow = (rule: string) =>
    followSystemProxy({
      session: { defaultSession: { resolveProxy: async () => rule } },
      net: { fetch },
    });
  follow(answer);
  onTestFinished(() => follow("DIRECT"));
}
