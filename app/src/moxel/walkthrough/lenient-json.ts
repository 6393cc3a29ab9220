/**
 * NAME     lenient-json: extracts JSON from a model's response
 * PURPOSE  Models often wrap the JSON in a code fence or a sentence.
 * SCOPE    extractJson, for the walkthrough planner and the vision locator
 */
export function extractJson(text: string): unknown {
  const whole = text.trim();
  const fenced = /```(?:json)?([\s\S]*?)```/i.exec(whole)?.[1];
  return parsed(whole) ?? parsed(fenced?.trim()) ?? parsed(firstBraced(whole)) ?? null;
}

function parsed(text: string | undefined): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** From the first brace to the one that closes it; braces within strings count too. */
function firstBraced(text: string): string | undefined {
  const start = text.indexOf("{");
  let open = 0;
  for (let at = start; at >= 0 && at < text.length; at += 1) {
    if (text[at] === "{") open += 1;
    if (text[at] === "}") open -= 1;
    if (open === 0) return text.slice(start, at + 1);
  }
  return undefined;
}
