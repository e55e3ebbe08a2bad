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
  ['Ein 2 Minuten 30 Sekunden langes Video über Wale', 150],
  ['Erkläre Wale in 2 Minuten 30 Sekunden', 150],
  ['Ein Video von 30 Sekunden über Wale', 30],
  ['Ein zwei Minuten langer Film über Wale', 120],
  ['Mach ein Video über Wale, Länge 1:30', 90],
  ['Das Video soll 45 Sekunden lang sein', 45],
  ['Ein 30-sekündiges Video über Wale', 30],
  ['Ein 2-minütiges Erklärvideo', 120],
  ['Ein Film über Wale, nicht länger als 30 Sekunden', 30],
  ['A video that is 45 seconds long', 45],
  ['Ein Video über Wale mit einer Länge von 1 Minute', 60],
  ['Ein Kurzfilm (30 s) über Füchse', 30],
  ['In 40 Sekunden erklärt: Warum der Himmel blau ist', 40],
  ['Vierzig Sekunden über Füchse', 40],
  ['Ein Film über Wale. Bitte 90 Sekunden.', 90],
  ['Ein 9:16 Video über Wale', null],
  ['Wie kocht man ein Ei? Wasser kochen, Ei hinein, 8 Minuten, abschrecken.', null],
  ['Das perfekte Ei (6 Minuten)', null],
  ['Werbung für unser Workout: 10 Minuten. Jeden Tag.', null],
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
