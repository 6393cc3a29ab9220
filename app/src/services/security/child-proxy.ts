/**
 * NAME     child-proxy: restricts child processes to the app's host allow-list
 * PURPOSE  A third-party tool must not reach hosts that the app itself may not.
 * SCOPE    startChildProxy. Add its `envForChild` to the child's environment.
 * NOTES    Tunnels encrypted requests only, so it sees destinations but no content.
 */
import { createServer } from "node:http";
import { connect } from "node:net";
import { isAllowedUrl, parseUrl } from "./egress.ts";

export interface ChildProxy {
  envForChild(): Record<string, string>;
  close(): void;
}

export async function startChildProxy(): Promise<ChildProxy> {
  const server = createServer((_request, response) => response.writeHead(403).end());
  server.on("connect", (request, client, head) => {
    client.on("error", () => client.destroy());
    const url = parseUrl(`https://${request.url}`);
    if (!url || !isAllowedUrl(url)) {
      client.end("HTTP/1.1 403 Forbidden\r\n\r\n");
      return;
    }
    const host = connect(Number(url.port || 443), url.hostname, () => {
      client.write("HTTP/1.1 200 Connection Established\r\n\r\n");
      host.write(head);
      host.pipe(client).pipe(host);
    });
    host.on("error", () => client.destroy());
    client.on("close", () => host.destroy());
  });
  await new Promise<void>((listening, failed) => {
    server.once("error", failed);
    server.listen(0, "127.0.0.1", listening);
  });
  server.unref();
  const address = server.address();
  const port = typeof address === "object" ? address?.port : null;
  const proxy = `http://127.0.0.1:${port}`;
  return {
    envForChild: () => ({ HTTPS_PROXY: proxy, https_proxy: proxy }),
    close: () => void server.close(),
  };
}
