import { clausesOf, MAKE, NOT, NUMBERED, pattern, verbs, words } from './words'

const CLIP = '(?:clips?|szenen?|bild(?:er)?|shots?|scenes?)'
const ORDINALS = [
  'erste[nrs]?|first',
  'zweite[nrs]?|second',
  'dritte[nrs]?|third',
  'vierte[nrs]?|fourth',
  'fünfte[nrs]?|fifth',
  'sechste[nrs]?|sixth',
  'siebte[nrs]?|seventh',
  'achte[nrs]?|eighth',
]
const LAST = 'letzte[nrs]?|last'
/** "Clip 2", "zweiten Clip" */
const NAMED = words(`${CLIP}\\s*\\d+`, `(?:${[...ORDINALS, LAST].join('|')})\\s+${CLIP}`)
/** "Clip 1 und 2" */
const SEVERAL = pattern(`(${CLIP}\\s*\\d+)(?:\\s*(?:,|&|-|und|bis|and|to)\\s*\\d+)+`)

const AGAIN = words('neu', 'noch ?mal', 'nochmals', 'erneut', 'again', 'anew')
const SMALL = `(?:${words('bitte', 'mir', 'doch', 'mal', 'nur', 'ganz', 'komplett', 'please')}\\s+)*`
const THE = `(?:${words('den', 'die', 'das', 'the')}\\s+)?`
const IT = words('ihn', 'sie', 'es', 'das', 'den', 'it')
const MADE = verbs('mach', 'erzeug', 'generier', 'erstell', 'dreh', 'render', 'zeichn')

const ORDERS = pattern(
  `^${MAKE}\\s+${SMALL}${THE}${NAMED}\\s+(?:\\p{L}+\\s+){0,2}?${AGAIN}`,
  `^${MAKE}\\s+${IT}\\s+(?:\\p{L}+\\s+){0,2}?${AGAIN}`,
  `^${THE}${NAMED}\\s+${SMALL}${AGAIN}(?:\\s+${MADE})?(?:\\s+${words('bitte', 'please')})?\\s*$`,
  `^(?:${verbs('korrigier')}|${words('redo', 'remake', 'regenerate', 'fix')})\\s+${THE}${NAMED}`,
)
const COMPLAINT = pattern(
  `${words('stimmt')}\\s+(?:\\p{L}+\\s+)?${words('nicht')}`,
  `${words('ist', 'sieht', 'wirkt', 'is', 'looks')}\\s+(?:(?!${NOT})\\p{L}+\\s+){0,3}?${words(
    'falsch(?!\\s+geschrieben)|(?:komisch|seltsam|merkwürdig|kaputt|verzerrt|unecht)(?!\\s+(?:lang|kurz|laut|leise|schnell|langsam|hell|dunkel))',
    'wrong|weird|odd|broken',
  )}`,
)
/** What the editor puts right without a new picture. */
const EDITED = pattern(
  '(?:titel|schrift|text|musik|stimme|lautstärke|farbe)',
  verbs('lösch', 'entfern', 'schneid', 'kürz', 'tausch', 'schieb', 'verschieb'),
  words(
    'ton',
    'schnitt',
    'übergang',
    'raus',
    'weg',
    'zu \\p{L}+',
    'heller',
    'dunkler',
    'lauter',
    'leiser',
    'kürzer',
    'länger',
    'schneller',
    'langsamer',
  ),
)
/** "Noch mal kleiner", "Fix clip 2's volume" */
const ONLY_CHANGED = pattern(
  `^\\s+(?:[\\p{L}\\d,.]+\\s+){0,3}?${words(
    'kleiner|größer|kürzer|länger|heller|dunkler|lauter|leiser|schneller|langsamer|so \\p{L}+',
    'smaller|bigger|shorter|longer|brighter|darker|louder|quieter|faster|slower',
  )}\\s*$`,
  "^['’]s\\s",
)
const refuses = pattern(NOT)
const numbered = pattern(NUMBERED)
const named = pattern(NAMED)
/** "Der 2. Clip" is called "der Clip 2". */
const asNumbered = (text: string) =>
  text.replace(new RegExp(`(\\d+)\\.\\s*(${CLIP})(?!\\p{L})`, 'giu'), '$2 $1')

/** "Mach Clip 2 neu": one clip of an automatic film has to be made again. Praise is no order. */
export function asksForClip(message: string): boolean {
  const text = asNumbered(message)
  if (!named.test(text)) return false
  const clauses = clausesOf(text.replace(SEVERAL, '$1')).map((clause) => clause.text)
  const orders = clauses.flatMap((clause) => {
    const [order] = ORDERS.exec(clause) ?? []
    return order && !ONLY_CHANGED.test(clause.slice(order.length)) ? [order] : []
  })
  if (orders.length > 0) return orders.some((order) => !refuses.test(order))
  return numbered.test(text) && !/\?\s*$/.test(text) && !EDITED.test(text) && COMPLAINT.test(text)
}

/** Which clip somebody names first, from 1 on; -1 is the last one. */
export function clipNumberIn(text: string): number | undefined {
  const [name = ''] = named.exec(asNumbered(text)) ?? []
  const [digits] = /\d+/.exec(name) ?? []
  if (digits) return Number(digits)
  const place = ORDINALS.findIndex((ordinal) => pattern(`^(?:${ordinal})\\s`).test(name))
  return name ? place + 1 || -1 : undefined
}
