import { expect, test } from 'vitest'
import { asksForChange } from '@/making/chat/modes'
import { asksForGeneratedFootage, FILM_WANTED, RECUT_CLAIMS, RECUT_WANTED, REWORK_WANTED } from './wishes'

const EDIT = 'edits'
const RECUT = 'cuts anew'
const FILM = 'makes a film'
const CLIP = 'makes a clip again'

/** In a chat that has videos of the user, and in a project with an automatic film. */
const WISHES = { [RECUT]: RECUT_WANTED, [FILM]: FILM_WANTED, [CLIP]: REWORK_WANTED }

test.each([
  ['Füge eine neue Videospur hinzu', EDIT],
  ['Add a new video track', EDIT],
  ['Füge noch einen Clip am Ende ein', EDIT],
  ['Mach noch einen Schnitt bei 12 Sekunden', EDIT],
  ['Mach hier noch einen Schnitt', EDIT],
  ['Mach das Video kürzer', EDIT],
  ['Kürze den zweiten Strand vorne um 1,2 Sekunden', EDIT],
  ['Schreib am Anfang „Unser Urlaub“ in Weiß', EDIT],
  ['Mach die Musik unter der Stimme leiser', EDIT],
  ['Leg ein Video über den Titel', EDIT],
  ['Lösche die anderen Clips', EDIT],
  ['Clip 3 sieht zu dunkel aus, mach ihn heller', EDIT],
  ['Schneide Clip 2 neu bei 4 Sekunden', EDIT],
  ['Setz das Bild 2 an den Anfang', EDIT],
  ['Mach einen Titel über den Strand', EDIT],
  ['Mach noch einen Schnitt mit anderen Szenen', RECUT],
  ['Mach ein neues Video daraus, diesmal lustig', RECUT],
  ['Schneide das Ganze neu, aber ruhiger', RECUT],
  ['Ich hätte gern mehr Szenen mit dem Hund', RECUT],
  ['Mach bitte noch ein Video', RECUT],
  ['Mach mir ein kurzes Video über Wale', FILM],
  ['Erstelle einen Werbespot für meine Bäckerei', FILM],
  ['Kannst du einen Film von einem Fuchs im Schnee machen? Mach einen kurzen Film über ihn', FILM],
  ['Dreh mir eine kleine Doku über Vulkane', FILM],
  ['Mach Clip 3 neu: der Hund soll braun sein', CLIP],
  ['In Szene 2 stimmt nicht, dass sie lacht', CLIP],
  ['Clip 1 sieht komisch aus', CLIP],
])('%s: %s', (request, expected) => {
  const found = Object.entries(WISHES).flatMap(([name, wish]) => (wish.test(request) ? [name] : []))
  expect(found).toEqual(expected === EDIT ? [] : [expected])
  // Where films are made of what is written, these ask for none.
  if (expected === EDIT) expect(asksForChange(request)).toBe(true)
  if (expected === FILM) expect(asksForChange(request)).toBe(false)
})

test.each([
  'Erkläre in 45 Sekunden, wie Kompostieren funktioniert',
  'Warum haben Zebras Streifen?',
  'Ein 30-Sekunden-Clip über Kaffeezubereitung — schnelle Schnitte, vertikal',
  'Mach mir einen Film über die 2 besten Clips der Welt',
])('what a film is about changes none: %s', (request) => expect(asksForChange(request)).toBe(false))

test('what an answer claims, and who wants generated pictures', () => {
  const answers = ['Projekt wurde erstellt', 'Der Schnitt läuft jetzt', 'Der Clip ist kürzer']
  expect(answers.map((text) => RECUT_CLAIMS.test(text))).toEqual([true, true, false])
  const requests = ['generier ein KI-Video dazu', 'mach ein neues Video daraus']
  expect(requests.map(asksForGeneratedFootage)).toEqual([true, false])
})
