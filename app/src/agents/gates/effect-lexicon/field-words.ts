/**
 * NAME     field-words: names of the fields around a message, in the languages of the common mail apps
 * PURPOSE  Return in one of them takes a name, and sends nothing.
 * SCOPE    Exports TO_FIELDS and OTHER_FIELDS for the step-effect gate. Whole labels, without a colon.
 */

/** The first address field. */
export const TO_FIELDS: readonly string[] = (
  "to|recipient|recipients|an|à|a|para|aan|till|til|do|pre|prima|za|per a|komu|címzett|către|vastaanottaja|kime|alıcı|кому|до|προς|" +
  "إلى|אל|प्रति|untuk|kepada|đến|ถึง|宛先|收件人|收件者|받는 사람|받는사람"
).split("|");

/** Copies and the subject. */
export const OTHER_FIELDS: readonly string[] = (
  "cc|bcc|cci|cco|ccn|copy to|kopie|kopie an|blindkopie|blindkopie an|copie à|kopia|blindkopia|kopi|kopio|kopiot|piilokopio|" +
  "piilokopiot|ukryta kopia|kopie pro|skrytá kopie|kópia|skrytá kópia|másolat|rejtett másolat|prima kopiju|prima tajnu kopiju|kp|skp|" +
  "κοινοποίηση|κρυφή κοινοποίηση|копия|скрытая копия|копія|прихована копія|копие|скрито копие|bilgi|saklı bilgi|tembusan|salinan|" +
  "สำเนาถึง|สำเนาลับถึง|抄送|密送|密件抄送|副本|密件副本|참조|숨은 참조|subject|betreff|objet|asunto|oggetto|assunto|assumpte|onderwerp|ämne|emne|" +
  "aihe|temat|předmět|predmet|zadeva|tárgy|subiect|konu|θέμα|тема|נושא|الموضوع|विषय|subjek|tajuk|chủ đề|เรื่อง|件名|主题|主旨|主題|제목"
).split("|");
