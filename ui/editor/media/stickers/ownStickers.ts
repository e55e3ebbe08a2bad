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

export const OWN_STICKERS: readonly OwnSticker[] = Object.entries(NAMES).map(([id, name]) => ({
  id,
  name,
  src: `stickers/${id}.svg`,
}))
