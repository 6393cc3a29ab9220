/**
 * NAME     update-words: what the user is told about an update that the gateway requires
 * PURPOSE  Settings, setup and the cards say the same.
 * SCOPE    UPDATE_WORDS, and the key of the notices about a check
 */
export const UPDATE_WORDS = {
  coming: "The update is on its way.",
  failed: "Couldn’t get the update just now. Try again in a moment.",
  ready: "An update is ready. Restart to use it.",
  restart: "Restart now",
};

export const UPDATE_NOTICE = "update";
