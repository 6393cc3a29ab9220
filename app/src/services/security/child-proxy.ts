/**
 * NAME     child-proxy: holds programs that the app starts to the app's own list of hosts
 * PURPOSE  a tool of somebody else's reaches nobody that the app itself may not reach
 * SCOPE    startChildProxy; its `envForChild` goes into the program's environment
 * NOTES    only tunnels for encrypted requests; it sees where they go and nothing of what they say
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
