import type { Language } from "./language.ts";

export const de: Language = {
  yes: "ja|jo|jep|jap|jawohl|na klar|klar|ja klar|gern|gerne|sehr gern|sehr gerne|natürlich|selbstverständlich|sicher doch|einverstanden|in ordnung|geht in ordnung|geht klar|passt|auf jeden fall|unbedingt|von mir aus|meinetwegen|warum nicht|genehmigt|erlaubt|nur zu|leg los|mach|mach das|mach es|mach's|mach mal|mach ruhig|tu das|tu es|kannst du machen|kannst du gerne machen|darfst du|ich bitte darum|ich bin dafür|okay mach das",
  no: "nein|nee|nö|ne|nope|nichts|gar nichts|jetzt nicht|lieber nicht|besser nicht|bitte nicht|auf keinen fall|auf gar keinen fall|bloß nicht|heute nicht|lass|lass es|lass das|lass mal|lass gut sein|lass stecken|vergiss es|schon gut|nicht nötig|ist nicht nötig|brauchst du nicht|muss nicht sein|nicht mehr nötig|ich will nicht|ich will das nicht|ich möchte nicht|ich möchte das nicht|kein bedarf|will ich nicht|möchte ich nicht|falsch|das ist falsch|ich mach das selbst|ich mache das selbst|ich mach es selbst|ich mache es selbst|ich mach das selber|ich mach es selber|mach ich selbst|mach ich selber|doch nicht|lieber doch nicht|ach nein|erst mal nicht|vorerst nicht|im moment nicht|gerade nicht|passt nicht|geht nicht|passt mir nicht|das passt nicht|nicht gut|nicht so|so nicht|nicht okay|nicht in ordnung|ich bin dagegen|ich glaube nicht|eher nicht|muss nicht|gar nicht|ich bin nicht einverstanden|nicht einverstanden|ist nicht in ordnung|das ist nicht in ordnung|noch nicht gut|noch nicht gut so|das stimmt nicht|stimmt nicht|stimmt so nicht|das ist nicht richtig|nicht richtig",
  later:
    "später|vielleicht später|ein andermal|ein anderes mal|morgen|morgen vielleicht|noch nicht|heute abend|nachher|erst später",
  stop: "stopp|stop|halt|anhalten|halt an|abbrechen|abbruch|brich ab|aufhören|hör auf|hör sofort auf|schluss|schluss jetzt|schluss damit|genug|das reicht|es reicht|reicht|nicht weitermachen|nicht weiter|mach nicht weiter|mach das nicht|nicht weiter machen",
  wait: "warte|wart|warte mal|warte kurz|moment|moment mal|einen moment|kleinen moment|sekunde|eine sekunde|augenblick|finger weg|lass los",
  goOn: "weiter|mach weiter|mach bitte weiter|weitermachen|fahr fort|fortfahren|fortsetzen|setz fort|weiter geht's|weiter so|nicht aufhören|nicht anhalten|nicht abbrechen|nicht stoppen|hör nicht auf|mach fertig|versuch es noch mal|versuch es nochmal|probier es noch mal|probier's nochmal|versuch's noch mal|versuch's nochmal|versuch's noch einmal|versuch es noch einmal|probier's noch mal|probier es noch einmal|noch mal versuchen|nochmal versuchen|noch mal probieren|nochmal probieren|noch ein versuch|mach das fertig|mach es fertig|mach das zu ende|mach es zu ende|geh weiter",
  next: "weiter|mach weiter|nächster|nächste|nächstes|nächster schritt|den nächsten schritt|der nächste schritt|zum nächsten schritt|zum nächsten|und dann|und jetzt|was jetzt|was kommt jetzt|was kommt als nächstes|wie geht es weiter|wie geht's weiter|geh weiter|weiter geht's|und weiter|zeig mir den nächsten schritt|zeig mir den nächsten|zeig den nächsten schritt|gib mir den nächsten schritt|geh zum nächsten schritt|der nächste|den nächsten|was muss ich jetzt machen|was mache ich jetzt|was mach ich jetzt|was nun|und nun|wie weiter|was dann",
  back: "zurück|geh zurück|einen schritt zurück|ein schritt zurück|vorheriger schritt|der vorherige schritt|zum vorherigen schritt|letzter schritt|zeig mir den letzten schritt|noch mal zurück|geh einen schritt zurück|der letzte schritt|zum letzten schritt",
  skip: "überspringen|überspring|überspring das|überspringe das|überspring den schritt|überspring diesen schritt|lass den schritt aus|lass das aus|auslassen",
  repeat:
    "wiederholen|wiederhole|wiederhole das|wiederhol das|wiederhol|noch mal|nochmal|noch einmal|zeig noch mal|zeig es noch mal|zeig mir das noch mal|sag das noch mal|zeig mir den schritt noch mal|zeig den schritt noch mal|kannst du das wiederholen|was war das noch mal|wie war das noch mal|noch mal bitte",
  done: "fertig|erledigt|gemacht|geschafft|hab ich|habe ich|hab ich gemacht|habe ich gemacht|ich hab's|ich habe es|ich bin fertig|bin fertig|ich bin so weit|ich bin soweit|bin soweit|bereit|ich bin bereit|getan|alles klar|in ordnung|gut|verstanden|bin so weit|geklickt|hab geklickt|ich habe geklickt|ich hab geklickt|hab draufgeklickt|habe geklickt|hab ich geklickt|ist erledigt|ist gemacht|das hab ich|das habe ich|das ist erledigt|das hätten wir|okay hab ich",
  ok: "ok|okay",
  thanks: "danke|danke schön|dankeschön|vielen dank|danke dir|danke sehr|besten dank",
  around:
    "bitte|jetzt|sofort|mal|doch|einfach|ruhig|moxel|kannst du|könntest du|du kannst|du darfst|kurz|schnell|mir|für mich|uns|für uns|mehr|dir|euch|ab jetzt|ab sofort|erst mal|erstmal|noch",
  hesitation: "nun|so|dann|also|äh|ähm|hm|ach",
  work: "die aufgabe|diese aufgabe|die arbeit|diese arbeit|den auftrag|den vorgang|alles|das|damit|es|das alles|mit der arbeit|wo du warst|da wo du warst|wo du aufgehört hast|da wo du aufgehört hast|da|dort|was du gemacht hast|was du angefangen hast|mit der aufgabe|mit dem auftrag|den rest|mit dem rest",
  doing: "zu",
  hangUp:
    "hör auf zuzuhören|hör nicht mehr zu|hör mir nicht mehr zu|beende das gespräch|beende unser gespräch|mikro aus|mikrofon aus|das mikro aus|das mikrofon aus|schalte das mikro aus|schalte das mikrofon aus|schalt das mikro aus|schalt das mikrofon aus|mach das mikro aus|mach das mikrofon aus|hör bitte nicht mehr zu|hör bitte auf zuzuhören",
  fine: "super|perfekt|prima|genau|richtig|das ist richtig|toll|passt so|sieht gut aus|das sieht gut aus|ist in ordnung|das ist in ordnung|ist okay|das ist okay|kein problem|so ist es gut|sicher|los|genau so|genauso|so ist gut|ist gut so|das ist gut so|so passt es|so passt das|stimmt so|das stimmt so",
  not: "nicht|kein|keine|keinen|nie|niemals|bitte nicht|noch nicht|jetzt nicht|lieber nicht|besser nicht|nicht mehr|bloß nicht|auf keinen fall|doch nicht",
  but: "aber|jedoch|sondern|stattdessen|lieber|nur|allerdings|außer",
  it: "es|das|sie|ihn|die|den|ihm|ihr|ihnen|alles|alle|die mail|die e mail|die email|die nachricht|die antwort|den text|die datei|den ordner|das programm|die app|so|das so|es so",
  to: "an|für|zu|bei|mit|auf",
  send: "schick|schicke|schick ab|schicke ab|schick raus|schick los|schicken|abschicken|abgeschickt|sende|sende ab|send|senden|absenden|ab damit|raus damit|verschick|verschicken|versende|versenden|antworte|antworten|beantworte|beantworten",
  post: "poste|posten|veröffentliche|veröffentlichen|stell online|stell rein|teil|teile|teilen|gib frei|freigeben",
  delete:
    "lösch|lösche|löschen|entfern|entferne|entfernen|weg damit|schmeiß weg|wirf weg|kann weg|können weg|kann gelöscht werden|leere|leeren|leer|endgültig|für immer",
  save: "speicher|speichere|speichern|speicher ab|abspeichern|sichern|sichere|ersetz|ersetze|ersetzen|überschreib|überschreibe|überschreiben",
  buy: "kauf|kaufe|kaufen|bestell|bestelle|bestellen|bezahl|bezahle|bezahlen|zahl|zahlen|buch|buche|buchen|reservier|reserviere|reservieren",
  open: "öffne|öffnen|mach auf|aufmachen",
  install: "installier|installiere|installieren",
  start:
    "start|starte|starten|fang an|anfangen|führ aus|führe aus|ausführen|beginne|beginnen|ruf an|rufe an|anrufen",
  allow:
    "erlaub|erlaube|erlauben|akzeptier|akzeptiere|akzeptieren|stimm zu|zustimmen|nimm an|unterschreib|unterschreibe|unterschreiben|signier|signieren",
  type: "tipp|tippe|tippen|schreib|schreibe|schreiben|gib ein|eingeben|füg ein|füge ein|einfügen|klick|klicke|klicken|klick an|klick drauf|drück|drücke|drücken|drück drauf",
  record:
    "schreib mit|schreibe mit|mitschreiben|mitzuschreiben|protokollier|protokolliere|protokollieren|transkribier|transkribiere|transkribieren|führ protokoll|führe protokoll",
  tape: "nimm auf|nehm auf|nehme auf|aufnehmen|aufzunehmen|zeichne auf|aufzeichnen|aufzuzeichnen|halt fest|halte fest|festhalten|notier|notiere|notieren|schreib auf|schreibe auf|aufschreiben|aufzuschreiben",
  take: "mach|mache|machen|nimm|nehmen|starte|start|starten|beginn|beginne|beginnen|beginn mit|beginne mit|fang an|fang an mit|anfangen|schreib|schreibe|schreiben|führ|führe|führen|schalt ein|schalte ein|schalt an|mach an|zu machen|aktivier|aktiviere",
  notes:
    "notizen|protokoll|aufnahme|mitschrift|aufzeichnung|meeting notizen|gesprächsnotizen|aufnehmen|aufzunehmen|aufzeichnen|aufzuzeichnen|den notizen|der aufnahme",
  off: "mach aus|mache aus|schalt aus|schalte aus|schalt ab|schalte ab|stoppe|beende|beenden|stoppen|ausschalten|aus|hör auf mit|schluss mit|halt an|pausier|pausiere|unterbrich",
  call: "meeting|meetings|besprechung|gespräch|gesprächs|anruf|anrufs|call|calls|telefonat|telefonats|sitzung|vorlesung|unterricht|konferenz|was gesagt wird|alles was gesagt wird|was wir sagen|was besprochen wird|was hier gesagt wird|das gesagte",
  of: "hier|dieses|diese|diesen|dieser|diesem|das|dem|den|der|des|die|im|vom|in|bei|beim|von|zu|zum|zur|unser|unsere|unseren|unserem|unserer|ein paar|alles|ganze|während|was gesagt wird|es|davon|noch|ein|dir|mir|ab jetzt|mehr|wir|sagen",
  particles: "ab|an|auf|aus|ein|fest|fort|frei|los|mit|online|raus|rein|weg|weiter|zu|zurück",
  text: {
    selected: "markiert|ausgewahlt|hervorgehoben",
    points:
      "das|dies\\p{L}*|(?:text|absatz|satz|abschnitt|autor|autorin|tonfall)(?:e?s)?|(?:hier|da|drin) (?:steht|gemeint|geschrieben)|(?:steht|geht es|geht's) (?:hier|da)|worum geht|da(?:von|rauf|rin|mit)|drin|es (?:mir |bitte |uns |mal )*vor|\\p{L}*fehler|\\p{L}*aussage|(?:wichtigst|wesentlich)\\p{L}* punkte?|in \\p{L}+ satzen|hoflich|unhoflich|formlich|zusammenfassung|gutes deutsch|hier (?:genannt|erwahnt)",
    other:
      "[Dd]as (?:\\p{Ll}+[en] )?(?!Betrug|Deutsch|Englisch|Wort)\\p{Lu}\\p{L}*|das (?:wetter|licht|essen|spiel|museum|ticket|\\p{L}+ste)|dies\\p{L}* (?:Woche|Monat|Jahr|Wochenende|Sommer|Winter|Mal|App|Lied|Film|Video|Bild|Foto|Knopf|Fenster)|worum geht(?: es|'s) in|Satz des|einen? (?:\\p{Ll}+ )?(?:Text|Satz)",
    explain:
      "erklar|zusammenfass|fass\\p{L}* .*zusammen|zusammengefasst|heisst|bedeut|meint|lies (?:mir|uns|das|den|die|es)|vorles|worum",
    reword: "ubersetz|korrigier|verbesser|umformulier|formulier",
    question:
      "^(?:was|wer|wen|wem|wie|wo|wann|warum|wieso|weshalb|welch\\p{L}*|worum|wovon|gibt es)",
    folder: "([\\p{L}\\p{N}_-]+?)-?[Oo]rdner|(?:im|dem|den|laut|meine[mn]) [Oo]rdner NAME",
    documents:
      "(?:dokumente|dateien|unterlagen|pdfs) (?:von mir )?(?:hast|kennst|siehst|kannst|habe ich)",
  },
};
