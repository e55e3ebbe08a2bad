import { words } from './words'

const SMALL = 'bitte|please|ja|ok|jetzt|dann|doch|einfach|mal|kannst|du|es|das|ihn|den|film|video|it|this|the'
/** One of these words, and beside it nothing but small ones: "Kannst du es bitte noch mal versuchen?" */
const nothingBut = (wanted: string, small: string) =>
  new RegExp(
    `^(?=[^]*?${words(wanted)})[^\\p{L}\\p{N}]*(?:${words(wanted, SMALL, small)}[^\\p{L}\\p{N}]*)+$`,
    'iu',
  )

/** "Go on", said in words, and nothing else: whatever follows it is a wish of its own. */
export const CONTINUE_PATTERN = nothingBut(
  "continue|resume|keep going|go on|carry on|weiter(?:machen| geht[’']?s)?|fortsetzen|fortfahren|fort",
  'machen?|mach|setze?|mit|with|de[mr]|diesem|damit|now|lauf|auftrag|run|movie',
)

/** "Versuch es noch mal", but not "Noch mal von vorn". */
const TRY_AGAIN = nothingBut(
  'noch ?mals?|noch einmal|erneut|wieder|wiederhol(?:e|en)?|again|once more|retry|noch ein(?:en)? versuch',
  '(?:versuch|probier|mach|start)(?:e|en|s)?|s|halt|try|do',
)
/** Whoever says so after a failure wants what failed. */
export const triesAgain = (text: string): boolean => TRY_AGAIN.test(text.trim())

const LATER = new RegExp(
  `^${words('danach|anschließend|hinterher|später|afterwards|later', 'wenn\\s[^,]{1,40}\\sfertig', 'als nächstes')}`,
  'iu',
)
/** "Danach …": it is meant for when what runs has ended. */
export const isForLater = (text: string): boolean => LATER.test(text.trim())

const ONLY_STOP = nothingBut(
  // Not "Den Film halt".
  '(?<=^(?:nein\\P{L}+)?)halt|stopp?(?:e|en)?|abbrechen|abbruch|brich|anhalten|aufhören|höre? (?:bitte )?auf|cancel',
  'halt|ab|nein|sofort|lieber|damit|ich|will|möchte',
)
const STOP_FIRST = /^(?:nein[\s,]+)?(?:stopp?|abbrechen|abbruch)(?:\s*[,.!–]|\s+(?:-|ich|das ist)\s)/iu
/** Whether what works just now is to end: "Stopp!", or first, as in "Stopp, lieber auf Englisch". */
export function asksToStop(text: string): 'only' | 'first' | null {
  if (ONLY_STOP.test(text.trim())) return 'only'
  return STOP_FIRST.test(text.trim()) ? 'first' : null
}
