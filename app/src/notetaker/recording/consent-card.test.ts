/*
 * Runs the consent card on a test desk whose clock moves only when a test advances it, and checks
 * the text on screen and the callbacks called. The recording is a plain flag read through
 * capturing, so the mocked stop functions do not change it. A second asker competes for the screen
 * where the order of cards matters.
 */
import { expect, test, vi } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { CONSENT_IDS } from "../recording-notice/card.ts";
import { createRecordingConsent } from "./consent-card.ts";

function setUp({ canAsk = true } = {}) {
  const screen = createTestDesk();
  const { clock, desk } = screen;
  const recording = { isOn: true };
  const did = {
    remind: vi.fn(),
    send: vi.fn(),
    stop: vi.fn(),
    stopByVoice: vi.fn(),
    copy: vi.fn(),
  };
  const consent = createRecordingConsent({
    ...did,
    clock,
    cards: { ask: desk.ask, lookAgain: desk.lookAgain },
    canAsk: () => canAsk,
    settings: () => ({ notetakerConsentReminder: true, notetakerChatNotice: true }),
    capturing: () => recording.isOn,
  });
  const ask = (text: string) =>
    desk.ask({
      owner: "agent",
      rank: "question",
      card: { text, actions: [{ id: "yes", label: "Yes" }] },
    });
  return { ...screen, recording, did, consent, ask };
}
/**
 * Anchored at the start, because a restated card moves this title to its second line and must not
 * match.
 */
const REMINDER = expect.stringMatching(/^Let everyone know/);

test("it waits for an open question, goes before the next one, and leaves after its minute", async () => {
  const { clock, consent, ask, text, press } = setUp();
  ask("Send it?");
  // The question is on screen, so the card only waits and its since stays null. That makes the
  // spoken "No." return false before its words are read.
  consent.showConsentCard(true);
  // A "no" answers the question on screen, and must not end the recording.
  expect(consent.noticeAnswerBySpeech("No.", { heldSince: clock.now() })).toBe(false);
  press("yes");
  await clock.advance(0);
  ask("Send another?");
  await clock.advance(59_000);
  expect(text()).toEqual(REMINDER);
  await clock.advance(1000);
  expect([text(), consent.isOpen()]).toEqual(["Send another?", false]);
});

test("its Stop ends the recording, and a recording that has ended takes it down", () => {
  const { consent, press, did, recording, text } = setUp();
  consent.showConsentCard(true);
  press(CONSENT_IDS.stop);
  expect(did.stop).toHaveBeenCalledOnce();
  // The mocked stop left isOn true, so this second card is still wanted until the flag changes.
  consent.showConsentCard(true);
  recording.isOn = false;
  consent.syncConsentCard();
  expect(text()).toBeUndefined();
});

test("typed words end the recording only if they refuse it, and leave the card as it is", () => {
  const { clock, consent, text, did } = setUp();
  consent.showConsentCard(true);
  const how = { heldSince: clock.now(), isTyped: true };
  // Spoken words that answer nothing would restate the card. Typed ones skip that, so the
  // reminder's text stays.
  expect(consent.noticeAnswerBySpeech("What did Ben ask?", how)).toBe(false);
  expect(text()).toEqual(REMINDER);
  expect(consent.noticeAnswerBySpeech("Stop", how)).toBe(true);
  expect(did.stopByVoice).toHaveBeenCalledWith({ isTyped: true });
});

test("where no card can ask, the reminder is said", () => {
  const { consent, did } = setUp({ canAsk: false });
  consent.showConsentCard(true);
  expect(did.remind).toHaveBeenCalledOnce();
});

test("restated near its end it stays 5 seconds, and once its time is up never again", async () => {
  const { clock, consent, text, did } = setUp();
  consent.showConsentCard(true);
  // Of 60,000 ms only 2,000 are left, so the restated card gets the minimum of 5,000.
  await clock.advance(58_000);
  consent.noticeStillTaking();
  expect(text()).toMatch(/^Still taking notes/);
  await clock.advance(5000);
  expect(text()).toBeUndefined();
  // No card is open any more, so this sends a plain notice.
  consent.noticeStillTaking();
  expect(did.send).toHaveBeenCalledWith("notice", { message: "Still taking notes." });
});
