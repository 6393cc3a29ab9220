/**
 * NAME     plain-field: identifies the elements that are reserved for the user
 * PURPOSE  A run never clicks a saved login, a card or a visible code, and never types while they are suggested.
 * SCOPE    Exports plainField, keptForPerson and asksSecret, internal to the gate.
 */
import { toText } from "#main/shared/values.ts";
import { isSecure } from "../needs-you/typing.ts";
import { secretText } from "../secret-text/index.ts";
import { fold } from "../step-effect/fold.ts";
import { fieldSecret, isLeftToUser } from "../step-effect/index.ts";
import { isFiniteRect } from "../rects.ts";
import type { SurfaceElement } from "./scene.ts";

const SUGGEST_FIELD_ROLES: ReadonlySet<unknown> = new Set([
  "AXTextField",
  "AXSearchField",
  "AXComboBox",
  "AXTextArea",
]);

export const isTextField = ({ role, subrole }: SurfaceElement): boolean =>
  SUGGEST_FIELD_ROLES.has(role) || subrole === "AXSearchField";

const LOGIN_AUTOCOMPLETE_RE =
  /(?:^| )(?:username|email|current-password|new-password|one-time-code|webauthn|cc-[a-z-]+)(?: |$)/u;
const LOGIN_FIELD_RE =
  /(?<!\p{L})(?:user ?names?|user id|login|log in|sign ?in|email or phone|phone or email|account (?:name|id|number)|apple (?:id|account)|pass(?:words?|codes?|keys?|phrases?|wd)|pins?|otp|codes?|tokens?|benutzername|anmeld\p{L}*|identifiant|nom d'utilisateur|connexion|usuario|nombre de usuario|nome utente|usuário|gebruikersnaam|användarnamn|brukernavn|brugernavn|логин|имя пользователя)(?!\p{L})|ユーザー名|用户名|使用者名稱|사용자 이름/u;
/** Postal, voucher and programming codes, which are not secrets. */
const ORDINARY_CODE_RE =
  /(?<!\p{L})(?:(?:zip|postal|post|area|country|dial(?:l?ing)?|promo\p{L}*|coupon|voucher|discount|gift|referral|invite|colou?r|error|status|source|product|tax|qr|bar) ?codes?|codes? (?:editor|block|snippet|review|search|name))(?!\p{L})/gu;

/** An ordinary field that receives the typing. */
export function plainField(field: SurfaceElement): boolean {
  if (field.focused !== true || field.enabled === false) return false;
  if (!isTextField(field) || isSecure(field)) return false;
  const { bounds } = field;
  if (!isFiniteRect(bounds) || bounds.w <= 0 || bounds.h <= 0) return false;
  const { label, help, placeholder, identifier, roleDesc, autocomplete } = field;
  if (![label, help, placeholder].some((name) => toText(name).trim() !== "")) return false;
  if (LOGIN_AUTOCOMPLETE_RE.test(fold(autocomplete))) return false;
  const words = [label, help, placeholder, identifier, roleDesc]
    .map(toText)
    .join(" ")
    .replace(/(\p{Ll})(\p{Lu})/gu, "$1 $2")
    .replace(/[_-]+/gu, " ");
  if (LOGIN_FIELD_RE.test(fold(words).replace(ORDINARY_CODE_RE, " "))) return false;
  return !fieldSecret(field).secret && !showsCardOrSecret(field);
}

const CARD_SHOWN_RE =
  /[•●∙·*xX]{2,8}[ -]?\d{4}(?!\d)|(?<!\p{L})(?:ending|ends) (?:in|with) \d{4}(?!\d)|(?<!\p{L})(?:visa|master ?card|maestro|amex|american express|discover|rupay)(?!\p{L})[^\d]{0,20}\d{4}(?!\d)/iu;
const PASS_WORD_RE =
  /(?<!\p{L})(?:pass(?:words?|codes?|keys?|phrases?)|passw[oö]rt\p{L}*|kennw[oö]rt\p{L}*|mots? de passe|contraseñas?|senhas?|wachtwoord(?:en)?|lösenord|adgangskode\p{L}*|passord|парол\p{L}*|पासवर्ड)(?!\p{L})|パスワード|密码|密碼|암호/iu;

/** Longer than any control's label. Avoids scanning a whole document. */
const READ_MAX = 400;

const PRESSED_ROLES: ReadonlySet<unknown> = new Set([
  "AXButton",
  "AXLink",
  "AXMenuButton",
  "AXMenuItem",
]);

/** Does the element show a card, a secret or a way to fill one in? */
function showsCardOrSecret(element: SurfaceElement): boolean {
  const shown = [element.label, element.help, element.value]
    .map((text) => toText(text).slice(0, READ_MAX))
    .filter((text) => text.trim() !== "");
  return (
    shown.some(
      (text) =>
        CARD_SHOWN_RE.test(text) ||
        PASS_WORD_RE.test(text) ||
        secretText(text).secret ||
        // The pop-up "Order" sorts.
        (PRESSED_ROLES.has(element.role) && isLeftToUser(text)),
    ) || asksSecret(element)
  );
}

/** Does it ask, in whatever language, for a password, a code or a card? */
export const asksSecret = ({ label, help }: SurfaceElement): boolean =>
  fieldSecret({ label, help }).secret;

/** True for a password field, a saved login or a visible card. */
export const keptForPerson = (element: SurfaceElement): boolean =>
  isSecure(element) || showsCardOrSecret(element);
