import { expect, test, vi } from 'vitest'
import { newProjectDetails } from '@/common/details'
import { withTexts } from '@/common/media'
import { scriptedTransport } from '@/common/models/testing'
import { BAKERY, COMET, type ScriptSample, sampleAnswer, ZEBRA } from '@/platform/standins/llm/samples'
import type { ScriptBrief } from '../records'
import { writeStoryboard } from '../run'
import { allLines, DEFAULT_SCRIPT_BRIEF, storyboardFromModel } from '../storyboard'
import { askForEpisodeRecord, askForProjectDetailsUpdate, reviseFlaggedScene, reviseScript } from '.'

async function writtenFrom(sample: ScriptSample) {
  const model = scriptedTransport((request) => sampleAnswer(sample, request)!)
  const brief: ScriptBrief = { ...DEFAULT_SCRIPT_BRIEF, ...sample.brief }
  const script = await writeStoryboard({ brief, transport: model.transport })
  const { storyContext } = script
  const { storyboard } = storyboardFromModel({ ...script.outline, ...script }, { brief })
  model.requests.length = 0
  return { ...model, brief, storyContext, storyboard: storyboard! }
}

const measured = (storyboard: Parameters<typeof allLines>[0], wordsPerSecond: number) =>
  new Map(allLines(storyboard).map(({ id, text }) => [id, text.split(' ').length / wordsPerSecond]))

test.each([
  [
    'too short',
    10,
    'It is 10 seconds too SHORT. Extend it by about 20 words',
    20,
    (text: string) =>
      text.replace('\n\n', ` Es steht still, ${'wartet lange, '.repeat(8)}und geht dann.\n\n`),
    /^Das Skript war 10 s zu kurz — um 2\d Wörter ergänzt\.$/,
  ],
  [
    'too long',
    -10,
    'It is 10 seconds too LONG. Shorten it by about 20 words',
    -20,
    (text: string) => text.replace(/\s[^.!?]+[.!?](?=\n\n|\s*$)/g, ''),
    /^Das Skript war 10 s zu lang — um \d+ Wörter gekürzt\.$/,
  ],
])(
  'a script that is %s is rewritten to its length',
  async (_, deltaSeconds, fault, change, rewrite, warning) => {
    const { brief, storyboard, storyContext } = await writtenFrom(ZEBRA)
    const { transport, requests } = scriptedTransport((request) => {
      const answer = sampleAnswer(ZEBRA, request)!
      return answer.startsWith('{') ? answer : rewrite(answer)
    })
    const measuredLineSeconds = measured(storyboard, 2)
    const options = { storyboard, brief, storyContext, deltaSeconds, measuredLineSeconds }
    const revision = await reviseScript({ ...options, transport })
    expect(revision.scenes).toHaveLength(3)
    expect(revision.warnings.at(-1)).toMatch(warning)
    const asked = String(requests[0]!.messages[1]!.content)
    expect(asked).toContain(fault)
    expect(asked).toContain(`LENGTH: ${115 + change} words in total`)
    expect(asked).toContain('Ein Zebra versteckt sich in der Savanne')
    expect(asked).toContain('[this paragraph delivers "links"]')
  },
)

test('an episode is rewritten with its scenes and goals, and one that stays as long is called so', async () => {
  const { transport, requests, brief, ...written } = await writtenFrom(BAKERY)
  // Scenes in one place may have one title.
  const { storyboard, storyContext } = withTexts(written, (text, field) =>
    field === 'title' ? 'In der Backstube' : text,
  )
  const revision = await reviseScript({ storyboard, brief, storyContext, transport, deltaSeconds: -8 })
  expect(revision).toEqual({
    scenes: null,
    warnings: ['Das Drehbuch ist 8 s zu lang, und das Sprachmodell hat es nicht gekürzt.'],
  })
  const asked = String(requests[0]!.messages[1]!.content)
  const goals = [...asked.matchAll(/"goal":"(.*?)"/g)].map(([, goal]) => goal)
  expect(goals).toEqual([
    'Der Verkauf liegt auf dem Tisch.',
    'Der Vertrag ist weg.',
    'Jemand ist an der Tür.',
  ])
  expect(asked).toContain('It is 8 seconds too LONG. Cut about')
})

test('a second more or less changes nothing, and a failure leaves the script as it was', async () => {
  const { brief, storyboard } = await writtenFrom(COMET)
  const { transport, requests } = scriptedTransport(() => ({ ok: false, error: 'weg' }))
  const options = { storyboard, brief, transport, measuredLineSeconds: measured(storyboard, 2.5) }
  expect(await reviseScript({ ...options, deltaSeconds: -1.5 })).toEqual({ scenes: null, warnings: [] })
  expect(requests).toHaveLength(0)
  expect(await reviseScript({ ...options, deltaSeconds: 9 })).toEqual({
    scenes: null,
    warnings: ['Skript konnte nicht auf die gewünschte Länge gebracht werden: weg'],
  })
})

/** The episode without its last scene. */
const withoutEnd = (request: Parameters<typeof sampleAnswer>[1]) => {
  const answer = sampleAnswer(BAKERY, request)
  const written = answer?.startsWith('{') ? JSON.parse(answer) : null
  return written?.scenes ? { scenes: written.scenes.slice(0, -1) } : (answer ?? '')
}

test.each([
  ['a narration', ZEBRA, () => 'Ein Zebra versteckt sich.'],
  ['an episode', BAKERY, withoutEnd],
])('a rewriting that broke off takes no lines away from %s', async (_, sample, reply) => {
  const { brief, storyboard } = await writtenFrom(sample)
  const { transport } = scriptedTransport(reply)
  expect(await reviseScript({ storyboard, brief, transport, deltaSeconds: -10 })).toEqual({
    scenes: null,
    warnings: ['Skript konnte nicht auf die gewünschte Länge gebracht werden: Die neue Fassung brach ab.'],
  })
})

test('what the user flagged is rewritten, by people who are in the story', async () => {
  const { storyboard } = await writtenFrom(BAKERY)
  const [called, ...others] = storyboard.scenes[1]!.narration
  const narration = [{ ...called!, heardFrom: 'the telephone' }, ...others]
  const scene = { ...storyboard.scenes[1]!, narration }
  const { transport, requests } = scriptedTransport((_, call) =>
    call === 0
      ? { text: 'gern' }
      : {
          lines: [
            { id: 'sc2_l2', speaker: 'Toni', kind: 'speech', text: 'Der Teig bleibt.' },
            { id: 'sc2_l3', speaker: 'Kurt', text: 'Dann eben nicht.' },
            { id: 'sc1_l1', speaker: 'vera', text: 'Fremde Szene.' },
          ],
          shots: [
            { id: 'sc2_s2', action: 'Toni hugs the jar' },
            { id: 'sc2_s3', action: ' ' },
          ],
        },
  )
  const flags = [{ id: 'sc2_l2', note: 'Das sagt Toni.' }]
  expect(await reviseFlaggedScene({ transport, storyboard, scene, flags })).toEqual({
    lines: [
      { id: 'sc2_l2', speaker: 'toni', kind: 'speech', text: 'Der Teig bleibt.' },
      { id: 'sc2_l3', speaker: 'toni', kind: 'speech', text: 'Dann eben nicht.' },
    ],
    shots: [{ id: 'sc2_s2', action: 'Toni hugs the jar' }],
    cut: [],
  })
  const asked = requests[0]!.messages[1]!.content
  expect(asked).toContain('"userNote": "Das sagt Toni."')
  expect(asked).toContain('"heardFrom": "the telephone"')
  expect(await reviseFlaggedScene({ transport, storyboard, scene })).toBeNull()
})

test('a finished episode leaves its record and its facts; a weak answer is asked for once more', async () => {
  const { storyboard } = await writtenFrom(BAKERY)
  const weak = { summary: 'Kurz.', episode: { summary: 'Ein Vertrag brennt.' }, characters: [] }
  const { transport, requests } = scriptedTransport(() => weak)
  expect(await askForEpisodeRecord({ transport, storyboard, episodeNo: 1 })).toMatchObject({
    summary: 'Kurz.',
  })
  const patch = await askForProjectDetailsUpdate({
    transport,
    storyboard,
    details: newProjectDetails(),
    episodeNo: 1,
  })
  expect(patch).toMatchObject({ episodes: [{ n: 1, summary: 'Ein Vertrag brennt.' }] })
  expect(requests.map(({ messages }) => messages.length)).toEqual([2, 4, 2, 4])

  const empty = {
    transport: scriptedTransport(() => ({})).transport,
    storyboard,
    details: newProjectDetails(),
  }
  expect(await askForProjectDetailsUpdate(empty)).toBeNull()

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const silent = scriptedTransport(() => ({ ok: false, error: 'weg' })).transport
  expect(await askForEpisodeRecord({ transport: silent, storyboard, episodeNo: 1 })).toBeNull()
})
