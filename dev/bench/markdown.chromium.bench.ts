/**
 * NAME     markdown.bench: what it costs to show an answer while it streams in
 * PURPOSE  A long answer must not slow down the page that also plays Moxel's voice.
 * SCOPE    npm run bench -- markdown
 * NOTES    One run shows a whole answer of 20 KB, in pieces of the size that models send.
 */
import MarkdownIt from "markdown-it";
import { bench, describe } from "vitest";
import { stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import { MarkdownStream } from "#page/markdown/stream.ts";

const ANSWER_CHARS = 20_000;
const PIECE_CHARS = 16;
const RUNS = { iterations: 5, warmupIterations: 1, time: 0, warmupTime: 0 };

const SECTION = `## Sharing the plan

Press **Share** at the top right, and pick who may *read* it or \`write\` in it. The [help page](https://ottervale.example/help) lists what each of them sees.

1. Open the file, and look at its name.
2. Press \`Share\`, then copy the link.
   - Everyone with the link can read it.
   - Only you can change it.

> The link ends after a week.

\`\`\`js
// Sends the link once.
const link = await share("plan.md", { days: 7 });
if (link === null) return false;
\`\`\`

`;
const answer = SECTION.repeat(ANSWER_CHARS / SECTION.length + 1).slice(0, ANSWER_CHARS);

function stream(show: (soFar: string) => void): void {
  for (let end = PIECE_CHARS; end <= ANSWER_CHARS; end += PIECE_CHARS) show(answer.slice(0, end));
}

const newHost = () => {
  document.body.replaceChildren(document.createElement("div"));
  return document.body.firstElementChild ?? document.body;
};

describe("an answer of 20 KB as it streams, within 0.2 ×", () => {
  const markdownIt = new MarkdownIt();
  bench(
    "peer: markdown-it, rendering all of it for each piece",
    () => {
      const host = newHost();
      stream((soFar) => {
        host.innerHTML = markdownIt.render(soFar);
      });
    },
    RUNS,
  );
  bench(
    "the answer's view, tags taken out",
    () => {
      const view = new MarkdownStream(newHost());
      stream((soFar) => view.show(stripForStream(soFar)));
    },
    RUNS,
  );
});
