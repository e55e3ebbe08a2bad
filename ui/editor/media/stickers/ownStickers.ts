/*
 * Turns the table of drawings into stickers once, when the module loads, and filters that list by
 * what the user types.
 */
import type { OwnSticker } from './place'

/** Our own drawings, by the file's name: what they are called, and what else people look for them by. */
const DRAWINGS: Readonly<Record<string, readonly [name: string, words?: string]>> = {
  stern: ['Stern', 'bewertung favorit'],
  herz: ['Herz', 'liebe'],
  blitz: ['Blitz', 'strom gewitter energie'],
  flamme: ['Flamme', 'feuer heiß'],
  krone: ['Krone', 'könig königin sieger'],
  sonne: ['Sonne', 'sommer wetter'],
  wolke: ['Wolke', 'himmel wetter'],
  knall: ['Knall', 'explosion bumm'],
  neu: ['Neu'],
  wow: ['Wow'],
  top: ['Top'],
  lol: ['Lol', 'lachen lustig'],
  ja: ['Ja'],
  haken: ['Haken', 'richtig fertig ok'],
  kreuz: ['Kreuz', 'falsch nein'],
  ausrufezeichen: ['Ausrufezeichen', 'achtung wichtig warnung'],
  fragezeichen: ['Fragezeichen'],
  'pfeil-rechts': ['Pfeil nach rechts', 'weiter'],
  'pfeil-bogen': ['Pfeil im Bogen'],
  kreis: ['Kreis', 'markieren ring'],
  unterstrichen: ['Unterstrichen', 'markieren linie'],
  sprechblase: ['Sprechblase', 'sagen reden'],
  gedankenblase: ['Gedankenblase', 'denken idee'],
  lupe: ['Lupe', 'suchen'],
  glocke: ['Glocke', 'abonnieren klingel'],
  abspielen: ['Abspielen', 'play video'],
}

/**
 * The id is also the file's name, so renaming a key means renaming its SVG. Name and words are
 * joined in lower case: 'flamme' is found by 'flamme feuer heiß'.
 */
const OWN_STICKERS = Object.entries(DRAWINGS).map(([id, [name, words = '']]) => ({
  id,
  name,
  src: `stickers/${id}.svg`,
  found: `${name} ${words}`.toLowerCase(),
}))

/**
 * Keeps the order of the table; a blank search gives the whole list.
 */
export function ownStickersFor(search: string): readonly OwnSticker[] {
  // Matched as one piece: 'feuer heiß' finds the flame, 'heiß feuer' doesn't.
  const wanted = search.trim().toLowerCase()
  return OWN_STICKERS.filter(({ found }) => found.includes(wanted))
}
