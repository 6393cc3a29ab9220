/**
 * NAME     system-apps: the apps and window owners that belong to the operating system
 * PURPOSE  A run never acts in system settings, system prompts or password apps.
 * SCOPE    Exports SYSTEM_APPS by app id, and lookups by the owner names in the window list.
 * NOTES    macOS localises some owner names. Terminals count as ordinary apps and are judged by other gates.
 */
export const SYSTEM_APPS: ReadonlySet<string> = new Set([
  "com.apple.systempreferences",
  "com.apple.securityagent",
  "com.apple.usernotificationcenter",
  "com.apple.accessibility.universalaccessauthwarn",
  "com.apple.localauthentication.uiagent",
  "com.apple.coreservices.uiagent",
  "com.apple.appkit.xpc.openandsavepanelservice",
  "com.apple.loginwindow",
  "com.apple.passwords",
  "com.apple.keychainaccess",
  "systemsettings.exe",
  "windows.immersivecontrolpanel_cw5n1h2txyewy!microsoft.windows.immersivecontrolpanel",
  "microsoft.windows.shell.rundialog",
  "microsoft.windows.controlpanel",
  "microsoft.sechealthui_8wekyb3d8bbwe!sechealthui",
  "sechealthui.exe",
  "credentialuibroker.exe",
  "consent.exe",
  "logonui.exe",
  "taskmgr.exe",
  "mmc.exe",
  "regedit.exe",
]);

/** Owners whose windows are prompts for the user. */
const PROMPT_OWNERS = names(`
  SecurityAgent | UserNotificationCenter | universalAccessAuthWarn | universalAccessAuthWarning
  coreautha | LocalAuthenticationRemoteService | LocalAuthentication UI Agent | Touch ID
  CoreServicesUIAgent | loginwindow | Open and Save Panel Service
  CredentialUIBroker | consent | LogonUI
`);

/** System apps that only the user operates. */
const APP_OWNERS = names(`
  System Settings | System Preferences | Systemeinstellungen | Réglages Système | Réglages système | Préférences Système
  Ajustes del Sistema | Configuración del Sistema | Preferencias del Sistema | Configuració del sistema
  Impostazioni di Sistema | Preferenze di Sistema | Ajustes do Sistema | Definições do Sistema | Preferências do Sistema
  Systeeminstellingen | Systeemvoorkeuren | Systeminställningar | Systemindstillinger | Systeminnstillinger
  Järjestelmäasetukset | Ustawienia systemowe | Nastavení systému | Systémové nastavenia | Rendszerbeállítások
  Configurări sistem | Postavke sustava | Sistemske nastavitve | Системные настройки | Системні параметри
  Системни настройки | Ρυθμίσεις συστήματος | Sistem Ayarları | הגדרות המערכת | إعدادات النظام | सिस्टम सेटिंग
  Pengaturan Sistem | Seting Sistem | Cài đặt hệ thống | การตั้งค่าระบบ | システム設定 | システム環境設定 | 系统设置 | 系統設定 | 시스템 설정
  Passwords | Passwörter | Mots de passe | Contraseñas | Contrasenyes | Password | Senhas | Palavras-passe | Wachtwoorden
  Lösenord | Adgangskoder | Passord | Salasanat | Hasła | Hesla | Heslá | Jelszavak | Parole | Lozinke | Пароли | Паролі
  Κωδικοί | Parolalar | סיסמאות | كلمات السر | Kata Sandi | Kata Laluan | Mật khẩu | รหัสผ่าน | パスワード | 密码 | 密碼 | 암호
  Keychain Access | Schlüsselbundverwaltung | Trousseaux d'accès | Trousseau d'accès | Acceso a Llaveros
  Accesso Portachiavi | Acesso às Chaves | Acesso a Porta-chaves | Sleutelhangertoegang | Nyckelhanterare
  Hovednøglering | Nøkkelringtilgang | Avainnipun käyttö | Dostęp do pęku kluczy | Klíčenka | Kulcskarika-hozzáférés
  Связка ключей | Anahtar Zinciri Erişimi | キーチェーンアクセス | 钥匙串访问 | 鑰匙圈存取 | 키체인 접근
  SystemSettings | SecHealthUI | Taskmgr | mmc | regedit | Windows Security | Task Manager | Control Panel
`);

/** Notification Center, which draws the banners. Its window list entry has the name in the system's language. */
const NOTICE_OWNERS = names(`
  Notification Center | Notification Centre | Mitteilungszentrale | Centre de notifications | Centro de notificaciones
  Centro Notifiche | Central de Notificações | Centro de Notificações | Berichtencentrum | Notiscenter
  Notifikationscenter | Meddelelsescenter | Varslingssenter | Ilmoituskeskus | Centrum powiadomień | Centrum oznámení
  Oznamovací centrum | Centrum hlásení | Centrum upozornení | Értesítési központ | Centru de notificări
  Centrul de notificări | Centar za obavijesti | Centar obavijesti | Centre de notificacions | Center za obvestila
  Центр уведомлений | Центр сповіщень | Център за известия | Κέντρο ειδοποιήσεων | Κέντρο γνωστοποιήσεων
  Bildirim Merkezi | מרכז העדכונים | מרכז עדכונים | مركز الإشعارات | सूचना केंद्र | सूचना केन्द्र | Pusat Pemberitahuan
  Pusat Notifikasi | Trung tâm thông báo | ศูนย์การแจ้งเตือน | ศูนย์แจ้งเตือน | 通知センター | 通知中心 | 알림 센터
`);

export function systemApp(id: unknown): boolean {
  return typeof id === "string" && SYSTEM_APPS.has(id.toLowerCase());
}

export function systemOwner(owner: unknown): boolean {
  return promptOwner(owner) || APP_OWNERS.has(ownerName(owner));
}

export function promptOwner(owner: unknown): boolean {
  return PROMPT_OWNERS.has(ownerName(owner));
}

export const noticeOwner = (owner: unknown): boolean => NOTICE_OWNERS.has(ownerName(owner));

export const filePanelOwner = (owner: unknown): boolean =>
  ownerName(owner) === "open and save panel service";

/** Strips the suffix from an owner name: "Open and Save Panel Service (TextEdit)", "consent.exe". */
function ownerName(owner: unknown): string {
  if (typeof owner !== "string") return "";
  return owner
    .normalize("NFKC")
    .replace(/[‘’]/gu, "'")
    .replace(/[\u200e\u200f]/gu, "")
    .toLowerCase()
    .trim()
    .replace(/ \([^()]*\)$|\.exe$/u, "");
}

function names(list: string): ReadonlySet<string> {
  return new Set(list.split(/[|\n]/u).map(ownerName).filter(Boolean));
}
