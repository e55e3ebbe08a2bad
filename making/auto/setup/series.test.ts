import { expect, test } from 'vitest'
import { withoutFilms } from '@/common/details'
import { project } from '@/common/editing/testing'
import { readingIn } from '@/making/chat/reading'
import { runSteps } from '@/making/runs'
import {
  allShots,
  createSeriesBible,
  EMPTY_STYLE,
  loadSeriesBible,
  type ReferenceStory,
  storyboardFromModel,
} from '@/making/script'
import { type AutoBrief, DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import type { AutoPhaseEvent } from '../events'
import { factsOf } from '../facts'
import { createManifest, loadReferenceImage } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest, ShotAsset } from '../records'
import { chronicle } from '../steps/chronicle'
import { series } from '../steps/series'
import { goesOnAfter } from './series'

const { fs, files } = filesInMemory()
const world: Partial<AutoDeps> = {
  fs,
  libraryPath: '/data',
  projectPath: '/film',
  projectState: async () => project([]),
  tell() {},
}

/** A film that was written and made at once, and its place among the series. */
async function makeEpisode(
  runId: string,
  prompt: string,
  title: string,
  more: Partial<AutoBrief> = {},
  made: Partial<AutoVideoManifest> = {},
) {
  const brief = { ...DEFAULT_AUTO_BRIEF, videoTypeId: 'series', prompt, ...more }
  const events: AutoPhaseEvent[] = []
  const write = {
    id: 'write',
    label: () => '',
    run: async (run: AutoVideoManifest): Promise<Partial<AutoVideoManifest>> => {
      const scene = { id: 'sc1', narration: [], shots: [{ action: 'wartet', entity_ids: ['anna'] }] }
      const anna = { id: 'anna', kind: 'character', name: 'Anna', descriptor: 'tall' }
      const model = { title, entities: [anna], scenes: [scene] }
      const storyboard = storyboardFromModel(model, { brief: run.brief }).storyboard!
      const file = { mediaId: 'clip', url: '', path: '/film/clip.mp4' }
      const clip: ShotAsset = { ...file, kind: 'video', durationS: 4, engineId: null }
      const shots = Object.fromEntries(allShots(storyboard).map(({ id }) => [id, clip]))
      return { storyboard, assets: { shots, lines: {}, sfx: {} } }
    },
  }
  const { state } = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: [series, write, chronicle],
    state: { ...createManifest({ runId, brief }), ...made },
    world: { ...world, tell: (event) => events.push(event) } as AutoDeps,
    signal: new AbortController().signal,
    save: async () => {},
    approve: async () => true,
  })
  const warning = events.find(({ phase }) => phase === 'warning')?.message
  return { state, warning, chosenBy: events.find(({ status }) => status === 'chosen')?.chosenBy }
}

test('a series goes on where it ended, whatever part is asked for', async () => {
  const first = await makeEpisode('r1', 'Zwei Schwestern erben eine Bäckerei', 'Die Bäckerei')
  expect(first.state).toMatchObject({ phase: 'done', brief: { episodeNo: 1 } })
  await makeEpisode('r2', 'Ein Detektiv am Meer', 'Der Detektiv')

  const next = await makeEpisode('r3', 'Folge 5 der Bäckerei', 'Der Ofen')
  expect(next).toMatchObject({ chosenBy: 'title', state: { brief: { episodeNo: 2 } } })
  expect(next.warning).toContain('das wird Folge 2')
  expect(next.state.brief.seriesId).toBe(first.state.brief.seriesId)

  const { seriesId: detective } = (await makeEpisode('r0', 'Ein Detektiv im Wald', 'Der Wald')).state.brief
  const ordered = await makeEpisode('r0b', 'Es regnet', 'Der Regen', { seriesId: detective })
  expect(ordered).toMatchObject({
    chosenBy: 'order',
    state: { brief: { episodeNo: 2, seriesId: detective } },
  })

  // Killed between the film and its series, a run is taken up again.
  const { seriesId } = next.state.brief
  await runSteps<AutoVideoManifest, AutoDeps>({
    steps: [chronicle],
    state: next.state,
    world: world as AutoDeps,
    signal: new AbortController().signal,
    save: async () => {},
    approve: async () => true,
  })
  const bible = await loadSeriesBible(fs, '/data', seriesId)
  expect(bible!.episodes.map(({ n, title }) => [n, title])).toEqual([
    [1, 'Die Bäckerei'],
    [2, 'Der Ofen'],
  ])
})

test('episodes that are ordered with the same reference film follow each other', async () => {
  const story = { text: 'WHAT IT IS: two sisters and a bakery', people: [] } as unknown as ReferenceStory
  const referenceStyle = { story } as AutoVideoManifest['referenceStyle']
  const made: [unknown, boolean][] = []
  const projectFolder = { id: 'film', name: 'Hof', path: '/hof', kind: 'series' }
  for (const [runId, prompt, order] of [
    ['f1', 'Nächste Folge: Anna heiratet', {}],
    ['f2', 'Nächste Folge: Anna erbt', {}],
    ['f3', 'Zwei Schwestern backen', { projectFolder }],
    ['f4', 'Anna heiratet', { projectFolder }],
  ] as const) {
    const { state } = await makeEpisode(runId, prompt, runId, order, { referenceStyle })
    made.push([state.brief.episodeNo, goesOnAfter(state)])
  }
  expect(made).toEqual([
    [2, true],
    [3, true],
    [1, false],
    // Nobody tells the same film twice in one series.
    [2, true],
  ])
})

test('a series goes on with its own story also when a film for the look comes along', async () => {
  const projectFolder = { id: 'look', name: 'Hof', path: '/hof', kind: 'series' }
  await makeEpisode('l1', 'Zwei Schwestern backen', 'Die Bäckerei', { projectFolder })
  const story = { text: 'WHAT IT IS: a dance', people: [] } as unknown as ReferenceStory
  const referenceStyle = { story, styleBible: { ...EMPTY_STYLE, look: 'live action' } }
  const made = { referenceStyle } as Partial<AutoVideoManifest>
  const { state } = await makeEpisode(
    'l2',
    'Nächste Folge: Der Käufer',
    'Der Käufer',
    { projectFolder },
    made,
  )
  expect([state.brief.episodeNo, goesOnAfter(state)]).toEqual([2, false])
  expect(state.referenceStyle).toMatchObject({ isOnlyLook: true, story: null })
})

test.each<[string, Partial<AutoBrief>, boolean]>([
  ['as the one before', {}, true],
  ['as was chosen for it', { chosen: { fields: ['styleId'] } }, false],
])('the next episode of a series looks %s', (_, order, isAlike) => {
  const run = createManifest({ runId: 'r', brief: { ...DEFAULT_AUTO_BRIEF, ...order } })
  const styleBible = { ...EMPTY_STYLE, look: 'ink drawings' }
  const { look } = factsOf({ ...run, series: { ...createSeriesBible(), styleBible } }).style
  expect(look === 'ink drawings').toBe(isAlike)
})

test('two episodes of one folder that are done at the same moment both stay known', async () => {
  const projectFolder = { id: 'k', name: 'Hof', path: '/hof', kind: 'series' }
  await Promise.all(['a', 'b'].map((id) => makeEpisode(id, 'Anna erbt', id, { projectFolder })))
  const bible = await loadSeriesBible(fs, '/data', 'folder-k')
  expect(bible!.episodes.map(({ runId }) => runId).sort()).toEqual(['a', 'b'])
})

test('a series knows how its people look and speak after the project of its first film has gone', async () => {
  files['/film/anna.png'] = 'drawn'
  files['/film/anna.wav'] = 'spoken'
  const made = {
    references: { packs: { anna: { master: { path: '/film/anna.png' } } }, stills: {} },
    voices: { anna: { voiceId: 'a', provider: 'chatterbox', refAudio: '/film/anna.wav' } },
  }
  const { state } = await makeEpisode('r4', 'Anna zieht in den Leuchtturm', 'Der Leuchtturm', {}, made)
  // An episode that is taken back takes its pictures along.
  files['/film/anna.png'] = 'with other hair'
  const { seriesId } = state.brief
  await makeEpisode('r5', 'Anna färbt sich die Haare', 'Rot', { seriesId }, made)
  for (const path of ['/film/anna.png', '/film/anna.wav']) delete files[path]
  const two = await loadSeriesBible(fs, '/data', seriesId)
  expect(two!.episodes).toHaveLength(2)
  const bible = withoutFilms(two!, ['r5'])
  const picture = await loadReferenceImage(fs, bible!.packs.anna!.master!.path)
  expect(atob(picture!.base64)).toBe('drawn')
  const { refAudio } = bible!.voices.anna as { refAudio: string }
  expect(new TextDecoder().decode((await fs.readFile(refAudio))!)).toBe('spoken')
})

test('who asks for a part of nothing gets the first one', async () => {
  const empty = filesInMemory().fs
  const warnings: (string | undefined)[] = []
  const deps = {
    fs: empty,
    libraryPath: '/data',
    tell: ({ message }: AutoPhaseEvent) => warnings.push(message),
  }
  const brief = { ...DEFAULT_AUTO_BRIEF, videoTypeId: 'series', prompt: 'Folge 2 bitte' }
  const run = createManifest({ runId: 'r', brief })
  const { brief: fitted } = (await series.run(run, deps as never, {} as never)) as AutoVideoManifest
  expect(fitted.episodeNo).toBe(1)
  expect(warnings.join()).toContain('es gibt noch keine Serie')
})

test('a series that was given a name has it, and is found by it', async () => {
  const ordered = (answer: object) => ({ reading: readingIn({ series: 'Die WG', ...answer }) })
  const first = await makeEpisode('w1', 'Neue Serie: Die WG', 'Vier Schlüssel', ordered({ want: 'series' }))
  await makeEpisode('w2', 'Ein Kapitän an Land', 'Der Kapitän')
  const next = await makeEpisode('w3', 'Nächste Folge Die WG', 'Der Abwasch', ordered({ want: 'episode' }))
  expect(first.state.series?.title).toBe('Die WG')
  expect(next.state.brief).toMatchObject({ episodeNo: 2, seriesId: first.state.brief.seriesId })
})
