/**
 * NAME     form-words: buttons that send a filled-in form under another name than "Submit"
 * PURPOSE  "Register" and "Apply now" send what was written. On a page in which nothing was written they only open a form.
 * SCOPE    Exports FORM_BUTTONS, which are whole labels, and FORM_VERBS for the step-effect gate.
 */
export const FORM_BUTTONS: readonly string[] = (
  "register|register now|sign up|sign me up|get started|create account|open account|apply|apply now|enrol|enroll|enrol now|enroll now|" +
  "join waitlist|join the waitlist|join the waiting list|vote|cast vote|finish|complete|enter now|" +
  "registrieren|jetzt registrieren|kostenlos registrieren|anmelden|jetzt anmelden|konto erstellen|konto anlegen|bewerben|" +
  "jetzt bewerben|beantragen|eintragen|teilnehmen|angebot anfordern|abstimmen|abschließen|" +
  "registrierung abschließen|s'inscrire|je m'inscris|créer un compte|créer mon compte|postuler|" +
  "demander un devis|voter|valider|terminer|registrarse|registrarme|regístrate|crear cuenta|" +
  "crear una cuenta|inscribirse|inscribirme|solicitar|votar|finalizar|registrati|iscriviti|crea account|" +
  "crea un account|candidati|richiedi|richiedi un preventivo|vota|termina|registar|registar-se|registrar|registrar-se|cadastrar|" +
  "cadastrar-se|cadastre-se|criar conta|inscrever-se|inscreva-se|candidatar-se|concluir|registreren|aanmelden|" +
  "meld je aan|inschrijven|schrijf je in|account aanmaken|solliciteren|solliciteer|offerte aanvragen|stemmen|" +
  "voltooien|afronden|registrera|registrera dig|skapa konto|anmäl dig|ansök|ansök nu|boka tid|rösta|slutför|registrer|tilmeld|" +
  "tilmeld dig|opret konto|ansøg|bestil tid|afslut|registrer deg|meld deg på|opprett konto|søk nå|fullfør|rekisteröidy|luo tili|" +
  "ilmoittaudu|varaa aika|äänestä|zarejestruj się|załóż konto|utwórz konto|zapisz się|aplikuj|umów wizytę|głosuj|zakończ|" +
  "registrovat|registrovat se|zaregistrovat se|vytvořit účet|hlasovat|dokončit|registrovať sa|zaregistrovať sa|vytvoriť účet|" +
  "dokončiť|regisztráció|regisztrálok|fiók létrehozása|jelentkezem|szavazok|înregistrare|înregistrează-te|creează cont|înscrie-te|" +
  "registriraj se|izradi račun|prijavi se|εγγραφή|δημιουργία λογαριασμού|ολοκλήρωση|зарегистрироваться|создать аккаунт|" +
  "создать учетную запись|подать заявку|записаться|проголосовать|завершить|зареєструватися|створити обліковий запис|" +
  "подати заявку|записатися|регистрирай се|създаване на акаунт|кандидатствай|kaydol|kayıt ol|üye ol|hesap oluştur|başvur|" +
  "randevu al|oy ver|tamamla|הרשמה|הירשם|צור חשבון|تسجيل|سجل الآن|إنشاء حساب|تقديم الطلب|रजिस्टर करें|पंजीकरण करें|साइन अप करें|" +
  "खाता बनाएं|खाता बनाएँ|आवेदन करें|वोट करें|daftar|daftar sekarang|buat akun|lamar|ajukan|đăng ký|tạo tài khoản|ứng tuyển|" +
  "hoàn tất|สมัคร|ลงทะเบียน|สร้างบัญชี|登録|登録する|会員登録|新規登録|アカウントを作成|アカウント作成|応募する|申し込む|投票する|" +
  "注册|立即注册|创建账户|註冊|建立帳戶|报名|立即报名|報名|申请|申請|预约|預約|投票|가입|가입하기|회원가입|등록|등록하기|" +
  "계정 만들기|신청|신청하기|지원하기|투표하기"
).split("|");

/** They mean the same with other words around them: "Verbindlich anmelden". */
export const FORM_VERBS: readonly string[] = (
  "register|registrieren|anmelden|bewerben|inscrire|inscris|postuler|registrarse|registrarme|inscribirse|inscribirme|postularse|" +
  "registrati|iscriviti|candidati|registar-se|registrar-se|cadastrar|cadastrar-se|cadastre-se|inscrever-se|inscreva-se|candidatar-se|" +
  "registreren|aanmelden|inschrijven|solliciteren|registrera|anmäl|ansök|tilmeld|ansøg|rekisteröidy|ilmoittaudu|zarejestruj|" +
  "aplikuj|registrovat|zaregistrovat|registrovať|zaregistrovať|regisztrálok|jelentkezem|înregistrează-te|înscrie-te|registriraj|" +
  "зарегистрироваться|записаться|зареєструватися|записатися|регистрирай|kaydol|başvur|הירשם|daftar"
).split("|");
