import { words } from './words'

const GO_ON = words(
  'continue|resume|keep going|go on|carry on|weitermachen|weiter|mache?\\s+weiter',
  'fortsetzen|setze?\\s+(?:ihn\\s+|es\\s+|den film\\s+|das video\\s+)?fort',
)
const WITH_IT = words(
  '(?:mit|with)\\s+(?:de[mr]|diesem|the|this)\\s+(?:film|video|lauf|auftrag|run|movie)',
  ...['bitte', 'please', 'jetzt', 'now', 'damit', 'machen', "geht[’']?s", 'den film', 'das video', 'ok'],
)

/** "Go on", said in words, and nothing else: whatever follows it is a wish of its own. */
export const CONTINUE_PATTERN = new RegExp(
  `^(?:${words('please', 'bitte', 'ja', 'ok', 'jetzt')}[\\s,]+)*${GO_ON}(?:[\\s,]+${WITH_IT})*[\\s.!…]*$`,
  'iu',
)

const AGAIN = words('noch ?mal', 'nochmals', 'noch einmal', 'erneut', 'wieder', 'again', 'once more')
const TRY = words(
  '(?:versuche?|probiere?|mache?|starte?|try|do)(?:\\s+(?:es|das|ihn|den film|das video|it|this))?',
)
/** "Versuch es noch mal", but not "Noch mal von vorn". */
const TRY_AGAIN = new RegExp(
  `^(?:${words('please', 'bitte', 'ja', 'ok', 'jetzt', 'dann')}[\\s,]+)*(?:(?:${TRY}\\s+(?:${words('doch', 'bitte', 'jetzt', 'einfach')}\\s+)*)?${AGAIN}|${words('noch ein(?:en)? versuch', 'retry')})(?:\\s+${words('bitte', 'please', 'versuchen', 'probieren', 'starten', 'machen')})*[\\s.!…]*$`,
  'iu',
)
/** Whoever says so after a failure wants what failed. */
export const triesAgain = (text: string): boolean => TRY_AGAIN.test(text.trim())

const LATER = new RegExp(
  `^${words('danach|anschließend|hinterher|später|afterwards|later', 'wenn\\s[^,]{1,40}\\sfertig', 'als nächstes')}`,
  'iu',
)
/** "Danach …": it is meant for when what runs has ended. */
export const isForLater = (text: string): boolean => LATER.test(text.trim())

const ONLY_STOP = new RegExp(
  `^(?:${words('bitte', 'please', 'nein', 'ok', 'halt')}[\\s,.!]+)*${words(
    '(?:stopp?e?n?|halt|abbrechen|abbruch|anhalten|aufhören|cancel|höre? auf)',
    '(?:stopp?e?|cancel)\\s+(?:das|es|ihn|den film|das video|it|this)',
    'brich\\s+(?:(?:das|es|ihn|den film|das video)\\s+)?(?:(?:bitte|jetzt)\\s+)?ab',
  )}(?:\\s+${words('bitte', 'please', 'sofort', 'jetzt', 'mal')})*[\\s.!]*$`,
  'iu',
)
const STOP_FIRST = /^(?:nein[\s,]+)?stopp?\s*[,.!–]/iu
/** Whether what works just now is to end: "Stopp!", or first, as in "Stopp, lieber auf Englisch". */
export function asksToStop(text: string): 'only' | 'first' | null {
  if (ONLY_STOP.test(text.trim())) return 'only'
  return STOP_FIRST.test(text.trim()) ? 'first' : null
}
