import type { Language } from "./language.ts";

export const it: Language = {
  yes: "sì|sì sì|sì certo|certo|certo che sì|certamente|va bene|d'accordo|vai|vai avanti|vada|fallo|lo faccia|fai pure|faccia pure|procedi|assolutamente|assolutamente sì|volentieri|con piacere|come no|perché no|senz'altro|ovviamente|ovvio|naturalmente|confermo|confermato|sono d'accordo|puoi|puoi farlo|può farlo|okay fallo|come no certo|ok vai|vai vai|è ok|affermativo|per me ok|ci sto|approvo|approvato|autorizzato|accetto|lo voglio|sì lo voglio|ma certo|ma sì|eccome|sicuro|sicuramente|mandalo pure|vai tranquillo|procediamo|facciamolo|facciamo così|sì facciamo così|affare fatto|ok procedi|bene così|hai il mio permesso|hai il mio ok|hai il mio consenso|hai via libera|via libera|si può fare|si può mandare|fai così|facciamo così dai|ok facciamo così|andiamo pure|ok andiamo|sì capo|e sia|sta bene|benissimo vai|ben volentieri|proprio così|è proprio così|così sì|vai pure",
  no: "no|no no|macché|per niente|non ora|non adesso|non oggi|meglio di no|certo che no|assolutamente no|ma no|per carità|mai|neanche per sogno|non farlo|non lo faccia|non fare niente|non fare nulla|non voglio|non lo voglio|non serve|non occorre|non importa|non è necessario|non c'è bisogno|niente|nulla|nient'altro|nessuna|lascia perdere|lascia stare|lascia|lascialo|lasci stare|lasci perdere|lascia così|dimenticalo|preferisco di no|preferirei di no|ho cambiato idea|lo faccio io|faccio io|ci penso io|è sbagliato|così no|questo no|per ora no|per adesso no|per il momento no|in realtà no|anzi no|non così|non quello|non quella|non va bene|non è giusto|ripensandoci no|direi di no|non mi va|non fare così|non mi va bene|non sono d'accordo|non mi convince|no davvero|ma anche no|neanche per idea|nemmeno per sogno|manco per sogno|non se ne parla|c'è un errore|manca qualcosa|manca l'allegato|non è pronta|non è pronto|non a lui|non a lei|la mando io|lo mando io|me ne occupo io|non mi piace|credo di no|penso di no|mi sa di no|non credo|non penso|niente grazie|preferisco aspettare|meglio aspettare|negativo|rifiuto|non inviare niente|non toccare niente|è meglio di no|non è completa|è incompleta|è incompleto|persona sbagliata|indirizzo sbagliato|ho sbagliato|mi sono sbagliato|la mando dopo|lo mando dopo|la mando io dopo|lo faccio dopo|lo faccio io dopo|faccio io dopo|aspetto ancora|voglio aspettare|non ho finito|non ho ancora finito|è troppo presto|troppo presto|scordatelo|non è il caso|ci devo pensare|devo pensarci|magari no|anche no|col cavolo|non procedere",
  later:
    "più tardi|dopo|magari dopo|forse più tardi|magari più tardi|domani|non ancora|un'altra volta|un altro giorno|stasera|in un altro momento|domani magari|magari domani|meglio domani|meglio dopo|meglio più tardi|oggi no|tra un po'|tra poco|fra poco|lunedì|un'altra volta magari|ancora no",
  stop: "fermati|fermarti|ferma|fermo|fermi|si fermi|fermare|basta|basta così|smettila|smetti|smetta|smettere|stop|annulla|annullare|annulli|alt|interrompi|interrompere|è abbastanza|può bastare|blocca|termina|ferma lì|non continuare|non andare avanti|non farlo più|lascia stare tutto|molla tutto|non lì|non qui|non quello|non quella|finestra sbagliata|è la finestra sbagliata|hai sbagliato|stai sbagliando|hai sbagliato finestra|sbagliato|non cliccare|non cliccare lì|non toccare|non toccare niente|non toccare nulla|fermati lì|lascia tutto|chiudi tutto|finiscila|piantala|stoppa|stoppa tutto|non quel pulsante|non quel bottone|non questo pulsante|non quella finestra|non questa finestra|pulsante sbagliato|ti stai sbagliando|ti sbagli|non fare più niente|non fare altro|lascia tutto così|fermati qui|basta basta|non è il file giusto|quello non è il file giusto|file sbagliato|sospendi|sospendi tutto",
  wait: "aspetta|aspetti|aspettare|un attimo|attimo|un momento|momento|aspetta un attimo|aspetta un momento|un secondo|un minuto|attendi|fermo lì|lascia il mouse|lascia il mio mouse|molla il mouse|lascia la tastiera|piano|più piano|calma|con calma|non così veloce|pausa|fai una pausa|metti in pausa|un momentino|dammi un secondo|dammi un attimo|aspettami|frena",
  goOn: "continua|continui|continuare|prosegui|prosegua|proseguire|vai avanti|avanti|va avanti|riprendi|riprendere|non fermarti|riprova|riprovaci|prova di nuovo|prova ancora|finisci|andare avanti|andare pure avanti|vai pure avanti|ritenta|riprovare|provaci di nuovo|provaci ancora|prova un'altra volta|finiscilo|ricomincia|termina|andiamo avanti|proseguiamo|continuiamo|rifallo|fallo di nuovo|riparti|rimettiti al lavoro|continua tu|vai pure|tentaci di nuovo|porta a termine|completa|completalo|portalo a termine|fai ancora un tentativo|concludi|ancora|ancora una volta|di nuovo|un altro tentativo|un altro giro|rifai|rifai tutto|fai un altro tentativo|prova|prova ancora una volta|torna al lavoro|torna a lavorare|completa il lavoro|completa il compito|completa l'attività|termina il compito",
  next: "avanti|prossimo|prossima|prossimo passo|il prossimo|il prossimo passo|passo successivo|il passo successivo|successivo|successiva|al prossimo|al prossimo passo|vai avanti|andiamo avanti|continua|prosegui|e poi|poi|e adesso|e ora|e ora cosa|adesso cosa|cosa viene dopo|mostrami il prossimo passo|mostrami il prossimo|fammi vedere il prossimo passo|dimmi il prossimo passo|dammi il prossimo passo|che faccio adesso|che faccio ora|cosa devo fare adesso|cosa devo fare ora|e dopo|poi cosa|e poi cosa|passa al prossimo|passiamo al prossimo|proseguiamo|continuiamo|andare avanti|il successivo|andiamo al prossimo|andiamo al prossimo passo|qual è il prossimo passo|qual è il passo successivo|qual è il prossimo|cosa c'è dopo|cosa c'è adesso|dimmi cosa fare|cosa faccio|cosa faccio dopo|e ora che faccio|e adesso che faccio|e adesso cosa faccio|prossima cosa|la prossima cosa|il seguente|seguente|vai al prossimo|vai al prossimo passo|passiamo oltre|e adesso cosa|cosa|cosa manca|cos'altro|che altro|e quindi|quindi|quale è il prossimo|quello dopo|quella dopo|il passo dopo|vai oltre|vai al passo dopo|cosa devo fare|cosa devo fare dopo|e ora cosa devo fare|dopo di che|dopodiché",
  back: "indietro|torna indietro|vai indietro|tornare indietro|precedente|passo precedente|il passo precedente|al passo precedente|un passo indietro|torna al passo precedente",
  skip: "salta|saltalo|saltare|salta questo|salta questo passo|salta questo passaggio|passa oltre|ignora|ignoralo",
  repeat:
    "ripeti|ripetere|ripetilo|di nuovo|ancora|ancora una volta|un'altra volta|una volta ancora|fammi vedere di nuovo|fammelo vedere di nuovo|mostramelo di nuovo|dillo di nuovo",
  done: "fatto|ecco|ecco fatto|l'ho fatto|ho fatto|ho finito|finito|pronto|pronta|sono pronto|sono pronta|a posto|ci sono|va bene|bene|d'accordo|capito|tutto chiaro|ho cliccato|ho fatto clic|cliccato|ho premuto|l'ho cliccato|l'ho premuto|ce l'ho|ci sono riuscito|ecco qua|tutto fatto|già fatto|perfetto|l'ho trovato|trovato|ho trovato|l'ho aperto|aperto|è aperto|funziona|ha funzionato|completato|ho completato|è fatto|è fatta|fatta|già fatta|premuto|ok ci sono|sistemato|tutto a posto|benissimo|selezionato|l'ho selezionato|ho selezionato|inserito|l'ho inserito|ho inserito|sono dentro|entrato|sono entrato|ho effettuato l'accesso|riuscito|ce l'ho fatta|ok ce l'ho|bene fatto|perfetto fatto|concluso|ho concluso|visto|l'ho visto|fatto tutto|si è aperto|si è aperta|è partito|si apre|ho scritto|l'ho scritto|ho messo|l'ho messo|caricato",
  ok: "ok|okay|okey|va bene|d'accordo",
  thanks: "grazie|grazie mille|molte grazie|tante grazie|ti ringrazio",
  around:
    "per favore|per piacere|per cortesia|adesso|ora|subito|pure|moxel|puoi|potresti|può|potrebbe|mi|ci|per me|per noi|solo|semplicemente|ti prego|prego",
  hesitation: "allora|dunque|beh|be|eh|ehm|uhm|e|oddio|ecco|senti|guarda|insomma|ma sì|andiamo|dai",
  work: "l'attività|il compito|il lavoro|questo lavoro|tutto|questo|quello|quello che stai facendo|l'operazione|ciò|da dove eri|da dove eri rimasto|da lì|dove eri rimasto|quello che stavi facendo|quello che hai iniziato|con il lavoro|con il compito|con questo|con quello che stavi facendo|il resto|con il resto|così|tu|con quello che facevi|quello che facevi|come prima|dall'inizio|a lavorare|da qui|lì|su quello|il tuo lavoro|con il tuo lavoro|il tuo compito|da questo punto|da quel punto|qui|in quel modo|la|il|lo|l|questa|quella|quel|tua|tuo|mia|mio|tutta|tutto quanto|attività|compito|lavoro|operazione|processo|cosa|con|su",
  doing: "di",
  hangUp:
    "smetti di ascoltare|smetti di ascoltarmi|smettila di ascoltare|chiudi la conversazione|termina la conversazione|spegni il microfono",
  fine: "perfetto|va benissimo|ottimo|così va bene|va bene così|è perfetto|nessun problema|non c'è problema|fantastico|è perfetta|va bene così com'è|tutto ok|è tutto a posto|tutto a posto|è giusto|è giusta|così è perfetto|tutto giusto|tutto corretto|è corretto|è corretta|corretto|mi piace|mi sembra giusto|mi sembra a posto|mi sembra perfetto|mi sembra ok|così è ok|è tutto giusto|eccellente|splendido|magnifico|a posto|è a posto|perfetto così|è perfetta così|è perfetto così|è pronta|è pronto|è ok|va benissimo così|ottimo così|bene così|ben fatto|mi va bene|esatto|esattamente|giusto|avanti|sono sicuro|sono sicura|dai",
  not: "non|no|mai|nessun|nessuna|niente|senza|non ancora|non più|meglio non|per ora non",
  but: "ma|però|invece|piuttosto|tranne|solo che",
  it: "lo|la|li|le|gli|l|questo|questa|quello|tutto|tutti|così|così com'è|quella|gliela|glielo|ne",
  mail: "la mail|le mail|queste mail|l'email|le email|il messaggio|i messaggi|la risposta|il testo|quella mail|questa mail|questo messaggio|quel messaggio|la risposta così",
  file: "il file|i file|questo file|questi file|la cartella",
  app: "l'app",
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
  touch:
    "chiudere|chiudi|chiuder|toccare|toccar|tocca|muovere|muover|muovi|spostare|spostar|sposta|cambiare|cambiar|cambia|modificare|modificar|modifica|copiare|copiar|selezionare|selezionar|scegliere|sceglier|trascinare|trascinar|cercare|cercar|rinominare|rinominar|stampare|stampar|scaricare|scaricar|caricare|caricar|fare|far|andare|uscire",
  record: "trascrivi|trascrivere|trascriva|verbalizza|fai il verbale",
  tape: "registra|registrare|registri|registrando|annota|annotare|scrivi|segna|segnati|prendi nota|prendere nota|registrar|annotar|scriver|trascriver",
  take: "prendi|prendere|prenda|prendendo|fai|fare|inizia|inizia a|iniziare|iniziare a|comincia|comincia a|cominciare|cominciare a|avvia|avviare|attiva|attivare|accendi|mettiti a|prendessi|fai partire|far partire|tieni|redigi",
  notes:
    "appunti|note|registrazione|trascrizione|verbale|registrare|registrar|trascrivere|annotare|gli appunti|appuntare|registratore|il registratore",
  off: "chiudi|spegni|spegnere|disattiva|disattivare|terminare|finisci|finisci di|metti in pausa|pausa|concludi|fine|basta|basta con|niente|non voglio|elimina|ferma|fermiamo|togli|stop|stop a|stop alla",
  call: "riunione|chiamata|conversazione|lezione|conferenza|videochiamata|telefonata|colloquio|intervista|meeting|call|quello che si dice|quello che diciamo|tutto quello che si dice|tutto quello che diciamo|ciò che si dice|tutto ciò che si dice|ciò che diciamo|quello che viene detto|tutto quello che viene detto|tutto|ogni cosa",
  of: "la|il|lo|le|i|gli|l|degli|delle|questa|questo|questi|nostra|di|del|della|dello|in|durante|su|sulla|qui|tutto|tutta|a|per|che|più|alla|agli|di tutto|un po' di|alcuni|altri|dei|voglio che|vorrei che|ho bisogno che tu|bisogna|mi|m|per me|con|con gli|tutti|e|da adesso|da ora|prendessi|una|un|parte|questa parte|quella parte|questo pezzo|possiamo|si può|c'è bisogno di|mi piacerebbe che|mi piacerebbe|ora|mentre parliamo|mentre|parliamo|comincia|inizia",
  over: "la riunione è finita|la riunione è terminata|la chiamata è finita|la chiamata è terminata|la lezione è finita|fine della riunione|è finita la riunione",
  endings: "e|lo|la|li|le|gli|mi|ti|ci|ne|melo|telo|glielo|gliela|cela|si",
  text: {
    selected: "la selezione|selezionat|evidenziat|sottolineat",
    points:
      "di cosa si tratta|in che lingua e|(?:riformul|dir)\\p{L}*l[oa]|cosa significa per me|l ha scritto|quest[oaei]|cio|(?:test|paragraf|fras|bran|autor)[oei]|(?:qualche|degli|ci sono|c e un) (?:\\p{L}+ )?error[ei]|(?:c e |e )?scritto (?:qui|bene|male|li)|(?:dice|parla) qui|qui (?:dice|c e scritto)|c e scritto|(?:ben|mal) scritto|(?:idee?|punti) (?:principal|chiave|important)\\p{L}*|(?:traduc|tradurr?|riassum|spieg|corregg|legg|semplific|riscriv)\\p{L}*l[oaie]|suona|scrivere cosi|formale|alta voce|^e (?:corretto|giusto)|riassunto(?= breve|$)|migliorarl[oa]|^e un[ao]?|di cosa parla|dillo|tempo verbale|virgol[ae]|quante parole|(?<!c est )qui$|il tono|lo dico",
    other:
      "queste parti|[Vv]ero che|quest[oa'’] ?(?:\\p{L}+ )?(?:fine|mese|anno|weekend|pomeriggio|sabato|inverno|autunno|estate|sera|settimana|mattina|notte|volta|app|canzone|film|video|foto|immagine|finestra|pulsante)|una? (?:\\p{L}+ )?(?:testo|frase)|autore d\\p{L}*",
    explain: "spieg|riassum|riassunto|significa|vuol dire|legg(?:i|imi|ilo|imelo)|di cosa parla",
    reword:
      "traduc|tradurr|corregg|riscriv|riformul|(?:rend|fa|scriv)\\p{L}* (?:(?:lo|la|questo|questa|quest|il|testo|paragrafo|frase|messaggio|mail|ultima|un|po|piu|meno|molto) )*(?:cort|brev|lung|formal|gentil|semplic|chiar|cordial|professional|natural)|accorci",
    question: "^(?:che|cosa|chi|quale|quali|come|quant\\p{L}*|quando|dove?|perche|c e|ci sono)",
    folder: "(?:la|[nd]ella|alla|mia) [Cc]artella (?:d(?:i|el|elle|ei|egli|ella) )?NAME",
    documents: "(?:documenti|file) (?:miei )?(?:hai|conosci|vedi|puoi|ho)",
    whole:
      "riassu|panoramica|in totale|confront|paragon|(?:punti|idee) (?:chiave|principal|important)",
    says: "dice|dicono|prevede|secondo|scritto n|spieg|controll",
    my: "mi[oae]|miei|nostr[oaei]",
    another: "quest[oaei]|mi(?:[oa]|ei)(?= (?:schermo|computer|(?:e ?)?mail))",
  },
};
