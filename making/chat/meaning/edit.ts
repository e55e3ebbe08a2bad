import {
  clausesOf,
  MAKE,
  NUMBERED,
  PART as PIECE,
  PLACE,
  pattern,
  sentencesOf,
  verbs,
  WANT,
  words,
} from './words'

const PART = words(PIECE, 'film|video')
const COMPARED = words(
  'leiser|lauter|größer|kleiner|kürzer|länger|heller|dunkler|schneller|langsamer',
  'schärfer|wärmer|kälter|bunter|ruhiger|fetter|höher|tiefer|weiter (?:oben|unten)',
  'stumm|schwarzweiß|zu \\p{L}+|louder|quieter|bigger|smaller|shorter|longer',
)

const FOOTAGE = words(
  '[\\p{L}\\d-]*(?:videos?|filme?[ns]?|clips?|reels?|aufnahmen?|fotos?|bildern?|(?:video|film|roh)material)',
  'footage|recordings?|photos?',
)
/** "Lea will Filme schneiden" is a story. */
const OF_OTHERS = `(?:(?!ich|wir)[\\p{L}-]+\\s+){1,4}(?:will|möchte|wollte|muss|kann|soll)\\s(?!ich|wir)`
/** "Ein Video über Rosen schneiden" tells of it, "… über unseren Urlaub schneiden" doesn't. */
const IS_TOLD = `eine?n?\\s+(?:\\p{L}+e[nrs]\\s+)?[\\p{L}-]*(?:video|film|clip)\\s+${words('über', 'about')}\\s+(?!${words('mein\\p{L}*', 'unser\\p{L}*', 'my', 'our')})`
const EDITED = pattern(
  `^(?!${MAKE}|${OF_OTHERS}|${IS_TOLD})[^]*${FOOTAGE}[^]*${words(
    '(?:zu\\p{L}+|um)?schneiden|(?:ein|hinzu|zusammen)fügen|(?:hoch|(?:he)?runter)?laden|(?:nach)?bearbeiten|kürzen|importieren|exportieren|hinterlegen',
    'versehen|vertonen|öffnen|verbessern|stabilisieren',
    // Not "ein Video mit deutschen Untertiteln".
    '(?<!\\smit\\s+(?:(?:\\p{L}+en|und)\\s+){0,3})untertiteln',
  )}[\\s.!?]*$`,
  `${words('mein\\p{L}*', 'unser\\p{L}*')}\\s+${FOOTAGE}\\s+mit\\s[^]*untertiteln[\\s.!?]*$`,
  `^(?:${WANT}\\s+to\\s+|${words('help (?:me|us)')}\\s+(?:to\\s+)?)?${words('edit|cut|trim|import|upload|export|open')}\\s[^]*${FOOTAGE}`,
  `${words('(?:aus|mit|from|with|of)\\s+(?:mein\\p{L}*|unser\\p{L}*|my|our)', '(?:aus|from)\\s+(?:de[nmr]|diese[nmr]|the|these)')}\\s+(?:\\p{L}+e[nr]\\s+)?${FOOTAGE}`,
  words('diashow', 'slide ?show'),
)
/** "Ich möchte mein Urlaubsvideo schneiden", "… aus meinen Aufnahmen": videos of one's own, also where none lies yet. */
export const editsVideos = (text: string): boolean => EDITED.test(clausesOf(text)[0]?.text ?? '')

const CHANGES = pattern(
  `^${verbs(
    'füg|setz|leg|häng|pack|schieb|verschieb|zieh|lösch|entfern|kürz',
    'schneid|trenn|blend|spiegel|tausch|ersetz|schreib|änder|färb|korrigier',
    'exportier|benenn|nenn|stell(?!\\s+dir)|nimm|kopier|duplizier|verlänger',
    'übersetz|speicher|importier|öffn',
    'add|insert|move|delete|remove|split|trim|cut|replace|change|export|rename',
  )}\\s`,
  `^${words('lade?', 'zeige?', 'spiele?', 'brich')}\\s+(?:${words('mir', 'mal', 'bitte')}\\s+)*${words('den film|das video|das|es|ihn|alles')}`,
  `^${verbs('teil')}\\s+${words('de[nr]', 'die', 'das', 'ihn', 'es', 'hier', 'clip', 'szene')}`,
  `^${words('mache?', 'make')}\\s+(?:${words('bitte')}\\s+)?${words(
    'de[nrm]|die|das|es|ihn|sie|alle[sn]?|hier|the|it|all',
    '(?:noch )?einen? (?:schnitt|titel|untertitel|übergang)',
  )}`,
  `^${words('mache?', 'erstelle?', 'baue?', 'dreh', 'make', 'create')}\\s[^]*${words('daraus', 'draus', 'davon\\s*$')}`,
  `^${words('möchten?', 'wollen|will', 'want')}\\s[^]*${words('daraus', 'draus')}`,
  `${PART}[^]*${COMPARED}`,
  `${words('mehr', 'weniger', 'ohne', 'andere[nrs]?', 'more', 'less')}\\s+${PART}`,
  `${PART}[^]*${words(
    'weg|raus|dazu|rein|aus|an|hinzu|austauschen|hinzufügen|einfügen|entfernen',
    'löschen|ändern|wechseln|kürzen|schneiden|anpassen|off|away',
    'exportieren|speichern|verschieben|drehen|umbenennen|abspielen|anschauen|ansehen',
    'ausblenden|einblenden|hochladen|(?:he)?runterladen|teilen|schicken|verschicken',
  )}\\s*$`,
  `^${COMPARED}\\s*$`,
  words('rückgängig', 'undo', 'zurücknehmen'),
  NUMBERED,
)
/** "Szene 1: … Szene 2: …" */
const SCRIPT = pattern(`^${NUMBERED}\\s*[:–-][^]*${NUMBERED}\\s*[:–-]`)
export const isScript = (text: string): boolean => SCRIPT.test(text)

const LAID = pattern(
  `^${words('füge?|setze?|lege?|hänge?|packe?|schiebe?|add|insert|append|put')}\\s+${words('es|ihn|sie|das|den|it')}\\s+(?:${PLACE}|[^]*${words('ein|dazu|davor|dahinter|dazwischen')}\\s*$|[^]*${NUMBERED})`,
)
/** "… und füge es nach Clip 2 ein": one clip is wanted, for the film that is there. */
export const laysClip = (text: string): boolean => clausesOf(text).some((clause) => LAID.test(clause.text))

/** Whether somebody speaks of a film that is there, and of no other one. A story may do so too, but later on. */
export function asksForChange(text: string): boolean {
  if (isScript(text)) return false
  if (laysClip(text)) return true
  const first = sentencesOf(text).find((sentence) => sentence.text)
  const said = first?.text ?? ''
  return editsVideos(said) || clausesOf(said).some((clause) => CHANGES.test(clause.text))
}
