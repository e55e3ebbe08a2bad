import { expect, test } from 'vitest'
import { DEFAULT_AUTO_BRIEF } from './brief'
import { namedLength, withNamedLength } from './length'

test.each([
  ['Erkläre in 45 Sekunden, wie Kompostieren funktioniert.', 45],
  ['Ein 30-Sekunden-Clip über Kaffeezubereitung', 30],
  ['Warme Farben, ruhiges Tempo, 20 Sekunden.', 20],
  ['Zeig mir in etwa 1,5 Minuten, wie ein Vulkan entsteht', 90],
  ['Ein 2-minütiges Gespräch', null],
  ['Werbung für Chiliöl, eine Minute lang', 60],
  ['A 15 second ad for a bakery', 15],
  ['Länge: 25 s. Ein Fuchs im Wald', 25],
  ['Ein Auto, das in 5 Sekunden auf 100 ist', null],
  ['Schneide alle 3 Sekunden, nach 10 Sekunden kommt der Titel', null],
  ['Die ersten 20 Sekunden gehören dem Meer', null],
  ['Ein 20-Sekunden-Clip und ein 40-Sekunden-Clip', null],
  ['Ein 2000-Sekunden-Video', null],
  ['Ein Film über 45 Schafe', null],
])('“%s” asks for %s s', (request, seconds) => {
  expect(namedLength(request)).toBe(seconds)
})

test('a length that the user has set stays', () => {
  const request = 'Ein 30-Sekunden-Clip'
  expect(withNamedLength(DEFAULT_AUTO_BRIEF, request).targetSeconds).toBe(30)
  for (const targetSeconds of [90, 60])
    expect(
      withNamedLength({ ...DEFAULT_AUTO_BRIEF, targetSeconds, isLengthChosen: true }, request),
    ).toMatchObject({ targetSeconds })
})
