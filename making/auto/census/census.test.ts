/*
 * Runs the census of a made-up reference film on canned model answers and carries its result into
 * a storyboard. The long test goes the whole way: candidates, merging by pictures, naming, things,
 * the script's cast and finally what the user misses. The canned answers are handed out in the
 * order of the calls, so that order is part of what is tested. The shorter tests look at the
 * edges: who counts as a candidate, and when two similar names mean two people.
 */
import { expect, test, vi } from 'vitest'
import type { ReferenceItem, ReferencePerson, ReferenceStory } from '@/making/script'
import { storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import { censusReferenceCast } from '.'
import { castCandidates } from './candidates'
import { addCensusEntities, addMissingEntities, entityIdFromName, referenceCastText } from './entities'

/**
 * The number in the label is also the time of the view: "p3" is cut at 3, and the stub for frames
 * then returns "at3". That is how the test can tell who was shown to the model.
 */
const person = (label: string, name: string, seconds = 0): ReferencePerson => ({
  label,
  name,
  looks: `looks of ${name}`,
  seen: 1,
  view: { t: Number(label.slice(1)), box: [0, 0, 1, 1] },
  voiceClip: { start: 0, end: seconds, seconds, ranges: [] },
})
const shot = (faces: Record<string, number>) => ({
  start: 0,
  end: 1,
  size: 'MS',
  labels: [],
  text: false,
  faces,
})
/**
 * The shares sit on the edges of the rule. p3 is the largest face at 0.2 and 0.5, which makes two
 * leads. p4 leads at 0.6, but 0.19 is too small to count, so one lead is not enough. p5 loses one
 * shot to p3 and still leads at 0.3 and 0.2; "Person a12" is a placeholder and gives no name.
 */
const story = {
  text: 'A royal court.',
  people: [
    person('p1', 'Figure 1', 4),
    person('p2', 'Queen'),
    person('p3', 'Figure 3'),
    person('p4', 'Figure 4'),
    person('p5', 'Person a12'),
  ],
  turns: [
    { start: 0, end: 1, speaker: 's1', person: 'p1', text: ' The Queen of Ash. ' },
    { start: 1, end: 2, speaker: 's2', person: 'p2', text: 'Thank you.' },
  ],
  shots: [
    shot({ p3: 0.2, p4: 0.1 }),
    shot({ p3: 0.5, p5: 0.4 }),
    shot({ p4: 0.6 }),
    shot({ p4: 0.19 }),
    shot({ p5: 0.3 }),
    shot({ p5: 0.2 }),
  ],
} as unknown as ReferenceStory

test('who speaks, has a name or fills the picture twice may matter', () => {
  expect(castCandidates(story).map(({ label, leads }) => [label, leads])).toEqual([
    ['p1', 0],
    ['p2', 0],
    ['p3', 2],
    ['p5', 2],
  ])
})

const item = (name: string, views: number[], more: Partial<ReferenceItem> = {}): ReferenceItem => ({
  name,
  what: 'a thing',
  role: 'furniture',
  where: '',
  usedBy: '',
  look: '',
  views,
  confidence: 0.5,
  ...more,
})

test('everybody is counted once and by a name, things by what they are', async () => {
  // The first answer goes to the naming, the null to the merging of things, which then has to
  // manage by names alone. One key is a name and the other a label, as both are accepted.
  const answers = [{ names: { 'Figure 1': 'Herald', p5: 'Guard' }, roles: { p1: 'herald' } }, null]
  const askJson = vi.fn(async (_: { user: string }) => answers.shift() ?? null)
  // The third person is the queen from the side, the fifth nobody known.
  const ask = vi.fn(async (_: object) => ({
    ok: true,
    answer: `{"same": ${ask.mock.calls.length === 1 ? 3 : 9}}`,
  }))
  const notices: string[] = []
  const census = await censusReferenceCast({
    story,
    sourcePath: '/film.mp4',
    extractFrameAt: async (_, t) => ({ base64: `at${t}`, mimeType: '', dataUrl: '' }),
    ask,
    askJson,
    items: [
      item('Throne (left)', [3, 1]),
      item('thrones', [2]),
      item('Chair', [5]),
      item('Sword', [5], { role: 'held' }),
    ],
    onNotice: (text) => void notices.push(text),
  })
  // p1 speaks and p2 has a name, so p3 is the first who is compared. Pictures 2 and 3 are p1 and
  // p2, and the answer 3 therefore means the queen. The 9 given for p5 fits no picture and leaves
  // him a person of his own.
  expect(ask.mock.calls[0]![0]).toMatchObject({ images: ['at3', 'at1', 'at2'] })
  expect(notices).toEqual(['Figure 3 ist dieselbe Person wie Queen.'])
  expect(census.people.map(({ label, name, role, also }) => [label, name, role, also])).toEqual([
    ['p1', 'Herald', 'herald', []],
    ['p2', 'Queen', '', ['p3']],
    ['p5', 'Guard', '', []],
  ])
  expect(askJson.mock.calls[0]![0].user).toContain(
    'p1: currently "Figure 1"; looks: looks of Figure 1\n  SAYS: "The Queen of Ash."\n  (just after, someone else: "Thank you.")',
  )
  // Both thrones share one key and pool their views. The chair has a single view and drops out;
  // the sword has no more, but is held.
  expect(census.items).toMatchObject([
    { name: 'Throne', views: [1, 2, 3], merged: ['thrones'] },
    { name: 'Sword' },
  ])
  expect(referenceCastText(census)).toContain('- Herald (herald) — figure "p1": looks of Figure 1')

  // "Figure 2" carries p3, a label merged into the queen, so it is found by that and renamed.
  // "Golden throne" shares a word with "Throne", which keeps the latter from being added.
  const { storyboard } = storyboardFromModel(
    {
      title: 'Hof',
      entities: [
        { id: 'q', kind: 'character', name: 'Figure 2', figure: 'p3', descriptor: 'a queen' },
        { id: 't', kind: 'object', name: 'Golden throne', descriptor: 'gold' },
      ],
      scenes: [{ id: 's', narration: [], shots: [{ action: 'The queen waits' }] }],
    },
    { brief: { ...DEFAULT_AUTO_BRIEF, prompt: 'Hof' } },
  )
  const counted = addCensusEntities(storyboard!, census)
  expect(counted).toMatchObject({ added: ['Herald', 'Guard', 'Sword'], renamed: ['Figure 2 → Queen'] })
  expect(counted.storyboard.entities.at(-1)).toMatchObject({ id: 'sword', fromCensus: true, must: [] })

  // Just the first one gets in: the sword is there already, whatever its case, and a sound is no
  // kind of entity. Without any shots Müller is also reported as unseen.
  const add = [
    { kind: 'character', name: 'Müller', figure: 'p4' },
    { kind: 'object', name: 'SWORD' },
    { kind: 'sound', name: 'Wind' },
  ]
  const missing = { ...counted, notes: [' ', 'Müller fehlt'], story, askJson: async () => ({ add }) }
  const { added, unseen, storyboard: whole } = await addMissingEntities(missing)
  expect(added).toEqual(['Müller'])
  expect(unseen).toEqual(['Müller'])
  expect(whole.entities.at(-1)).toMatchObject({ id: 'mu_ller', figure: 'p4', fromNote: true })
  // Decomposed, "ü" is a "u" and a mark that is no letter, hence the underscore.
  expect(entityIdFromName('Müller', whole.entities)).toBe('mu_ller_2')
})

test.each([
  ['his wife plays too', ['Frau Kern', 'Kern'], ['Frau Kern', 'Kern'], []],
  ['the script has left him out', ['Frau Kern'], ['Frau Kern', 'Kern'], ['Kern']],
  ['the script calls him by his first name', ['Otto'], ['Otto Kern'], []],
])('somebody of a reference film is found among those of the script: %s', (_, names, there, added) => {
  const entities = names.map((name) => ({ kind: 'character', name, descriptor: 'old' }))
  const scenes = [{ shots: [{ action: 'Er geht' }] }]
  const { storyboard } = storyboardFromModel({ entities, scenes }, { brief: DEFAULT_AUTO_BRIEF })
  const people = there.map((name, at) => ({
    ...person(`p${at}`, name),
    role: '',
    also: [],
    speaks: true,
    leads: 0,
  }))
  const counted = addCensusEntities(storyboard!, { people, items: [] })
  expect(counted.added).toEqual(added)
  // The script gave no figures here, so each label can have come only from a match by name or from
  // a newly added person.
  expect(counted.storyboard.entities.map(({ figure }) => figure)).toEqual(people.map(({ label }) => label))
})

test('whom the user misses is added, also where somebody is called almost so', async () => {
  const { storyboard } = storyboardFromModel(
    {
      entities: [{ kind: 'character', name: 'Frau Kern', descriptor: 'old' }],
      scenes: [{ shots: ['Sie geht'] }],
    },
    { brief: DEFAULT_AUTO_BRIEF },
  )
  const add = [
    { kind: 'character', name: 'Kern' },
    { kind: 'character', name: 'Frau Kern' },
  ]
  const request = { storyboard: storyboard!, notes: ['Kern fehlt'], askJson: async () => ({ add }) }
  expect((await addMissingEntities(request)).added).toEqual(['Kern'])
})
