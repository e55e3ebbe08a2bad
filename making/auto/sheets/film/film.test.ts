import { expect, test } from 'vitest'
import type { SeriesBible } from '@/making/script'
import type { AutoDeps } from '../../deps'
import type { AutoVideoManifest } from '../../records'
import { sheets } from '../../steps/sheets'
import { drawAll, QWEN, storyboard } from '../testing'

const shot = (start: number) => ({ start, end: start + 4, size: 'MS', labels: [], text: false, faces: {} })
const story = {
  text: '',
  people: [
    { label: 'p1', name: 'Die Königin', looks: 'crown', view: { t: 5, box: [10, 10, 90, 90] } },
    { label: 'p2', name: 'Ein Bote', looks: '', view: null },
  ],
  turns: [],
  sceneFrames: [{ t: 9, seconds: 4, environment: 'a hall', wide: 1 }],
  candidateTimes: [1, 2, 3],
  shots: [shot(0), shot(4), shot(8)],
}
const plays = { anna: 'Die Königin', ben: 'Ein Bote' } as Record<string, string>
const state = {
  storyboard: {
    ...storyboard!,
    entities: storyboard!.entities.map((entity) => ({ ...entity, figure: plays[entity.id] ?? '' })),
  },
  referenceStyle: { story, styleMoments: [{ t: 7, role: 'medium' }] },
} as unknown as Partial<AutoVideoManifest>

/** Frames are named after their moment; the one at 1 s is too dark. */
async function drawAfterFilm(
  engines: string[],
  more: Partial<AutoVideoManifest> = {},
  review?: AutoDeps['awaitReview'],
) {
  return drawAll({
    steps: [sheets],
    engines,
    state: {
      ...state,
      ...more,
      brief: { ...storyboard!.brief, reference: { sourcePath: '/film.mp4' } } as never,
    },
    deps: {
      async extractFrameAt(_, t) {
        const base64 = btoa(`frame ${t}`)
        return { base64, mimeType: 'image/jpeg', dataUrl: `data:image/jpeg;base64,${base64}` }
      },
      measureStill: async ({ base64 }) => ({ mean: atob(base64) === 'frame 1' ? 29 : 30, thumb: [] }),
      vision: null,
      awaitReview: review,
    } satisfies Partial<AutoDeps>,
  })
}

test('who plays somebody in the reference film lends them the face, and its rooms their look', async () => {
  const { orders, notes, state: after } = await drawAfterFilm([QWEN])
  const firstOf = (name: string) =>
    orders
      .find(({ prompt }) => prompt.split('\n')[0]!.includes(name))!
      .references!.map(({ base64 }) => atob(base64))
  expect(firstOf('Anna')).toEqual(['frame 5', 'frame 7'])
  expect(firstOf('Ben')).toEqual(['frame 7'])
  expect(firstOf('Hof')).toEqual(['frame 2', 'frame 3'])
  expect(after.referenceFaces).toEqual(['anna'])
  // The pictures of the shots are drawn in the same look.
  expect(after.references.film!.looks).toMatchObject([{ role: 'medium', t: 7 }])
  expect(notes).toContain('Orte aus der Vorlage — nicht verwendet: Hauptraum bei 1,0 s: zu dunkel.')
  expect(notes.join()).toContain('Ben (Ein Bote): die Analyse hat kein Gesicht von Ein Bote')
})

test.each([
  ['its own place of the film', null, ['frame 2', 'frame 10']],
  ['none that an earlier episode has had', '', [undefined, undefined]],
])('each place is drawn after %s', async (_, madeAfter, frames) => {
  const [first, second] = state.storyboard!.scenes
  const yard = storyboard!.entities.find(({ id }) => id === 'yard')!
  const street = { ...yard, id: 'street', name: 'Gasse', descriptor: 'the hall of a market' }
  const { orders } = await drawAfterFilm(
    [QWEN],
    {
      storyboard: {
        ...state.storyboard!,
        entities: [...state.storyboard!.entities, street],
        scenes: [first!, { ...second!, environmentId: 'street' }],
      },
      series: { packs: {}, madeAfter } as unknown as SeriesBible,
    },
    async () => ({ approved: true, flags: [] }),
  )
  const drawnAfter = (name: string) => {
    const [picture] = orders.find(({ prompt }) => prompt.split('\n')[0]!.includes(name))!.references ?? []
    return picture && atob(picture.base64)
  }
  expect(['Hof', 'Gasse'].map(drawnAfter)).toEqual(frames)
})

test('a film with a story of its own takes nothing but the look from there', async () => {
  const referenceStyle = { ...state.referenceStyle!, story: null, isOnlyLook: true as const }
  const { orders, notes, state: after } = await drawAfterFilm([QWEN], { referenceStyle }, async () => null)
  expect(orders.flatMap(({ references = [] }) => references)).toEqual([])
  expect(after.references.film!.looks).toMatchObject([{ role: 'medium', t: 7 }])
  expect(notes.join()).not.toContain('Vorlage')
})

test('an engine that reads only words leaves the faces to another one', async () => {
  const { orders } = await drawAfterFilm(['comfy:flux-dev', 'comfy:qwen-image-edit'])
  const engines = orders.map(({ engine, prompt }) => [prompt.includes('Anna'), engine.id])
  expect(engines).toContainEqual([true, 'comfy:qwen-image-edit'])
  expect(engines).not.toContainEqual([true, 'comfy:flux-dev'])
  expect(engines).toContainEqual([false, 'comfy:flux-dev'])
})

test('nobody is told that a picture has no story when a film is to look like it', async () => {
  const look = { sourcePath: '/look.png', kind: 'image' }
  const { notes } = await drawAll({
    steps: [sheets],
    state: {
      referenceStyle: { story: null } as never,
      brief: { ...storyboard!.brief, reference: look } as never,
    },
    deps: { vision: null },
  })
  expect(notes.join()).not.toContain('Vorlage')
})
