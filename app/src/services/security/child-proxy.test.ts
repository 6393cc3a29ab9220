import { createServer, connect, type AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { startChildProxy } from "./child-proxy.ts";

test("a child process can reach only the allowed hosts", async () => {
  const host = createServer((socket) => socket.end("hello from the host"));
  await new Promise<void>((done) => host.listen(0, "127.0.0.1", done));
  const proxy = await startChildProxy();
  onTestFinished(() => {
    proxy.close();
    host.close();
  });
  const { port } = new URL(proxy.envForChild()["HTTPS_PROXY"] ?? "");
  const ask = (request: string) => {
    const socket = connect(Number(port), "127.0.0.1");
    socket.write(`${request} HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n`);
    return text(socket);
  };
  const allowed = `127.0.0.1:${(host.address() as AddressInfo).port}`;
  expect(await ask(`CONNECT ${allowed}`)).toMatch(/^HTTP\/1.1 200 .*hello from the host$/s);
  for (const request of ["CONNECT example.com:443", "CONNECT nonsense", `GET http://${allowed}/`])
    expect(await ask(request)).toMatch(/^HTTP\/1.1 403 /);
});
