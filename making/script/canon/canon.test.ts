import { expect, test } from 'vitest'
import {
  applyDetailsPatch,
  newProjectDetails,
  normalizeProjectDetails,
  renderProjectDetailsMarkdown,
} from '@/common/details'
import { createSeriesBible } from '../series/bible'
import { inheritSeriesEntities } from '../series/inherit'
import { anchorWithPosition, placeAnchors } from '../stage'
import { EMPTY_STYLE, parseEntities, storyboardFromModel } from '../storyboard'
import { deadOrLostFaults } from './faults'
import { canonicalEntities, withGone } from './lookup'
import { detailsCanonBlock } from './prompt'
import { groundStyleInWorld } from './style'
import { detailsPatchFromAnswer, detailsUpdateFaults, detailsUpdateUserPrompt } from './update'

const known = applyDetailsPatch(
  newProjectDetails({ title: 'Der Turm' }),
  {
    world: { period: 'Mittelalter', year: '1250', rules: ['Keine Magie.'] },
    characters: [{ id: 'ida', name: 'Ida', appearance: 'rote Haare', age: '30' }, { name: 'Bo' }],
    places: [{ name: 'Burg', description: 'Eine Burg', status: { state: 'zerstört' } }],
  },
  { episode: 1 },
)
const death = {
  characters: [{ name: 'Ida', status: { state: 'tot', note: 'Sie stürzt vom Turm.' } }],
  chronicle: [{ what: 'tod', subject: 'Ida', text: 'Ida stürzt vom Turm.' }],
  episode: { title: 'Der Sturz', summary: 'Ida stürzt.' },
}
const later = applyDetailsPatch(known, detailsPatchFromAnswer(death, { episodeNo: 3 }), { episode: 3 })

const entity = (more: object) => parseEntities([{ descriptor: 'x', kind: 'character', ...more }], [])

test('who dies in an episode stays dead: in the facts, in the questions and in the next plan', () => {
  const markdown = renderProjectDetailsMarkdown(later)
  expect(markdown).toContain('### Ida †')
  expect(markdown.match(/\*\*tod\*\*/g)).toHaveLength(1)
  expect(later.episodes).toMatchObject([{ n: 3, title: 'Der Sturz' }])
  const block = detailsCanonBlock(later)
  expect(block).toContain('Ida (since episode 3).')
  expect(block).toContain('- The story takes place in: Mittelalter (1250). Nothing from a later time.')
  expect(deadOrLostFaults(entity({ name: 'ida' }), later)).toEqual([
    expect.stringContaining('Ida is DEAD (Project Details, since episode 3)'),
  ])
})

test.each([
  ['a tall photographer in a green coat', 1],
  ['eine Bildhauerin mit Staub im Haar', 1],
  ['seen only on a photo on the wall', 0],
])('who is dead and is planned as "%s" is objected to: %i', (descriptor, faults) => {
  expect(deadOrLostFaults(entity({ name: 'Ida', descriptor }), later)).toHaveLength(faults)
})

test('the next video knows everybody, every place and what happened last, however much there is to know', () => {
  const crowd = Array.from({ length: 20 }, (_, i) => ({
    name: `Gast ${i}`,
    background: 'Sie reist. '.repeat(90),
  }))
  const full = applyDetailsPatch(
    later,
    { characters: crowd, openThreads: ['Wer erbt den Turm?'] },
    { episode: 4 },
  )
  const film = { title: '', logline: '', entities: [], scenes: [] }
  for (const text of [detailsCanonBlock(full), detailsUpdateUserPrompt(full, film, 5)]) {
    expect(text).toContain('**Folge 3 — Der Sturz:** Ida stürzt.')
    expect(text).toContain('Wer erbt den Turm?')
    expect(text).toContain('### Gast 19')
    expect(text).toContain('### Burg (zerstört)')
  }
})

test.each([
  ['en', { name: 'Deutsch', register: 'derb' }, '- Spoken language: English.', 'Deutsch'],
  ['de', { name: 'Englisch', code: 'en-GB' }, '- Spoken language: Deutsch.', 'Englisch'],
  ['de', { name: 'Deutsch', code: 'de', register: 'derb' }, '- Spoken language: Deutsch — derb.', 'English'],
  ['de', { name: 'Klingonisch' }, '- Spoken language: Klingonisch.', 'Deutsch'],
])('a video in "%s" is told to speak its own language: %j', (language, usual, told, other) => {
  const block = detailsCanonBlock({ ...known, world: { ...known.world, language: usual } } as never, {
    language,
  })
  expect(block).toContain(told)
  expect(block).not.toContain(other)
})

test.each([
  ['seen in a flashback', { name: 'Ida', descriptor: 'only in a flashback' }, 0],
  ['seen as the question asks for it', { name: 'Ida', descriptor: 'only in a framed picture' }, 0],
  ['who lives', { name: 'Bo' }, 0],
  ['a castle that fell', { name: 'Burg', kind: 'environment', descriptor: 'a proud castle' }, 1],
  ['the ruins of it', { name: 'Burg', kind: 'environment', descriptor: 'the ruins of a castle' }, 0],
])('a plan with %s', (_, more, faults) => {
  expect(deadOrLostFaults(entity(more), later)).toHaveLength(faults)
})

test('what a film tells in another shape is understood', () => {
  const characters = { name: 'Ida', fears: ['Feuer', 'Wasser'], status: 'verletzt' }
  const patch = detailsPatchFromAnswer({ characters, open_threads: 'Wer war es?' })
  const { characters: people, openThreads } = applyDetailsPatch(known, patch, { episode: 4 })
  expect(people[0]).toMatchObject({ fears: 'Feuer, Wasser', status: { state: 'verletzt', since: 4 } })
  expect(openThreads).toMatchObject([{ text: 'Wer war es?' }])
})

test.each(['unverändert', 'Keine Änderungen.', 'N/A', '—'])('"%s" adds nothing to somebody', (appearance) => {
  const patch = detailsPatchFromAnswer({ characters: [{ name: 'Ida', appearance }] })
  expect(applyDetailsPatch(known, patch, { episode: 4 }).characters[0]!.appearance).toBe('rote Haare')
})

test('people look as the project knows them', () => {
  const [ida] = canonicalEntities(entity({ id: 'IDA', name: 'Die Frau', wardrobe: 'Mantel' }), known)
  expect(ida).toMatchObject({ name: 'Ida', descriptor: 'rote Haare, age 30', wardrobe: 'Mantel' })
  const [later] = known.characters.map((one) => ({ ...one, appearance: ida!.descriptor, age: '31' }))
  const [older] = canonicalEntities(entity({ name: 'Ida' }), { ...known, characters: [later!] })
  expect(older!.descriptor).toBe('rote Haare, age 31')
  const [bo] = canonicalEntities(entity({ name: 'bo', descriptor: 'groß' }), known)
  expect(bo).toMatchObject({ name: 'Bo', descriptor: 'groß' })
})

test.each([
  ['Mitte fünfzig', 'rote Haare, age Mitte fünfzig'],
  ['Kind', 'rote Haare, age Kind'],
  ['adult', 'rote Haare'],
])('who is "%s" looks so', (age, descriptor) => {
  const characters = known.characters.map((one) => ({ ...one, age }))
  expect(canonicalEntities(entity({ name: 'Ida' }), { ...known, characters })[0]).toMatchObject({
    descriptor,
  })
})

test.each([
  ['as the plan has them, with where they stand', false, ['the iron oven (on the left)']],
  ['as they were written since its pictures were made', true, ['Ofen', 'Tisch']],
])('the fixed things of a place are told once: %s', (_, newLook, expected) => {
  const places = [{ name: 'Backstube', anchors: ['Ofen', 'Tisch'], newLook }]
  const anchors = [{ name: 'the iron oven', side: 'left' }]
  const film = entity({ kind: 'environment', name: 'Backstube', anchors })
  const [place] = canonicalEntities(film, normalizeProjectDetails({ places }))
  expect(placeAnchors(place).map((anchor) => anchorWithPosition(anchor))).toEqual(expected)
})

test('what is burnt down or hurt is seen so, and asked for no more than that', () => {
  const places = [{ name: 'Ofen', description: 'Ein Ofen', status: { state: 'beschädigt', note: 'Rußig.' } }]
  const after = applyDetailsPatch(later, { places })
  const film = (more: object) => {
    const { entities } = inheritSeriesEntities(withGone(entity(more), after), {
      ...createSeriesBible(),
      places: entity({ kind: 'environment', name: 'Burg', descriptor: 'a proud castle' }),
    })
    return canonicalEntities(entities, after)
  }
  const burg = film({ kind: 'environment', name: 'Burg', descriptor: 'the ruins of a castle' })
  const ida = film({ name: 'Ida', descriptor: 'on a portrait' })
  const [oven] = film({ kind: 'environment', name: 'Ofen' })
  expect([...burg, ...ida].map(({ descriptor }) => descriptor)).toEqual([
    'the ruins of a castle',
    'on a portrait',
  ])
  expect(deadOrLostFaults([...burg, ...ida], after)).toEqual([])
  expect(oven!.descriptor).toBe('Ein Ofen. Rußig.')
})

test('somebody looks as the request has them now', () => {
  const now = { id: 'ida', name: 'ida', descriptor: 'short black hair', change: 'black hair' }
  const dressed = { ...known, characters: known.characters.map((one) => ({ ...one, wardrobe: 'Mantel' })) }
  expect(canonicalEntities(entity(now), dressed)[0]).toMatchObject({
    ...now,
    name: 'Ida',
    wardrobe: 'Mantel',
  })
  const edited = { ...known, characters: known.characters.map((one) => ({ ...one, newLook: true })) }
  const before = { id: 'ida', name: 'Ida', must: ['the green coat'], gear: 'a green hat', leftAs: 'a robe' }
  const [ida] = canonicalEntities(entity(before), edited)
  expect(ida).toMatchObject({ descriptor: 'rote Haare, age 30', must: [], gear: '', leftAs: undefined })
  expect(ida!.change).toBe('looks as described here')
})

const ANNA = `Rotes Haar. ${'Sie hat Sommersprossen. '.repeat(70)}Trägt seit Folge 3 eine Brille.`
const cast = applyDetailsPatch(newProjectDetails(), {
  characters: [{ name: 'Anna Berger', appearance: ANNA }, { name: 'Karl Berger' }, { name: 'Karl Sommer' }],
})

test('whoever is hurt is drawn anew with their bandage', () => {
  const status = { state: 'verletzt', note: 'Trägt einen Verband am Arm.' }
  const hurt = applyDetailsPatch(known, { characters: [{ name: 'Ida', status }] })
  expect(canonicalEntities(entity({ name: 'Ida' }), hurt)[0]).toMatchObject({
    descriptor: 'rote Haare, age 30. Trägt einen Verband am Arm.',
    change: 'looks as described here',
  })
})

test('a first name that a living person shares brings nobody back from the dead', () => {
  const karl = { characters: [{ name: 'Karl Berger', status: { state: 'tot' } }] }
  expect(deadOrLostFaults(entity({ name: 'Karl' }), applyDetailsPatch(cast, karl))).toEqual([])
})

test('of long looks the beginning is drawn, and what films have added since', () => {
  const { descriptor } = canonicalEntities(entity({ name: 'Anna' }), cast)[0]!
  expect(descriptor).toMatch(/^Rotes Haar\. .* Trägt seit Folge 3 eine Brille$/)
  expect(descriptor.length).toBeLessThan(1250)
})

test('a look takes on the world and its gravity once', () => {
  const style = groundStyleInWorld({ ...EMPTY_STYLE, look: 'soft' }, known)
  expect(style.look).toMatch(
    /^soft Time: Mittelalter \(1250\)\. World rules: Keine Magie\. Realistic physics:/,
  )
  expect(style.negative).toContain('anachronisms')
  expect(groundStyleInWorld(style, known)).toEqual(style)
  const later = { ...known, world: { ...known.world, year: '1300' } }
  expect(groundStyleInWorld(style, later).look).toContain('soft Time: Mittelalter (1300).')
  expect(groundStyleInWorld(EMPTY_STYLE, newProjectDetails()).negative).not.toContain('anachronisms')
})

test('after a video the model is shown its script, and has to name its people', () => {
  const { storyboard } = storyboardFromModel({
    title: 'Der Sturz',
    entities: [{ kind: 'character', name: 'Ida', descriptor: 'rot' }],
    scenes: [
      {
        title: 'Turm',
        narration: [{ text: 'Halt!', speaker: 'Ida' }],
        shots: [{ action: 'x', changes: ['kaputt'] }],
      },
    ],
  })
  const asked = detailsUpdateUserPrompt(known, storyboard!, 3)
  expect(asked).toContain('SCENE: Turm\n  Ida: "Halt!"\n  (changes: kaputt)')
  expect(asked).toContain('EPISODE 3: Der Sturz')
  expect(detailsUpdateFaults(death, storyboard!)).toEqual([])
  expect(detailsUpdateFaults({ characters: [] }, storyboard!)).toHaveLength(2)
  const dyed = storyboard!.entities.map((one) => ({ ...one, change: 'black hair' }))
  expect(detailsUpdateFaults(death, { entities: dyed })).toHaveLength(1)
  const status = { state: 'injured', note: 'She has a bandage on her arm.' }
  const mixed = { ...death, characters: [{ name: 'The Fox', status, catchphrases: ['Not to me.'] }] }
  expect(detailsUpdateFaults(mixed, storyboard!)).toHaveLength(2)
})
