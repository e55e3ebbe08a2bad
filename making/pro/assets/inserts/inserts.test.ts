import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import { medium, outsideDeps, pick, stockItem } from '../testing'
import type { Slot } from '../types'
import { fillWithTalk, standIns } from './cover'
import { resolveOutsideClips } from './resolve'
import { createRemovals, queryKey } from './reuse'
import { chainFor } from './sources'
import { pickClip, queryVariants } from './stock'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

const added = (actions: readonly EditorAction[]) => actions.map(({ payload }) => payload as MediaItem)
const item = (id: string, name: string, more: Partial<MediaItem> = {}): MediaItem => ({
  id,
  name,
  type: 'image',
  ...more,
})

test.each<[Slot, string]>([
  [{ want: 'picture', kind: 'ai_video' }, 'aiImage stockPhoto'],
  [{ want: 'picture', kind: 'web_image', named: 'Ada' }, 'webSearch webImage stockPhoto aiImage'],
  [{ want: 'picture' }, 'webSearch stockPhoto aiImage'],
  [{ want: 'video' }, 'webSearch stockVideo stockPhoto aiImage'],
  [{ want: 'video', kind: 'stock_video' }, 'webSearch stockVideo stockPhoto aiImage'],
  [{ want: 'video', kind: 'web_video' }, 'webSearch stockVideo aiImage'],
  [{ want: 'video', kind: 'ai_video' }, 'aiVideo aiImage stockVideo'],
])('%j is looked for by %s', (slot, chain) => {
  expect(chainFor(slot).join(' ')).toBe(chain)
})

test('of a library the clip is taken that is long enough and has the shape', () => {
  const wide = { width: 640, height: 360 }
  const hits = [
    stockItem('short', { duration: 2, ...wide }),
    stockItem('tall', { duration: 6, width: 360, height: 640 }),
    stockItem('long', { duration: 9, ...wide }),
  ]
  expect(pickClip(hits, { seconds: 5, portrait: true })?.id).toBe('tall')
  expect(pickClip(hits, { seconds: 5, portrait: true, used: new Set(['tall']) })?.id).toBe('long')
  expect(queryVariants(' old  red boat')).toEqual(['old red boat', 'old red', 'old'])
})

const search = { projectPath: '/p', existing: [] as MediaItem[] }

test('a slot that fails costs only itself, and sources that show something else are not asked', async () => {
  const clips = ['a', 'b', 'c'].map((name) => ({ name, query: `${name} boat`, want: 'picture' }))
  const saveDecisions = vi.fn(async () => {})
  const deps = outsideDeps({
    webSearch: async (slots) =>
      slots.map(({ name }) =>
        name === 'a' ? pick(medium('m1')) : pick(null, { reject_fallback: name === 'b' }),
      ),
    searchPexelsImages: async () => ({ images: [stockItem('s1')] }),
    importStockAsset: async () => {
      throw new Error('fetch failed')
    },
    saveDecisions,
  })
  const { actions, found, missed, log } = await resolveOutsideClips({ ...search, clips, deps })
  expect(added(actions)).toMatchObject([{ id: 'm1', name: 'a', outsideClip: true, outsideQuery: 'a boat' }])
  expect(found).toMatchObject([{ name: 'a', source: 'Netzsuche' }])
  expect(missed.map(({ name, error }) => [name, error])).toEqual([
    ['b', 'nichts davon passt zu dem, was dort gesagt wird'],
    ['c', 'Stockfoto: Der Server ist nicht erreichbar; KI-Bild: kein Server'],
  ])
  expect(log[2]).toBe(
    'c: gesucht: „x“ → genommen: nichts (Stockfoto: Der Server ist nicht erreichbar; KI-Bild: kein Server)',
  )
  expect(saveDecisions).toHaveBeenCalledWith('/p', [
    expect.objectContaining({ name: 'a', taken: true }),
    expect.objectContaining({ name: 'b', taken: false }),
    expect.objectContaining({
      name: 'c',
      errors: ['Stockfoto: Der Server ist nicht erreichbar', 'KI-Bild: kein Server'],
    }),
  ])
})

test('a picture that can’t be cropped as it should is cropped plainly, and else used as it is', async () => {
  const clips = [{ name: 'a', query: 'boat', want: 'picture', aspect: 1 }]
  const webSearch = async () => [pick(medium('m1', { keepBox: [0, 0, 1, 1] }))]
  const removeAsset = vi.fn(async () => {})
  const cropToBox = vi.fn(async (_: unknown, { keep }: { keep?: unknown }) => {
    if (keep) throw new Error('no')
    return medium('cropped')
  })
  const plain = await resolveOutsideClips({
    ...search,
    clips,
    deps: outsideDeps({ webSearch, cropToBox, removeAsset }),
  })
  expect(added(plain.actions)[0]!.id).toBe('cropped')
  expect(removeAsset).toHaveBeenCalledExactlyOnceWith('/p', 'm1')
  cropToBox.mockRejectedValue(new Error('never'))
  const whole = await resolveOutsideClips({ ...search, clips, deps: outsideDeps({ webSearch, cropToBox }) })
  expect(added(whole.actions)[0]!.id).toBe('m1')
})

test('only what was found for the same words is used again, whatever it is called', async () => {
  const known = { outsideQuery: queryKey({ query: 'red boat' }), outsideClip: true }
  const existing = [item('m1', 'Bild 1', known), item('own', 'Bild 3')]
  const clips = [
    { name: 'Bild 1', query: 'Red  boat!' },
    { name: 'Bild 2', query: 'red boat' },
    { name: 'Bild 3', query: 'harbour' },
  ]
  const webSearch = vi.fn(async (slots: readonly Slot[]) =>
    slots.map(({ name }) => pick(medium(`new-${name}`))),
  )
  const first = await resolveOutsideClips({ ...search, existing, clips, deps: outsideDeps({ webSearch }) })
  expect(added(first.actions).map(({ id, name }) => [id, name])).toEqual([
    ['new-Bild 2', 'Bild 2'],
    ['new-Bild 3', 'Bild 3'],
  ])
  const renamed = await resolveOutsideClips({
    ...search,
    existing,
    clips: [{ name: 'Bild 9', query: 'red boat' }],
    deps: outsideDeps({ webSearch }),
  })
  expect(added(renamed.actions)).toMatchObject([{ id: 'm1_as_Bild 9', name: 'Bild 9' }])
  expect(webSearch).toHaveBeenCalledTimes(1)
})

test('what the user took out of the project stays out for the rest of the run', async () => {
  const removals = createRemovals()
  const clips = ['a', 'b'].map((name) => ({ name, query: name, box: {}, at_s: 1, seconds: 1 }))
  const webSearch = async (slots: readonly Slot[]) => slots.map(({ name }) => pick(medium(`m-${name}`)))
  const deps = outsideDeps({ webSearch })
  const first = await resolveOutsideClips({ ...search, clips, deps, removals })
  const [kept] = added(first.actions)
  const second = await resolveOutsideClips({ ...search, existing: [kept!], clips, deps, removals })
  expect(second.actions).toEqual([])
  expect(second.missed).toMatchObject([{ name: 'b', error: 'von dir entfernt, bleibt weg' }])
  expect(standIns({ clips, missed: second.missed, media: [kept!] })).toMatchObject({
    actions: [],
    covered: [],
  })
  // A plan that was never carried out has left nothing to take out.
  const unused = createRemovals()
  await resolveOutsideClips({ ...search, clips, deps, removals: unused })
  expect((await resolveOutsideClips({ ...search, clips, deps, removals: unused })).missed).toEqual([])
})

test('a gap shows what is nearest to it, of the same list', () => {
  const slot = (name: string, at_s: number, seconds: number, more: Partial<Slot> = {}) =>
    ({ name, at_s, seconds, box: {}, ...more }) as Slot
  const clips = [
    slot('before', 8, 1.9),
    slot('clip', 11, 1.5),
    slot('gap', 10, 2),
    slot('rome', 20, 2, { list_item: 'Rome' }),
    slot('paris', 23, 2, { list_item: 'Paris' }),
    slot('whole', 26, 2, { box: undefined }),
  ]
  const media = [item('1', 'before'), item('2', 'clip', { type: 'video' }), item('3', 'rome')]
  const missed = clips.filter(({ name }) => ['gap', 'paris', 'whole'].includes(name!))
  const { actions, covered, left } = standIns({ clips, missed, media })
  expect(covered).toEqual([
    { name: 'gap', from: 'clip' },
    { name: 'paris', from: 'clip' },
  ])
  expect(added(actions)[0]).toMatchObject({ id: '2_for_gap', name: 'gap', standInFor: 'clip' })
  expect(left.map(({ name }) => name)).toEqual(['whole'])
})

test('without any picture all gaps show one blurred moment of the talk', async () => {
  const clips = ['a', 'b'].map((name, at) => ({ name, at_s: at, seconds: 1, box: {}, aspect: 1 }))
  const talk = { file: '/p/talk.mp4', atS: 4, projectPath: '/p', deps: outsideDeps() }
  const filled = await fillWithTalk({ clips, left: clips, media: [], ...talk })
  expect(added(filled.actions).map(({ id, name }) => [id, name])).toEqual([
    ['talk', 'a'],
    ['talk_for_b', 'b'],
  ])
  expect(filled.left).toEqual([])
})
