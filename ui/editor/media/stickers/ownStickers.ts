import type { OwnSticker } from './place'

/** Our own drawings, by the file's name. */
const NAMES: Readonly<Record<string, string>> = {
  stern: 'Stern',
  herz: 'Herz',
  blitz: 'Blitz',
  flamme: 'Flamme',
  krone: 'Krone',
  sonne: 'Sonne',
  wolke: 'Wolke',
  knall: 'Knall',
  neu: 'Neu',
  wow: 'Wow',
  top: 'Top',
  lol: 'Lol',
  ja: 'Ja',
  haken: 'Haken',
  kreuz: 'Kreuz',
  ausrufezeichen: 'Ausrufezeichen',
  fragezeichen: 'Fragezeichen',
  'pfeil-rechts': 'Pfeil nach rechts',
  'pfeil-bogen': 'Pfeil im Bogen',
  kreis: 'Kreis',
  unterstrichen: 'Unterstrichen',
  sprechblase: 'Sprechblase',
  gedankenblase: 'Gedankenblase',
  lupe: 'Lupe',
  glocke: 'Glocke',
  abspielen: 'Abspielen',
}

/** What else people look for them by. */
const WORDS: Readonly<Record<string, string>> = {
  stern: 'bewertung favorit',
  herz: 'liebe',
  blitz: 'strom gewitter energie',
  flamme: 'feuer heiß',
  krone: 'könig königin sieger',
  sonne: 'sommer wetter',
  wolke: 'himmel wetter',
  knall: 'explosion bumm',
  lol: 'lachen lustig',
  haken: 'richtig fertig ok',
  kreuz: 'falsch nein',
  ausrufezeichen: 'achtung wichtig warnung',
  'pfeil-rechts': 'weiter',
  kreis: 'markieren ring',
  unterstrichen: 'markieren linie',
  sprechblase: 'sagen reden',
  gedankenblase: 'denken idee',
  lupe: 'suchen',
  glocke: 'abonnieren klingel',
  abspielen: 'play video',
}

const OWN_STICKERS: readonly OwnSticker[] = Object.entries(NAMES).map(([id, name]) => ({
  id,
  name,
  src: `stickers/${id}.svg`,
}))

export function ownStickersFor(search: string): readonly OwnSticker[] {
  const wanted = search.trim().toLowerCase()
  return OWN_STICKERS.filter(({ id, name }) => `${name} ${WORDS[id] ?? ''}`.toLowerCase().includes(wanted))
}
