/**
 * NAME     appointments: recognises buttons that make an appointment
 * PURPOSE  "Termin buchen" costs nothing, and can be binding.
 * SCOPE    Exports appointmentAct. All input is folded.
 */
import { POINTING_WORDS } from "../effect-lexicon/index.ts";

const THINGS =
  words(`appointment appointments visit meeting event slot consultation termin arzttermin besuchstermin
  liefertermin abholtermin zeitfenster
  rendez-vous rdv créneau cita visita consulta appuntamento afspraak`);
const ACTS =
  words(`book schedule make request reserve confirm buchen reservieren vereinbaren anfragen bestätigen
  prendre réserver demander fixer confirmer valider reservar pedir solicitar agendar confirmar prenota fissa richiedi
  conferma marcar maken boeken bevestigen`);
const PASSED_OVER = words(`it now jetzt an new neuen ${POINTING_WORDS.join(" ")}`);

/** What the label leaves out is on the page. */
const SCHEDULES_RE = /^schedule (?:it|this|now)\P{L}*$/u;

/** Returns the verb of a label that says nothing but "make an appointment", else null. */
export function appointmentAct(name: string): string | null {
  const said = name.split(/[\s.!…›»→>]+/u).filter((word) => word !== "" && !PASSED_OVER.has(word));
  const [act = "", ...more] = said.filter((word) => !THINGS.has(word));
  if (more.length > 0 || !ACTS.has(act)) return null;
  return said.length === 2 || SCHEDULES_RE.test(name) ? act : null;
}

function words(list: string): ReadonlySet<string> {
  return new Set(list.split(/\s+/u));
}
