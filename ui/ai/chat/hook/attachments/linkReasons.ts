import { inWords, reasonFor } from '@/common/reasons'

/** What sites and the program that loads from them say, by the first that fits. */
const REASONS: readonly (readonly [said: RegExp, reason: string])[] = [
  [/confirm your age|age.restricted/i, 'Das Video gibt es dort nur für angemeldete Erwachsene.'],
  [/private video/i, 'Das Video ist privat.'],
  [
    /sign in|log ?in|not a bot|cookies/i,
    'Die Seite verlangt eine Anmeldung. Lade das Video dort selbst herunter, und füge die Datei hinzu.',
  ],
  [
    /\b429\b|too many requests|rate.?limit/i,
    'Die Seite bekommt zu viele Anfragen. Versuche es in ein paar Minuten noch einmal.',
  ],
  [/not one video/i, 'Der Link führt zu vielen Videos. Nimm den eines einzelnen.'],
  [/your country|geo.?restrict|HTTP Error 451/i, 'Das Video ist in deinem Land gesperrt.'],
  [/video (is )?unavailable|Error 4(04|10)|removed|does not exist/i, 'Das Video gibt es dort nicht mehr.'],
  [/unsupported url|no video|unable to extract/i, 'Unter diesem Link findet sich kein Video.'],
]

export const linkReason = (error: string): string =>
  REASONS.find(([said]) => said.test(error))?.[1] ??
  reasonFor(error) ??
  (/^\[[\w:+.-]+\] |HTTP Error/.test(error)
    ? 'Das Video ließ sich von dieser Seite nicht laden.'
    : inWords(error))
