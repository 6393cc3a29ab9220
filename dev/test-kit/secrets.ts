/**
 * NAME     secrets: a record of secrets for tests
 * PURPOSE  Everything that shows or says a text is built with such a record. An empty one applies the word rules alone.
 * SCOPE    createTestSecrets
 */
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createSecrets, type Secrets } from "#main/moxel/question/secrets.ts";
import { createTestClock } from "./clock.ts";

export const createTestSecrets = (): Secrets => createSecrets(createQuestions(createTestClock()));
