/*
 * Tests redaction in plain text, in whole URLs and in errors. Text is redacted in place, whereas a
 * parsed URL has its query rebuilt.
 */
import { expect, test } from "vitest";
import { redactError, redactText, redactUrl } from "./redact.ts";

// A parameter's name must match as a whole, in either case: `TOKEN` is redacted, `tokenizer` and
// `my_token` are not.
test.each([
  { text: "wss://a.test/x?token=s3&model=ink", clean: "wss://a.test/x?token=[redacted]&model=ink" },
  { text: "?a=1&TOKEN=s3", clean: "?a=1&TOKEN=[redacted]" },
  { text: "?key=", clean: "?key=[redacted]" },
  {
    text: `dial "wss://a.test/?x=1;keyterm=Ada%20L" failed`,
    clean: `dial "wss://a.test/?x=1;keyterm=[redacted]" failed`,
  },
  { text: "?tokenizer=a&my_token=b#token=c", clean: "?tokenizer=a&my_token=b#token=c" },
])("$text", ({ text, clean }) => {
  expect(redactText(text)).toBe(clean);
});

test("keeps a URL's path, fragment and number of terms", () => {
  // Redacted names are appended in order of first appearance, once per occurrence: two `keyterm`,
  // then `token`.
  expect(redactUrl("wss://a.test/stt?keyterm=Ada&model=ink&token=s3&keyterm=Bo&rate=1#part")).toBe(
    "wss://a.test/stt?model=ink&rate=1&keyterm=%5Bredacted%5D&keyterm=%5Bredacted%5D&token=%5Bredacted%5D#part",
  );
  // With nothing to redact the query is not rewritten, which would turn %20 into a plus sign.
  expect(redactUrl("wss://a.test/stt?say=a%20b")).toBe("wss://a.test/stt?say=a%20b");
  expect(redactUrl("stt?code=4711")).toBe("stt?code=[redacted]");
});

test("copies an error without its address", () => {
  const url = "wss://a.test/?access_token=s3cret";
  // The cause holds the token too, so the copy must drop it.
  const cause = new Error(url);
  const given = Object.assign(new TypeError(`no answer from ${url}`, { cause }), {
    url,
    code: "ECONNRESET",
    errno: -104,
  });
  const copy = redactError(given);
  expect(copy).toMatchObject({ name: "TypeError", code: "ECONNRESET", errno: -104 });
  expect(copy.message).toBe("no answer from wss://a.test/?access_token=[redacted]");
  // A stack usually repeats the message, so it needs its own redaction.
  expect(copy.stack).toContain("access_token=[redacted]");
  expect("cause" in copy || "url" in copy).toBe(false);
  expect(given.message).toContain("s3cret");
  expect(redactError("bad ?token=s3cret").message).toBe("bad ?token=[redacted]");
});
