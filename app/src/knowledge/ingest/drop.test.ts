import { writeFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { nameProxy, startProxy } from "#dev/test-kit/connect-proxy.ts";
import { type Internet, openInternet } from "#dev/test-kit/fake-internet.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { listenOnLoopback } from "#dev/test-kit/loopback-server.ts";
import { docxFile } from "#dev/test-kit/office-files.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import { registerIngestDropIpc } from "../ipc/ingest-drop.ts";
import { readDocument } from "./drop.ts";
import { createAttachedFiles } from "./attached-files.ts";
import { fetchAddress, MAX_REDIRECTS, URL_FETCH_MAX_BYTES } from "./fetch-address.ts";
import { stripHtml } from "./html-text.ts";

describe("a web page's text", () => {
  test.each([
    ["<p>Tide &amp; time&#x21;</p><script>let a = '<p>';</script >up", "Tide & time! up"],
    ["a<STYLE>\nb</style>c<!-- <b> -->d", "a c d"],
    ["&amp;lt; &#39;&NBSP;&#X41; &#55357; &#1114112; &copy;", "&lt; ' &#X41; &copy;"],
    ["1 < 2 and 3 > 2, <scripts>said</scripts>", "1 < 2 and 3 > 2, said"],
    ["<script>never closed, <b>bold</b", "never closed, bold</b"],
  ])("of %j", (html, text) => {
    expect(stripHtml(html)).toBe(text);
  });

  test("of a million open tags takes no longer than any other", () => {
    for (const open of ["<script", "<style", "<!--", "<a", "&#1"]) {
      const page = open.repeat(1_000_000);
      expect(stripHtml(page) === page).toBe(true);
    }
  });
});

/** "Порт" */
const PORT_1251 = Buffer.from([0xcf, 0xee, 0xf0, 0xf2]);

describe("an address", () => {
  type Answer = (request: IncomingMessage, response: ServerResponse) => unknown;
  let internet: Internet;
  const pages = new Map<string, Answer>();
  const sendTo =
    (location: string): Answer =>
    (_request, response) =>
      response.writeHead(302, { location }).end();
  const say =
    (type: string, body: string | Buffer): Answer =>
    (_request, response) =>
      response.writeHead(200, type ? { "content-type": type } : {}).end(body);

  beforeAll(async () => {
    internet = await openInternet((request, response) => {
      const page = pages.get(`${request.headers.host}${request.url}`);
      if (page) page(request, response);
      else response.writeHead(404).end();
    });
  });
  afterAll(() => internet.close());
  beforeEach(() => {
    pages.clear();
    internet.reached.length = 0;
    internet.names.clear();
    for (const [name, ...ips] of [
      ["otter.example", "93.184.215.14", "2606:2800:21f:cb07::1"],
      ["mixed.example", "93.184.215.14", "192.168.1.1"],
      ["router.example", "::ffff:192.168.1.1"],
      ["empty.example"],
    ]) {
      internet.names.set(name ?? "", ips);
    }
  });

  test.each<[string, Answer, string]>([
    ["a page", say("text/HTML; charset=utf-8", "<b>High</b> tide"), "High tide"],
    ["a page without a type", say("", "<html><i>High</i> tide"), "High tide"],
    ["plain text", say("text/plain", "1 <b> 2\n3"), "1 <b> 2\n3"],
    ["an old Russian page", say("text/html; charset=windows-1251", PORT_1251), "Порт"],
    [
      "an old page without a type",
      say("", Buffer.concat([Buffer.from('<html><meta charset="windows-1251">'), PORT_1251])),
      "Порт",
    ],
    ["a page elsewhere", sendTo("//93.184.215.15/next"), "moved"],
  ])("reads %s", async (_name, answer, text) => {
    pages.set("otter.example/a", answer);
    pages.set("93.184.215.15/next", say("text/plain", "moved"));
    expect(await fetchAddress("http://otter.example/a")).toBe(text);
    expect(internet.reached[0]).toBe("93.184.215.14");
  });

  test.each([
    ["http://127.0.0.1:1/", "blocked-host"],
    ["http://2130706433/", "blocked-host"],
    ["http://[::ffff:10.0.0.1]/", "blocked-host"],
    ["http://localhost:8080/", "blocked-host"],
    ["http://printer.local/", "blocked-host"],
    ["http://mixed.example/", "blocked-host"],
    ["http://router.example/", "blocked-host"],
    ["http://empty.example/", "blocked-host"],
    ["http://unknown.example/", "dns-failed"],
    ["ftp://otter.example/", "bad-protocol:ftp:"],
    ["otter.example", "bad-url"],
  ])("%s fails with %s, and is never connected to", async (address, reason) => {
    const failed = expect.objectContaining({ message: reason });
    await expect(fetchAddress(address)).rejects.toEqual(failed);
    expect(internet.reached).toEqual([]);
    pages.set("otter.example/", sendTo(address));
    if (reason === "bad-url") return;
    await expect(fetchAddress("http://otter.example/")).rejects.toEqual(failed);
    expect(internet.reached).toHaveLength(1);
  });

  test("a name that moves into the local network after the check is not followed", async () => {
    pages.set("otter.example/", say("text/plain", "public"));
    const reading = fetchAddress("http://otter.example/");
    internet.names.set("otter.example", ["127.0.0.1"]);
    expect([await reading, internet.reached]).toEqual(["public", ["93.184.215.14"]]);
    internet.names.set("otter.example", ["93.184.215.14"]);
    pages.set("otter.example/", (request, response) => {
      internet.names.set("otter.example", ["127.0.0.1"]);
      sendTo("/again")(request, response);
    });
    await expect(fetchAddress("http://otter.example/")).rejects.toThrow("blocked-host");
  });

  test("behind a proxy, a page is read through it, at an address that was checked", async () => {
    const site = await listenOnLoopback(({ headers }, response) => response.end(headers.host));
    const proxy = await startProxy(Number(new URL(site.origin).port));
    onTestFinished(async () => {
      await proxy.close();
      await site.close();
    });
    nameProxy(`PROXY ${proxy.host}`);
    expect(await fetchAddress("http://otter.example/a")).toBe("otter.example");
    await expect(fetchAddress("http://router.example/")).rejects.toThrow("blocked-host");
    expect([proxy.asked, internet.reached]).toEqual([["93.184.215.14:80"], []]);
  });

  test.each<[string, Answer, string]>([
    ["a missing page", (_, response) => response.writeHead(404).end(), "http-404"],
    ["a redirect to nowhere", (_, response) => response.writeHead(301).end(), "http-301"],
    ["a broken redirect", sendTo("http://["), "bad-redirect"],
    ["a redirect to itself", sendTo("/"), "too-many-redirects"],
    ["a picture", say("image/png", Buffer.from([137, 80, 78, 71, 0, 0])), "not-text"],
    ["too much", say("text/plain", Buffer.alloc(URL_FETCH_MAX_BYTES + 1, "a")), "too-large"],
    ["no answer", () => {}, "timeout"],
    ["half an answer", (_, response) => response.writeHead(200).write("half"), "timeout"],
  ])("%s is reported", async (_name, answer, reason) => {
    pages.set("otter.example/", answer);
    const reading = fetchAddress("http://otter.example/", { timeoutMs: 300 });
    await expect(reading).rejects.toThrow(reason);
    expect(internet.reached.length).toBeLessThanOrEqual(MAX_REDIRECTS + 1);
  });
});

describe("the drop channel", () => {
  const folder = testFolder();
  function setUp() {
    const page = createTestChannels();
    const clock = createTestClock();
    const issuedPaths = createIssuedPaths();
    const attached = createAttachedFiles({
      clock,
      read: readDocument,
      questions: createQuestions(clock),
      changed() {},
    });
    registerIngestDropIpc({
      channels: page.registry,
      fromTrustedFrame: page.fromTrustedFrame,
      issuedPaths,
      attached,
    });
    return { page, issuedPaths, attached };
  }

  test.each([
    ["tides.md", "High at noon.", "High at noon."],
    ["page.HTM", "<p>High at noon.</p>", "High at noon."],
    ["log.anything", "High at noon.", "High at noon."],
    ["berths.docx", docxFile("High at noon."), "High at noon."],
    ["empty.txt", "", ""],
    ["offers.csv", "Mast;900\nHull;70", "Mast;900\nHull;70"],
  ])("reads %s once it was handed over", async (name, content, text) => {
    const { page, issuedPaths, attached } = setUp();
    const drop = { kind: "file", payload: folder(name) };
    writeFileSync(drop.payload, content);
    expect(await page.ask("moxel:ingest-drop", drop)).toMatchObject({ reason: "not-handed-over" });
    issuedPaths.issue(drop.payload);
    expect(await page.ask("moxel:ingest-drop", drop)).toEqual({ ok: true });
    expect(await attached.forQuestion({ id: "1" })).toMatchObject([{ name, text }]);
  });

  test.each([
    ["id_rsa", "secret-file"],
    ["server.key", "secret-file", "-----BEGIN RSA PRIVATE KEY-----"],
    ["slides.key", "not-text"],
    ["cut.docx", "docx-extract-failed:failed"],
    ["disk.img", "not-text"],
  ])("reports that %s cannot be used", async (name, detail, content = "PK\0\0") => {
    const { page, issuedPaths } = setUp();
    writeFileSync(folder(name), content);
    issuedPaths.issue(folder(name));
    const answer = await page.ask("moxel:ingest-drop", { kind: "file", payload: folder(name) });
    expect(answer).toEqual({ ok: false, reason: "threw", detail });
  });

  test.each([
    [undefined, "bad-args"],
    [{ kind: "folder", payload: "/" }, "bad-kind"],
    [{ kind: "url", payload: 5 }, "bad-payload"],
  ])("refuses %j", async (drop, reason) => {
    expect(await setUp().page.ask("moxel:ingest-drop", drop)).toEqual({ ok: false, reason });
  });
});
