import type { Language } from "./language.ts";

export const it: Language = {
  yes: "sì|sì sì|sì certo|certo|certo che sì|certamente|va bene|d'accordo|vai|vai pure|vai avanti|vada|fallo|fallo pure|lo faccia|fai pure|faccia pure|procedi|procedi pure|assolutamente|assolutamente sì|volentieri|con piacere|come no|perché no|senz'altro|ovviamente|ovvio|naturalmente|esatto|esattamente|giusto|confermo|confermato|sono d'accordo|per me va bene|mi va bene|puoi|puoi farlo|può farlo|sì puoi|dai|okay fallo|prego|avanti|dai pure|come no certo|ok vai|vai vai|è ok|affermativo",
  no: "no|no no|macché|per niente|non ora|non adesso|non oggi|meglio di no|certo che no|assolutamente no|ma no|per carità|mai|neanche per sogno|non farlo|non lo faccia|non fare niente|non fare nulla|non voglio|non lo voglio|non serve|non occorre|non importa|non è necessario|non c'è bisogno|niente|nulla|nient'altro|nessuna|lascia perdere|lascia stare|lascia|lascialo|lasci stare|lasci perdere|lascia così|dimenticalo|preferisco di no|preferirei di no|ho cambiato idea|lo faccio io|faccio io|ci penso io|è sbagliato|così no|questo no|per ora no|per adesso no|per il momento no|in realtà no|anzi no|non così|non quello|non quella|non va bene|non è giusto|ripensandoci no|direi di no|non mi va|non fare così|non mi va bene|non sono d'accordo|non mi convince|no davvero",
  later:
    "più tardi|dopo|magari dopo|forse più tardi|magari più tardi|domani|non ancora|un'altra volta|un altro giorno|stasera|in un altro momento",
  stop: "fermati|fermarti|ferma|fermo|fermi|si fermi|fermare|basta|basta così|smettila|smetti|smetta|smettere|stop|annulla|annullare|annulli|alt|interrompi|interrompere|è abbastanza|può bastare|blocca|termina|ferma lì|non continuare|non andare avanti|non farlo più|lascia stare tutto|molla tutto",
  wait: "aspetta|aspetti|aspettare|un attimo|attimo|un momento|momento|aspetta un attimo|aspetta un momento|un secondo|un minuto|attendi|fermo lì",
  goOn: "continua|continui|continuare|continua pure|prosegui|prosegua|proseguire|vai avanti|avanti|va avanti|riprendi|riprendere|non fermarti|riprova|riprovaci|prova di nuovo|prova ancora|puoi continuare|puoi proseguire|finisci|andare avanti|andare pure avanti|vai pure avanti|ritenta|riprovare|provaci di nuovo|provaci ancora|prova un'altra volta|finiscilo|ricomincia|termina|andiamo avanti|proseguiamo|continuiamo",
  next: "avanti|prossimo|prossima|prossimo passo|il prossimo|il prossimo passo|passo successivo|il passo successivo|successivo|successiva|al prossimo|al prossimo passo|vai avanti|andiamo avanti|continua|prosegui|e poi|poi|e adesso|e ora|e ora cosa|adesso cosa|cosa faccio adesso|cosa viene dopo|mostrami il prossimo passo|mostrami il prossimo|fammi vedere il prossimo passo|dimmi il prossimo passo|dammi il prossimo passo|che faccio adesso|che faccio ora|cosa devo fare adesso|cosa devo fare ora|e dopo|poi cosa|e poi cosa|passa al prossimo|passiamo al prossimo|proseguiamo|continuiamo|andare avanti|il successivo",
  back: "indietro|torna indietro|vai indietro|tornare indietro|precedente|passo precedente|il passo precedente|al passo precedente|un passo indietro|torna al passo precedente",
  skip: "salta|saltalo|saltare|salta questo|salta questo passo|salta questo passaggio|passa oltre|ignora|ignoralo",
  repeat:
    "ripeti|ripetere|ripetilo|ripeti per favore|di nuovo|ancora|ancora una volta|un'altra volta|una volta ancora|fammi vedere di nuovo|fammelo vedere di nuovo|mostramelo di nuovo|dillo di nuovo",
  done: "fatto|ecco|ecco fatto|l'ho fatto|ho fatto|ho finito|finito|pronto|pronta|sono pronto|sono pronta|a posto|ci sono|va bene|bene|d'accordo|capito|tutto chiaro|ho cliccato|ho fatto clic|cliccato|ho premuto|l'ho cliccato|l'ho premuto|ce l'ho|ci sono riuscito|ecco qua|tutto fatto|già fatto|perfetto",
  ok: "ok|okay|okey",
  thanks: "grazie|grazie mille|molte grazie|tante grazie|ti ringrazio",
  around:
    "per favore|per piacere|per cortesia|adesso|ora|subito|pure|moxel|puoi|potresti|può|potrebbe|mi|ci|per me|per noi|solo|semplicemente|ti prego",
  hesitation: "allora|dunque|beh|be|eh|ehm|ah|uhm",
  work: "l'attività|il compito|il lavoro|questo lavoro|tutto|questo|quello|quello che stai facendo|l'operazione|ciò|da dove eri|da dove eri rimasto|da lì|dove eri rimasto|quello che stavi facendo|quello che hai iniziato|con il lavoro|con il compito|con questo|con quello che stavi facendo|il resto|con il resto",
  doing: "di|a",
  hangUp:
    "smetti di ascoltare|smetti di ascoltarmi|smettila di ascoltare|chiudi la conversazione|termina la conversazione|spegni il microfono",
  fine: "perfetto|va benissimo|ottimo|così va bene|va bene così|è perfetto|nessun problema|non c'è problema|fantastico|è perfetta|va bene così com'è|tutto ok|è tutto a posto|tutto a posto|è giusto|è giusta|così è perfetto",
  not: "non|no|mai|nessun|nessuna|niente|senza|non ancora|non più|meglio non|per ora non",
  but: "ma|però|invece|piuttosto|tranne|solo che",
  it: "lo|la|li|le|gli|l|questo|questa|quello|tutto|tutti|la mail|l'email|il messaggio|la risposta|il file|la cartella|il testo|l'app|così|così com'è",
  to: "a|ad|al|alla|per|con|da",
  send: "invia|invii|inviar|inviala|manda|mandi|mandar|spedisci|spedir|spedisca|rispondi|risponda|risponder",
  post: "pubblica|pubblichi|pubblicar|posta|postar|condividi|condivida|condivider",
  delete:
    "cancella|cancelli|cancellar|elimina|elimini|eliminar|svuota|svuotar|rimuovi|rimuover|butta|buttar|togli|definitivamente|per sempre|del tutto",
  save: "salva|salvi|salvar|sostituisci|sostituir|sovrascrivi|sovrascriver|rimpiazza",
  buy: "compra|compri|comprar|acquista|acquistar|ordina|ordinar|paga|pagar|prenota|prenoti|prenotar|riserva",
  open: "apri|apra|aprir",
  install: "installa|installi|installar",
  start:
    "avvia|avviar|inizia|iniziar|comincia|cominciar|esegui|eseguir|lancia|lanciar|parti|partir|chiama|chiamar|telefona",
  allow: "consenti|consentir|permetti|permetter|accetta|accettar|autorizza|autorizzar|firma|firmar",
  type: "scrivi|scriva|scriver|digita|digitar|incolla|incollar|clicca|clicchi|cliccar|premi|premer|fai clic|fare clic",
  record: "trascrivi|trascrivere|trascriva|verbalizza|fai il verbale",
  tape: "registra|registrare|registri|registrando|annota|annotare|scrivi|segna|segnati|prendi nota|prendere nota|registrar|annotar|scriver|trascriver",
  take: "prendi|prendere|prenda|prendendo|fai|fare|inizia|inizia a|iniziare|iniziare a|comincia|comincia a|cominciare|cominciare a|avvia|avviare|attiva|attivare|accendi|mettiti a",
  notes:
    "appunti|note|registrazione|trascrizione|verbale|registrare|registrar|trascrivere|annotare|prendere nota|gli appunti",
  off: "chiudi|spegni|spegnere|disattiva|disattivare|terminare|finisci|finisci di|metti in pausa|pausa|concludi|fine",
  call: "riunione|chiamata|conversazione|lezione|conferenza|videochiamata|telefonata|colloquio|intervista|meeting|call|quello che si dice|quello che diciamo|tutto quello che si dice|tutto quello che diciamo|ciò che si dice|tutto ciò che si dice|ciò che diciamo|quello che viene detto|tutto quello che viene detto",
  of: "la|il|lo|le|i|gli|l|degli|delle|questa|questo|questi|nostra|di|del|della|dello|in|durante|su|sulla|qui|tutto|tutta|a|per|che|più|alla|agli|di tutto|un po' di|alcuni|altri|dei",
  endings: "e|lo|la|li|le|gli|mi|ti|ci|ne|melo|telo|glielo|gliela|cela|si",
  text: {
    selected: "selezionat|evidenziat|sottolineat",
    points:
      "quest[oaei]|cio|(?:test|paragraf|fras|bran|autor)[oei]|(?:qualche|degli|ci sono|c e un) (?:\\p{L}+ )?error[ei]|(?:c e |e )?scritto (?:qui|bene|male|li)|(?:dice|parla) qui|qui (?:dice|c e scritto)|c e scritto|(?:ben|mal) scritto|(?:idee?|punti) (?:principal|chiave|important)\\p{L}*|(?:traduc|tradurr?|riassum|spieg|corregg|legg|semplific|riscriv)\\p{L}*l[oaie]|suona|scrivere cosi|formale|alta voce|quante parole|qui$|il tono|lo dico",
    other:
      "quest[oa'’] ?(?:\\p{L}+ )?(?:fine|mese|anno|weekend|pomeriggio|sabato|inverno|autunno|estate|sera|settimana|mattina|notte|volta|app|canzone|film|video|foto|immagine|finestra|pulsante)|una? (?:\\p{L}+ )?(?:testo|frase)|autore d\\p{L}*",
    explain: "spieg|riassum|riassunto|significa|vuol dire|legg(?:i|imi|ilo|imelo)|di cosa parla",
    reword: "traduc|tradurr|corregg|riscriv|riformul",
    question: "^(?:che|cosa|chi|quale|quali|come|quant\\p{L}*|quando|dove?|perche|c e|ci sono)",
    folder: "(?:la|[nd]ella|alla|mia) [Cc]artella (?:d(?:i|el|elle|ei|egli|ella) )?NAME",
    documents: "(?:documenti|file) (?:miei )?(?:hai|conosci|vedi|puoi|ho)",
  },
};
