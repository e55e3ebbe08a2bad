/*
 * Translates the English terms for a shot's view and a line's delivery into German for display.
 * One flat table serves them all, so a term reads the same wherever it is used. viewOf joins
 * framing, viewpoint and angle but leaves out the angle 'eye': 'close', 'left' and 'low' become
 * "nah, von links, von unten".
 */
import type { Shot } from '@/making/script'

/** What the models speak English about, for people who read the script. */
const WORDS: Readonly<Record<string, string>> = {
  wide: 'weit',
  full: 'ganze Figur',
  medium: 'halbnah',
  close: 'nah',
  detail: 'Detail',
  master: 'von vorn',
  left: 'von links',
  right: 'von rechts',
  opposite: 'von gegenüber',
  over_shoulder: 'über die Schulter',
  pov: 'mit eigenen Augen',
  low: 'von unten',
  high: 'von oben',
  overhead: 'senkrecht von oben',
  dutch: 'schräg',
  angry: 'wütend',
  sad: 'traurig',
  happy: 'froh',
  excited: 'aufgeregt',
  nervous: 'nervös',
  calm: 'ruhig',
  tired: 'müde',
  cold: 'kalt',
  pleading: 'flehend',
  curious: 'neugierig',
  surprised: 'überrascht',
  afraid: 'ängstlich',
  tender: 'zärtlich',
  sarcastic: 'spöttisch',
  bitter: 'bitter',
  amused: 'belustigt',
  disgusted: 'angewidert',
  resigned: 'ergeben',
  whispers: 'flüstert',
  shouts: 'ruft',
  softly: 'leise',
  slowly: 'langsam',
  quickly: 'schnell',
  hesitant: 'zögernd',
  firm: 'bestimmt',
  mumbles: 'murmelt',
  laughs: 'lacht',
  sighs: 'seufzt',
  gasps: 'schnappt nach Luft',
  'clears throat': 'räuspert sich',
  crying: 'weint',
  pause: 'Pause',
}

/**
 * The match is exact, including case and spaces. A word without an entry comes back unchanged, so
 * it stays visible in English instead of vanishing.
 */
export const inGerman = (word: string): string => WORDS[word] ?? word

/** How a picture is seen, in a few words. */
export const viewOf = ({
  framing,
  viewpoint,
  angle,
}: Pick<Shot, 'framing' | 'viewpoint' | 'angle'>): string =>
  [framing, viewpoint, ...(angle === 'eye' ? [] : [angle])].map(inGerman).join(', ')
