/**
 * NAME     chat: the gateway's streamed answers
 * PURPOSE  An answer is streamed in pieces, is charged once, and can be made to fail at any point.
 * SCOPE    answerChat, for the route `/v1/chat`.
 */
import { setTimeout as sleep } from "node:timers/promises";
import {
  type ChatDone,
  type ChatFrame,
  type FairUse,
  PROMPT_CONTRACT,
} from "#main/services/gateway/wire.ts";
import type { Account } from "./accounts.ts";
import { Fields, type Exchange } from "./exchange.ts";
import { refusalOf, type Fault } from "./faults.ts";
import { turnCharge, type Grants } from "./grants.ts";
import type { Ledger } from "./ledger.ts";
import { isPromptId } from "./responders/prompts.ts";
import type { Responder, Question } from "./responders/responder.ts";
import { Refused } from "./refusals.ts";

const RUN_LANES = new Set(["agent-plan", "agent-replan", "agent-vision"]);
const SESSION_LANES = new Set([
  "cleanup",
  "dictation-edit",
  "transcript-cleanup",
  "cue",
  "captions",
  "roster",
  "commitments",
]);
const FREE_LANES = new Set(["brief", "digest", "onboarding", "notes"]);
const MAX_IMAGE_LENGTH = 12 * 1024 * 1024;
const IMAGE = /^data:image\/(png|jpeg|webp|gif);base64,[A-Za-z0-9+/]+=*$/;

export interface ChatDeps {
  ledger: Ledger;
  grants: Grants;
  responder: Responder;
  /** The delay between two pieces. */
  paceMs: number;
}

export async function answerChat(
  exchange: Exchange,
  account: Account,
  fault: Fault | null,
  { ledger, grants, responder, paceMs }: ChatDeps,
): Promise<void> {
  const body = await exchange.fields();
  const question = readQuestion(body);
  const finish = admit(body, account, grants, ledger);
  try {
    const pieces = responder(question, exchange.gone)[Symbol.asyncIterator]();
    // The first piece decides between a refusal and a stream.
    let next = await pieces.next();
    const { response } = exchange;
    response.writeHead(200, {
      "content-type": "text/event-stream",
      "cache-control": "no-store",
      "x-fair-use": "ok" satisfies FairUse,
    });
    const send = (frame: ChatFrame): boolean =>
      response.write(`data: ${JSON.stringify(frame)}\n\n`);
    let sent = 0;
    for (; !next.done && !exchange.gone.aborted; next = await pieces.next()) {
      if (fault?.after === sent) return breakOff(exchange, fault);
      if (sent === 0) finish.charge();
      send({ type: "token", text: next.value });
      sent += 1;
      if (paceMs) await sleep(paceMs);
    }
    if (exchange.gone.aborted) return;
    if (fault?.after !== undefined) return breakOff(exchange, fault);
    finish.charge();
    send(next.done ? next.value : NOTHING_MORE);
    response.end();
  } catch (error) {
    if (!exchange.response.headersSent) throw error;
    const { status, envelope } = error instanceof Refused ? error : new Refused("upstream_error");
    const frame = { type: "error", status, ...envelope };
    exchange.response.end(`data: ${JSON.stringify(frame)}\n\n`);
  } finally {
    finish.end();
  }
}

const NOTHING_MORE: ChatDone = {
  type: "done",
  stop: "end",
  usage: { input_tokens: 0, output_tokens: 0, cache_read_tokens: 0, cache_write_tokens: 0 },
};

function breakOff(exchange: Exchange, fault: Fault): void {
  const { response } = exchange;
  if (fault.how === "stall") return;
  if (fault.how === "error-frame") {
    const { status, envelope } = refusalOf(fault, "upstream_unavailable");
    return void response.end(`data: ${JSON.stringify({ type: "error", status, ...envelope })}\n\n`);
  }
  if (fault.how === "no-end") return void response.end();
  // Flush what was written before cutting the connection.
  const last = fault.how === "half-line" ? 'data: {"type":"token","te' : ": \n";
  response.write(last, () => response.destroy());
}

function readQuestion(body: Fields): Question {
  const image = body.textOr("image", null);
  if (image && image.length > MAX_IMAGE_LENGTH) throw new Refused("image_too_large");
  if (image && !IMAGE.test(image)) throw new Refused("invalid_image");
  const common = {
    feature: body.textOr("feature", "") || missingFeature(),
    maxTokens: body.number("max_tokens"),
    effort: body.textOr("effort", null),
    webSearch: body.get("web_search") === true,
    image,
  };
  if (body.get("prompt") === undefined) {
    const messages = readMessages(body, "messages");
    if (!messages.length) throw new Refused("invalid_request", { problems: ["no messages"] });
    return {
      ...common,
      prompt: null,
      input: new Fields({}),
      system: body.textOr("system", ""),
      messages,
    };
  }
  if (body.get("contract") !== PROMPT_CONTRACT) throw new Refused("prompt_contract_required");
  if (body.get("system") !== undefined) throw new Refused("system_not_accepted");
  const prompt = body.text("prompt");
  if (!isPromptId(prompt)) throw new Refused("prompt_unknown", { problems: [prompt] });
  return {
    ...common,
    prompt,
    input: body.recordOr("input"),
    system: "",
    messages: readMessages(body, "history"),
  };
}

function missingFeature(): never {
  throw new Refused("feature_required");
}

function readMessages(body: Fields, name: string): Question["messages"] {
  return body.list(name).map((it) => {
    const message = new Fields(it);
    return {
      role: message.oneOf("role", ["user", "assistant"]),
      content: message.textOr("content", ""),
    };
  });
}

/** Checks the call against the session, run or message that it is metered on. */
function admit(body: Fields, account: Account, grants: Grants, ledger: Ledger) {
  body.uuid("request_id");
  const feature = body.text("feature");
  const none = { charge: () => {}, end: () => {} };
  if (RUN_LANES.has(feature)) {
    return { ...none, end: grants.step(account.id, body.textOr("run_id", null)) };
  }
  if (SESSION_LANES.has(feature)) {
    grants.checkSession(account.id, body.textOr("session_id", null), feature === "commitments");
    return none;
  }
  if (FREE_LANES.has(feature)) return none;
  if (body.get("turn_id") === undefined) throw new Refused("turn_required");
  const charge = turnCharge(account.id, body.uuid("turn_id"));
  ledger.checkRoom(charge);
  return { ...none, charge: () => ledger.settle(charge) };
}
