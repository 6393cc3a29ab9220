// Runs before each test file in Node. The app loads the language detector at its start, before anybody has said a word.
import { loadDetector } from "../app/src/speech/language-detector.ts";

await loadDetector();
