import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { scriptedTransport } from '@/common/models/testing'
import { readingIn } from '@/making/chat/reading'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { createSeriesBible, saveSeriesBible } from '@/making/script'
import { type AutoBrief, DEFAULT_AUTO_BRIEF } from './brief'
import { changeAutoBrief } from './held'
import { asDesktopFs, filesInMemory } from './manifest/testing'
import { orderFor, orderRead, readOrder } from './order'
import { inShapeOf } from './shape'

beforeEach(() => void stubPageStorage())
afterEach(() => void vi.unstubAllGlobals())

const read = (answer: object) => readingIn({ want: 'film', ...answer })

test.each<[request: string, answer: object, order: Partial<AutoBrief>]>([
  [
    'Ein 30-Sekunden-Clip über Kaffeezubereitung — schnelle Schnitte, Text-Overlays, vertikal für TikTok.',
    { seconds: 30, format: '9:16' },
    { targetSeconds: 30, ratioId: '9:16' },
  ],
  [
    'Erkläre in 45 Sekunden, wie Kompostieren funktioniert. Freundlicher Ton, mit Untertiteln.',
    { seconds: 45, subtitles: true, kind: 'explain' },
    { targetSeconds: 45, subtitles: true, videoTypeId: 'explain' },
  ],
  ['Ein Film über Pinguine, der zwei Minuten dauert', { seconds: 120 }, { targetSeconds: 120 }],
  [
    'Spot für Zahnpasta: 30 Sekunden, jung, frech',
    { seconds: 30, kind: 'advert' },
    { targetSeconds: 30, videoTypeId: 'advert' },
  ],
  ['Ein 5-Sekunden-Film über eine Rakete', { seconds: 5 }, { targetSeconds: 12 }],
  ['Ein Auto, das in 5 Sekunden auf 100 ist', {}, {}],
  ['Mach auf Englisch ein Video über Wale', { language: 'en' }, { language: 'en' }],
  ['Ein Junge, der auf Englisch träumt', {}, {}],
  ['Fais une vidéo sur les baleines', { language: 'fr' }, { language: 'fr' }],
  ['Ein Hochkantvideo über Bienen', { format: '9:16' }, { ratioId: '9:16' }],
  ['Ein Video darüber, warum TikTok süchtig macht', {}, {}],
  ['Wale, ohne Untertitel', { subtitles: false }, { subtitles: false }],
  ['Ein Film über Füchse. Ohne Musik!', { music: 'none' }, { musicWord: '' }],
  ['Ein Leben ohne Musik', {}, {}],
  ['Füchse, dazu ein ruhiges Klavier', { music: 'quiet piano' }, { musicWord: 'quiet piano' }],
  ['Eine Serie über zwei Schwestern', { want: 'series' }, { videoTypeId: 'series' }],
  ['Mach eine Fortsetzung', { want: 'episode' }, { videoTypeId: 'series' }],
  ['Mach weiter mit der Serie', { want: 'episode' }, { videoTypeId: 'series' }],
  ['Königsmacht, Teil II: Der Verrat', { want: 'episode', episode: 2 }, { videoTypeId: 'series' }],
  [
    'Épisode 2 : la clé',
    { want: 'episode', episode: 2, language: 'fr' },
    { videoTypeId: 'series', language: 'fr' },
  ],
])('“%s”, which a model reads as %j, orders %j', async (request, answer, said) => {
  const { transport, requests } = scriptedTransport(() => ({ want: 'film', ...answer }))
  const reading = await readOrder(request, { transport })
  expect(requests[0]!.messages[1]!.content).toContain(`MESSAGE: ${request}`)
  const { chosen, ...order } = await orderFor(request, DEFAULT_AUTO_BRIEF, undefined, reading)
  expect(order).toEqual({ ...DEFAULT_AUTO_BRIEF, ...said, reading })
  expect(new Set(chosen?.fields)).toEqual(new Set(Object.keys(said)))
})

test('an order that no model reads is as the form has it', async () => {
  const order = await orderFor('Ein 30-Sekunden-Clip', DEFAULT_AUTO_BRIEF, undefined, null)
  expect(order).toMatchObject({ ...DEFAULT_AUTO_BRIEF, reading: null })
})

test('a series that is told in another kind of film stays one', () => {
  const kindAfter = (videoTypeId: string) =>
    orderRead({ ...DEFAULT_AUTO_BRIEF, videoTypeId }, read({ kind: 'story' })).videoTypeId
  expect(['advert', 'series'].map(kindAfter)).toEqual(['story', 'series'])
})

test('who changes the order of an episode still wants that one, and hears music again who asks for it', () => {
  const ordered = orderRead(DEFAULT_AUTO_BRIEF, read({ want: 'episode', episode: 3, music: 'none' }))
  const change = read({ want: 'reorder', seconds: 30, music: 'any' })
  const changed = orderRead({ ...ordered, chosen: undefined }, change)
  expect(changed.reading).toMatchObject({ want: 'episode', episode: 3, seconds: 30 })
  expect([ordered.musicWord, changed.musicWord]).toEqual(['', undefined])
})

test('a film beside clips that are there has their shape, unless another one was chosen for it', async () => {
  const upright = { ...project([track('v', [clip('a', 0, 4)])]) }
  upright.canvasSettings = { ...upright.canvasSettings, width: 1080, height: 1920 }
  const wide = read({ format: '16:9' })
  expect(orderRead(DEFAULT_AUTO_BRIEF, wide, upright).ratioId).toBe('9:16')
  expect(orderRead(DEFAULT_AUTO_BRIEF, null, upright).ratioId).toBe('9:16')
  const chosen = { fields: ['ratioId'] as const }
  expect(orderRead({ ...DEFAULT_AUTO_BRIEF, chosen }, wide, upright).ratioId).toBe('16:9')
})

test('a film for an empty project that was made upright is upright, unless something else was said', () => {
  const empty = project([])
  const upright = { ...empty, canvasSettings: { ...empty.canvasSettings, width: 1080, height: 1920 } }
  const shapeFor = (brief: AutoBrief, answer: object) =>
    orderRead(inShapeOf(upright, brief), read(answer), upright).ratioId
  expect(shapeFor(DEFAULT_AUTO_BRIEF, {})).toBe('9:16')
  expect(shapeFor(DEFAULT_AUTO_BRIEF, { format: '16:9' })).toBe('16:9')
  expect(shapeFor({ ...DEFAULT_AUTO_BRIEF, chosen: { fields: ['ratioId'] } }, {})).toBe('16:9')
})

test.each<[request: string, answer: object, order: Partial<AutoBrief>, voiceId: string | null]>([
  ['Ein Film über Wale, auf Englisch', { language: 'en' }, {}, null],
  ['Ein Film über Wale, auf Deutsch', { language: 'de' }, {}, 'anna'],
  ['Ein Film über Wale mit einer Männerstimme', {}, {}, null],
  ['Wale\nSprecher: Mann', {}, {}, null],
  ['Die Sprecherin soll langsamer reden', {}, {}, 'anna'],
  ['Ein Film mit einer Männerstimme', {}, { chosen: { fields: ['voiceId'] } }, 'anna'],
  ['Make a video about whales', { language: 'en' }, { chosen: { fields: ['language'] } }, 'anna'],
])(
  '“%s”, read as %j and ordered with %j, is told by the voice %s',
  async (request, answer, order, voiceId) => {
    const brief = { ...DEFAULT_AUTO_BRIEF, voiceId: 'anna', voiceProvider: 'piper', ...order }
    expect((await orderFor(request, brief, undefined, read(answer))).voiceId).toBe(voiceId)
  },
)

test('what was chosen for one film gives way to the words of the next request, and stays without any', async () => {
  changeAutoBrief({ targetSeconds: 90, chosen: { fields: ['targetSeconds', 'ratioId'] } })
  const order = (request: string, answer: object) => orderFor(request, undefined, undefined, read(answer))
  const said = { seconds: 30, format: '9:16' }
  // Also when it is ordered once more, with another engine.
  for (const _ of [1, 2])
    expect(await order('Ein Reel, 30 s', said)).toMatchObject({ targetSeconds: 90, ratioId: '16:9' })
  expect(await order('Ein Reel über Wale, 30 s', said)).toMatchObject({ targetSeconds: 30, ratioId: '9:16' })
  expect(await order('Ein Film über Wale', {})).toMatchObject({ targetSeconds: 90, ratioId: '16:9' })
})

test('the next episode in the folder of a series is one, and a new series goes into no other’s folder', async () => {
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { fs: asDesktopFs(fs), system: { getPath: async () => '/data' } })
  await saveSeriesBible(fs, '/data', createSeriesBible({ id: 'folder-f' }))
  const made = async (want: string, id: string) => {
    const projectFolder = { id, name: 'Bäckerei', path: `/${id}`, kind: 'series' }
    const form = { ...DEFAULT_AUTO_BRIEF, projectFolder, seriesId: 'chosen' }
    const order = await orderFor('…', form, undefined, read({ want }))
    return [order.videoTypeId, order.projectFolder?.id, order.seriesId]
  }
  expect(await made('episode', 'f')).toEqual(['series', 'f', 'chosen'])
  expect(await made('film', 'f')).toEqual(['story', 'f', 'chosen'])
  expect(await made('episode', 'narrated')).toEqual(['story', 'narrated', 'chosen'])
  expect(await made('series', 'new')).toEqual(['series', 'new', null])
  expect(await made('series', 'f')).toEqual(['series', undefined, null])
})

test('who goes on with the series of a folder finds the film there', async () => {
  const { fs } = filesInMemory()
  const folder = { id: 'f', name: 'Hof', path: '/films/Hof', kind: 'series' }
  const folders = { list: async () => ({ success: true, folders: [folder] }) }
  const desktop = { fs: asDesktopFs(fs), system: { getPath: async () => '/data' }, projectAPI: { folders } }
  vi.stubGlobal('desktopApi', desktop)
  await saveSeriesBible(fs, '/data', { ...createSeriesBible({ id: 'folder-f' }), title: 'Die Bäckerei' })
  await saveSeriesBible(fs, '/data', { ...createSeriesBible({ id: 'loose' }), title: 'Der Detektiv' })
  const folderFor = async (answer: object) =>
    (await orderFor('…', DEFAULT_AUTO_BRIEF, undefined, read(answer))).projectFolder
  expect(await folderFor({ want: 'episode', series: 'Bäckerei' })).toEqual(folder)
  expect(await folderFor({ want: 'episode', series: 'Der Detektiv' })).toBeNull()
  expect(await folderFor({ want: 'film', series: 'Bäckerei' })).toBeNull()
})
