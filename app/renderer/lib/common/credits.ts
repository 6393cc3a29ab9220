/**
 * NAME     credits: the price of agent messages in credits
 * PURPOSE  The gateway counts agent messages. The user is told credits.
 */
const CREDITS_PER_AGENT_MESSAGE = 3;

export const creditsFor = (agentMessages: number): number =>
  Math.ceil(agentMessages) * CREDITS_PER_AGENT_MESSAGE;
