import { expect, test } from 'vitest'
import { spineFor } from '../kinds'
import type { Entity, ScriptBrief } from '../records'
import { DEFAULT_SCRIPT_BRIEF, parseEntities } from '../storyboard'
import {
  checkCast,
  checkCharacterDetail,
  checkPlaces,
  ensureTwoSpeakers,
  minPlacesFor,
  outlineSystemPrompt,
  outlineUserPrompt,
  sceneCountFor,
  sceneCountMaxFor,
  sceneOutcomeFaults,
} from '.'

const entities = (...list: object[]): Entity[] => parseEntities(list, [])
const place = (id: string) => ({ id, kind: 'environment', name: id, descriptor: 'Ein Ort' })
const person = (name: string, more: object = {}) => ({
  kind: 'character',
  name,
  descriptor: 'Eine Frau von dreißig Jahren',
  wardrobe: 'red wool coat, white linen shirt, brown leather boots, silver ring',
  ...more,
})
const brief = (more: Partial<ScriptBrief>): ScriptBrief => ({ ...DEFAULT_SCRIPT_BRIEF, ...more })

test.each([
  [20, 3, 2],
  [60, 3, 2],
  [180, 5, 3],
])('%d s have %d scenes in at least %d places', (seconds, scenes, places) => {
  expect(sceneCountFor(seconds, null)).toBe(scenes)
  expect(minPlacesFor(scenes)).toBe(places)
})

test('a spine whose parts all need a scene widens the number of scenes', () => {
  const spine = { ...spineFor('doc')!, order: ['a', 'b', 'c', 'd', 'e'], mustCover: ['a', 'b', 'c', 'd'] }
  expect(sceneCountFor(60, spine)).toBe(4)
  expect(sceneCountMaxFor(4, spine)).toBe(5)
  expect(sceneCountMaxFor(5, spine)).toBe(5)
})

test('scenes repeat nothing and change something', () => {
  const rows = [
    { title: 'A', beat: 'Anna geht.', outcome: 'Sie ist fort' },
    { title: 'B', beat: 'anna GEHT!', outcome: ' ' },
    { title: 'C', beat: '', outcome: 'x' },
  ]
  expect(sceneOutcomeFaults(rows)).toEqual([
    expect.stringContaining('Scenes 1 and 2 have the same beat'),
    expect.stringContaining('Scene 2 ("B") has no "outcome"'),
  ])
})

test('a place counts however its name is written, and one that nobody visits is a fault', () => {
  const rows = [{ environment_id: 'Alte Halle' }, { environmentId: 'alte_halle' }]
  const [few, unused] = checkPlaces(rows, entities(place('alte_halle'), place('turm')), 2)
  expect(few).toContain('set in only alte_halle — the video needs at least 2')
  expect(unused).toContain('"turm" is never')
})

test('a series gets two voices, first for those who are meant to speak', () => {
  const cast = entities(person('Ida', { voice: 'female' }), person('Bo'), person('Cem'))
  const spine = { cast: [{ name: 'Ida' }, { name: 'Cem' }, { name: 'Uwe' }] }
  expect(checkCast(spine, cast)).toEqual([
    expect.stringContaining('at least two characters who speak'),
    expect.stringContaining('names "Uwe"'),
  ])
  const settled = ensureTwoSpeakers(spine, cast)
  expect(settled.entities.map(({ voice }) => voice)).toEqual(['female', '', 'neutral'])
  expect(settled.warnings[0]).toContain('Cem hatte keine Stimme und bekommt eine')
})

test.each([
  ['enough', {}, []],
  ['too few clothes', { wardrobe: 'ein roter Mantel' }, ['has a "wardrobe" of 3 words']],
  [
    'a scarf nobody described',
    { must: ['always wears a green scarf'] },
    ['.must lists always wears a green scarf'],
  ],
  ['a coat that is described', { must: ['always wears the coat'] }, []],
  ['a real person', { wardrobe: '', real: true }, []],
])('a character with %s', (_, more, faults) => {
  const found = checkCharacterDetail(entities(person('Ida', more)))
  expect(found).toEqual(faults.map((fault) => expect.stringContaining(fault)))
})

test('the request names the look, the scenes and the kind of film', () => {
  const style = { look: 'soft', palette: ['red', 'blue'], camera: '', grade: '', negative: '', lens: '50 mm' }
  const asked = outlineUserPrompt(brief({ videoTypeId: 'explain', prompt: 'Wie jagen Orcas?' }), 3, style)
  expect(asked.split('\n')).toEqual([
    expect.stringMatching(/^Make a ERKLÄRVIDEO — an explainer/),
    'The question the viewer asks: Wie jagen Orcas?',
    expect.stringContaining('Start from this and refine it'),
    '  look:     soft',
    '  palette:  red, blue',
    '  camera:   —',
    '  grade:    —',
    '  negative: —',
    expect.stringContaining('Only where the request above says itself how the video is to look'),
    'Produce exactly 3 entries in scene_outline.',
    'Frame format: 16:9.',
    'The finished video is cut, so scenes may jump in time and place.',
    'Return JSON only.',
  ])
  const locked = outlineUserPrompt(brief({ cuts: false }), 3, style, { locked: true })
  expect(locked).toContain('It is FIXED')
  expect(locked).toContain('  lens:     50 mm\n  look:     soft')
  expect(locked).toContain('one unbroken take')
  for (const set of [{ locked: true }, { chosen: true }])
    expect(outlineUserPrompt(brief({}), 3, style, set)).not.toContain('Only where the request')
})

test('the plan is asked for with what is already told, and with the parts of its story', () => {
  const asked = outlineSystemPrompt(brief({ videoTypeId: 'series', episodeNo: 2 }), {
    series: 'PREVIOUSLY: Ida left.',
  })
  expect(asked).toContain('PREVIOUSLY: Ida left.')
  expect(asked).toContain('"picks_up": string')
  expect(asked).not.toContain('spine.prologue')
})
