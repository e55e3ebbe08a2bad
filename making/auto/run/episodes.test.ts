import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readingIn } from '@/making/chat/reading'
import { EMPTY_STYLE, type ReferenceStory } from '@/making/script'
import { BAKERY, sampleAnswer } from '@/platform/standins/llm/samples'
import type { AutoBrief } from '../brief'
import { manifestPath } from '../manifest'
import type { ReferenceStyle } from '../records'
import { importer, makeFilm, ordered } from './testing'

beforeEach(() => void vi.stubGlobal('desktopApi', importer()))
afterEach(() => void vi.unstubAllGlobals())

const order = { ...BAKERY.brief, engineId: 'ltx-2.5-local' }
const readAs = (prompt: string) =>
  readingIn({ want: prompt.startsWith('Nächste Folge') ? 'episode' : 'series' })

interface Outline {
  entities: { name: string; descriptor: string; change?: string }[]
}

test('people look in each episode after one reference film as in the one before, and as was ordered', async () => {
  const reference = { kind: 'video', name: 'dance.mp4', sourcePath: '/dance.mp4' } as AutoBrief['reference']
  const dancers = ['a tall dancer', 'a blonde woman'].map((looks, at) => ({
    label: `F${at}`,
    name: `Figure ${at}`,
    looks,
    seen: 9 - at,
  }))
  const story = {
    text: 'Two dancers',
    people: dancers,
    transcriptLines: [],
    shots: [],
  } as unknown as ReferenceStory
  let { files } = ordered({})
  const episode = async (
    runId: string,
    prompt: string,
    write = (entities: Outline['entities']): unknown => entities,
    heroine = 'Vera',
  ) => {
    const { run, ...from } = ordered({ ...order, prompt, reference, reading: readAs(prompt) })
    const styleBible = { ...EMPTY_STYLE, look: 'live action' }
    const referenceStyle = { reference, story, styleBible, rhythm: null } as ReferenceStyle
    const { state, kills } = await makeFilm(
      { ...from, files, run: { ...run, runId, referenceStyle } },
      (request) => {
        const text = sampleAnswer(BAKERY, request)
          ?.replaceAll('Vera', heroine)
          .replaceAll('vera', heroine.toLowerCase())
        if (!text?.includes('"style_bible"')) return text ?? null
        const outline: Outline = JSON.parse(text)
        return JSON.stringify({ ...outline, entities: write(outline.entities) })
      },
    )
    files = kills.at(-1)!.files
    const { entities, styleBible: drawn } = state.storyboard!
    const people = entities.filter(({ kind }) => kind === 'character')
    return Object.fromEntries([['look', drawn.look], ...people.map((one) => [one.name, one.descriptor])])
  }
  const withRedHair = (entities: Outline['entities']) =>
    entities.map((entity) =>
      entity.name === 'Vera'
        ? { ...entity, descriptor: 'a tall dancer with red hair', change: 'red hair' }
        : entity,
    )
  const look = 'intimate night drama, oven light, flour in the air'
  const looks = { look, Vera: 'a tall dancer with red hair', Toni: 'a blonde woman' }
  expect(await episode('e1', 'Zwei Schwestern backen, Vera hat rote Haare. Als Anime', withRedHair)).toEqual(
    looks,
  )
  expect(await episode('e2', 'Nächste Folge: Der Käufer', (entities) => entities.toReversed())).toEqual(looks)
  // Nobody new gets the face of somebody who pauses.
  const { Bert, Toni } = await episode('e3', 'Nächste Folge: Bert', undefined, 'Bert')
  expect([Bert, Toni]).toEqual([expect.stringContaining('baker of about fifty'), looks.Toni])
})

test.each([
  ['', 'live action'],
  [', als Knetanimation', 'intimate night drama, oven light, flour in the air'],
])(
  'a series of its own story that is ordered with a film%s goes on with its people and look',
  async (wish, look) => {
    const reference = { kind: 'video', name: 'dance.mp4', sourcePath: '/dance.mp4' } as AutoBrief['reference']
    const people = [{ label: 'F0', name: 'Figure 0', looks: 'a tall dancer', seen: 9 }]
    const story = { text: 'A dancer', people, transcriptLines: [], shots: [] } as unknown as ReferenceStory
    const styleBible = { ...EMPTY_STYLE, look: 'live action' }
    let { files } = ordered({})
    for (const [index, prompt] of [`Zwei Schwestern backen${wish}`, 'Nächste Folge: Der Käufer'].entries()) {
      const { run, ...from } = ordered({ ...order, prompt, reference, reading: readAs(prompt) })
      const referenceStyle = { reference, story, styleBible, rhythm: null, digest: 'd' } as ReferenceStyle
      const { state, kills } = await makeFilm(
        { ...from, files, run: { ...run, runId: `e${index}`, referenceStyle } },
        (request) =>
          String(request.messages[0]?.content).includes('"ownSubject"')
            ? '{"ownSubject": true}'
            : sampleAnswer(BAKERY, request),
      )
      files = kills.at(-1)!.files
      const { entities, styleBible: drawn } = state.storyboard!
      expect(state.brief.episodeNo).toBe(index + 1)
      expect(drawn.look).toBe(look)
      expect(entities.find(({ id }) => id === 'vera')!.descriptor).toContain('baker of about fifty')
    }
  },
)

test('the next episode goes on with its series also on a computer that only has the project', async () => {
  const make = (runId: string, prompt: string, files: Record<string, string | Uint8Array>) => {
    const { run, ...from } = ordered({ ...order, prompt, reading: readAs(prompt) })
    return makeFilm({ ...from, files, run: { ...run, runId } }, (request) => sampleAnswer(BAKERY, request))
  }
  const first = await make('e1', 'Zwei Schwestern backen', {})
  const inProject = Object.entries(first.kills.at(-1)!.files).filter(([path]) =>
    path.startsWith('/projects/'),
  )
  const files = Object.fromEntries(inProject)
  files[manifestPath('/projects/film', 'e1')] = JSON.stringify(first.state)
  const next = await make('e2', 'Nächste Folge: Der Käufer', files)
  expect(next.state.brief).toMatchObject({ episodeNo: 2, seriesId: first.state.brief.seriesId })
})
