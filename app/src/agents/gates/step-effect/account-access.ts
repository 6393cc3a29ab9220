/**
 * NAME     account-access: recognises the page on which Google asks whether an app may use the account
 * PURPOSE  Its "Continue" can let a stranger's app read all mail. Other sites label that button "Allow" or "Authorize".
 * SCOPE    Exports asksAccountAccess. To sign in with Google shares a name and an address only, on a page with other words.
 */
import { toText } from "#main/shared/values.ts";
import { fold, foldAddress } from "./fold.ts";

const HOST_RE = /^(?:https?:\/\/)?accounts\.google\.[a-z.]{2,6}(?=[/?#:]|$)/u;
/** "Free PDF Tools wants access to your Google Account", in the page's languages */
const ACCESS_RE =
  /access|zugr(?:iff|eif)|accéder|accès|acce(?:der|so|dere)|ace(?:sso|ssar|der)|toegang|åtkomst|adgang|tilgang|käyttöoik|dostęp|přístup|prístup|hozzáfér|acces|доступ|πρόσβαση|eriş|גישה|الوصول|ऐक्सेस|akses|truy cập|เข้าถึง|アクセス|访问|存取|액세스/u;
const ACCOUNT_RE =
  /account|konto|compte|cuenta|conta(?!\p{L})|tili|účet|účt|fiók|contul|аккаунт|акаунт|обліков|λογαριασμ|hesab|חשבון|حساب|खात|akun|tài khoản|บัญชี|アカウント|账号|帳戶|계정/u;

export function asksAccountAccess(
  url: unknown,
  shown: readonly { label?: unknown; value?: unknown }[],
): boolean {
  if (!HOST_RE.test(foldAddress(url))) return false;
  return shown.some(({ label, value }) => {
    const text = fold(`${toText(label)} ${toText(value)}`);
    return text.includes("google") && ACCOUNT_RE.test(text) && ACCESS_RE.test(text);
  });
}
