/**
 * NAME     languages: the languages that Moxel can answer in, with their names
 * PURPOSE  A user finds a language by its English name or by its own.
 * SCOPE    MoxelLanguages. The main process validates the same codes in services/settings/schema.
 */
export interface SpokenLanguage {
  code: string;
  english: string;
  native: string;
}

/** In the order of their English names. */
export const MOXEL_LANGUAGES: readonly SpokenLanguage[] = [
  { code: "ar", english: "Arabic", native: "العربية" },
  { code: "bn", english: "Bengali", native: "বাংলা" },
  { code: "bg", english: "Bulgarian", native: "Български" },
  { code: "zh", english: "Chinese", native: "中文" },
  { code: "hr", english: "Croatian", native: "Hrvatski" },
  { code: "cs", english: "Czech", native: "Čeština" },
  { code: "da", english: "Danish", native: "Dansk" },
  { code: "nl", english: "Dutch", native: "Nederlands" },
  { code: "en", english: "English", native: "English" },
  { code: "fi", english: "Finnish", native: "Suomi" },
  { code: "fr", english: "French", native: "Français" },
  { code: "de", english: "German", native: "Deutsch" },
  { code: "el", english: "Greek", native: "Ελληνικά" },
  { code: "gu", english: "Gujarati", native: "ગુજરાતી" },
  { code: "he", english: "Hebrew", native: "עברית" },
  { code: "hi", english: "Hindi", native: "हिन्दी" },
  { code: "hu", english: "Hungarian", native: "Magyar" },
  { code: "id", english: "Indonesian", native: "Bahasa Indonesia" },
  { code: "it", english: "Italian", native: "Italiano" },
  { code: "ja", english: "Japanese", native: "日本語" },
  { code: "kn", english: "Kannada", native: "ಕನ್ನಡ" },
  { code: "ko", english: "Korean", native: "한국어" },
  { code: "ms", english: "Malay", native: "Bahasa Melayu" },
  { code: "ml", english: "Malayalam", native: "മലയാളം" },
  { code: "mr", english: "Marathi", native: "मराठी" },
  { code: "no", english: "Norwegian", native: "Norsk" },
  { code: "pl", english: "Polish", native: "Polski" },
  { code: "pt", english: "Portuguese", native: "Português" },
  { code: "pa", english: "Punjabi", native: "ਪੰਜਾਬੀ" },
  { code: "ro", english: "Romanian", native: "Română" },
  { code: "ru", english: "Russian", native: "Русский" },
  { code: "sk", english: "Slovak", native: "Slovenčina" },
  { code: "es", english: "Spanish", native: "Español" },
  { code: "sv", english: "Swedish", native: "Svenska" },
  { code: "tl", english: "Tagalog", native: "Tagalog" },
  { code: "ta", english: "Tamil", native: "தமிழ்" },
  { code: "te", english: "Telugu", native: "తెలుగు" },
  { code: "th", english: "Thai", native: "ไทย" },
  { code: "tr", english: "Turkish", native: "Türkçe" },
  { code: "uk", english: "Ukrainian", native: "Українська" },
  { code: "ur", english: "Urdu", native: "اردو" },
  { code: "vi", english: "Vietnamese", native: "Tiếng Việt" },
];

export function label({ english, native }: SpokenLanguage): string {
  return native && native !== english ? `${english} — ${native}` : english;
}

export const MoxelLanguages = Object.freeze({ MOXEL_LANGUAGES, label });
