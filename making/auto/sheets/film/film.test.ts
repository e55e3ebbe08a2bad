import { expect, test } from 'vitest'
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
async function drawAfterFilm(engines: string[]) {
  return drawAll({
    steps: [sheets],
    engines,
    state: { ...state, brief: { ...storyboard!.brief, reference: { sourcePath: '/film.mp4' } } as never },
    deps: {
      async extractFrameAt(_, t) {
        const base64 = btoa(`frame ${t}`)
        return { base64, mimeType: 'image/jpeg', dataUrl: `data:image/jpeg;base64,${base64}` }
      },
      measureStill: async ({ base64 }) => ({ mean: atob(base64) === 'frame 1' ? 29 : 30, thumb: [] }),
      vision: null,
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

test('an engine that reads only words leaves the faces to another one', async () => {
  const { orders } = await drawAfterFilm(['comfy:flux-dev', 'comfy:qwen-image-edit'])
  const engines = orders.map(({ engine, prompt }) => [prompt.includes('Anna'), engine.id])
  expect(engines).toContainEqual([true, 'comfy:qwen-image-edit'])
  expect(engines).not.toContainEqual([true, 'comfy:flux-dev'])
  expect(engines).toContainEqual([false, 'comfy:flux-dev'])
})
