/*
 * Compares the complete result of mailText for whole mails, so a part that should stay out fails a
 * case just as a lost one does.
 */
import { expect, test } from "vitest";
import { mailText } from "./mail.ts";

/** As mail programs save it, with both forms of the text, a forwarded mail and a picture. */
const MAIL = `Received: by example.com
Subject: =?utf-8?q?Schl=C3=BCssel_f=C3=BCr?=
 =?iso-8859-1?B?IEr8cmdlbg==?=
From: =?utf-8?q?J=C3=BCrgen?= <j@example.com>
Content-Type: multipart/mixed;
 boundary="=_a"

--=_a
Content-Type: multipart/alternative; boundary="=_ab"

--=_ab
Content-Type: text/plain; charset="utf-8"
Content-Transfer-Encoding: quoted-printable

Die Schl=C3=BCssel liegen beim Haus=
meister.
--=_ab
Content-Type: text/html

<p>Die Schl&uuml;ssel</p>
--=_ab--

--=_a
Content-Type: message/rfc822

Subject: Key
Content-Type: text/html; charset=iso-8859-1
Content-Transfer-Encoding: base64

${Buffer.from("<p>Zürich</p>", "latin1").toString("base64")}
--=_a
Content-Type: image/png
Content-Transfer-Encoding: base64

iVBORw0KGgo=
--=_a--
`;

// The outer mark "=_a" is also the start of the inner "=_ab", so a split must look at what follows
// the mark. The space before "Jürgen" in the subject comes from inside the second encoded word, as
// the gap between two such words is dropped. In the damaged mail the mark never occurs, and the
// body is read as plain text.
test.each([
  [
    "a mail with parts",
    MAIL.replaceAll("\n", "\r\n"),
    "Subject: Schlüssel für Jürgen\nFrom: Jürgen <j@example.com>\n\n" +
      "Die Schlüssel liegen beim Hausmeister.\n\nSubject: Key\n\nZürich",
  ],
  [
    "a plain mail",
    "Subject: Tea\nX-Id: 1\n\nAt five = 5.\n\nAnn",
    "Subject: Tea\n\nAt five = 5.\n\nAnn",
  ],
  ["umlauts sent as they are", "Subject: Tee\n\nUm fünf =3D 5", "Subject: Tee\n\nUm fünf =3D 5"],
  [
    "a damaged mail",
    'Subject: Tea\nContent-Type: multipart/mixed; boundary="a"\n\nAt five',
    "Subject: Tea\n\nAt five",
  ],
  ["what is no mail", "Only\n\nnotes", "Only\n\nnotes"],
])("%s", (_, mail, text) => {
  expect(mailText(mail)).toBe(text);
});
