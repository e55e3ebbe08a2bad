import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { defer } from '@/common/async'
import { createEditorHistory, type EditorHistory } from '@/common/editing'
import { clip, clipOf, layout, project, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { openEditor } from '@/making/world/projects/testing'
import { givenCards } from '@/tests/fixtures/cards'
import { endClipsWithFile, followRecordings, gather } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { checkFiles, followFiles } from './files'
import { followLinks, movedAlong, relink } from './relink'

vi.mock('@/ui/shell/fonts', async (original) => ({
  ...(await original<typeof import('@/ui/shell/fonts')>()),
  isMissingFont: async (name: string) => name !== 'Inter',
}))

const cards = givenCards()

const CLIP = 'Karte/CLIP/C0003.MP4'
const medium = (place: string): MediaItem => ({
  id: place,
  name: place,
  type: 'video',
  path: cards.path(place),
})

async function cutFrom(...places: string[]) {
  const editor = createEditorHistory({ ...project([track('v1', [])]), media: places.map(medium) })
  await checkFiles(editor)
  return editor
}

test.each<[string, () => Promise<unknown>, string | undefined]>([
  ['was formatted and filled again', () => cards.write(CLIP, 'Ostern', { day: 9 }), 'replaced'],
  ['has a render under the old name', () => cards.write(CLIP, 'Hochzeit', { size: 150_000 }), 'replaced'],
  ['was copied back from another disk', () => cards.write(CLIP, 'Hochzeit', { day: 9 }), undefined],
  ['sleeps', () => rm(cards.path('Karte'), { recursive: true }), 'offline'],
])('a film from a card that %s', async (_, happens, status) => {
  await cards.write(CLIP, 'Hochzeit')
  const editor = await cutFrom(CLIP)
  await happens()
  await checkFiles(editor)
  expect(editor.getState().media[0]!.status).toBe(status)
  await cards.write(CLIP, 'Hochzeit')
  await checkFiles(editor)
  expect(editor.getState().media[0]!.status).toBeUndefined()
})

test('a film shows what lies in its place, and nothing of another card once its own is back', async () => {
  await cards.write(CLIP, 'Hochzeit')
  const { history } = openEditor('/p', project([], { media: [medium(CLIP)] }))
  await checkFiles(history)
  const noteChange = vi.fn()
  vi.stubGlobal('zerquillWindow', { noteChange })
  const relink = vi.fn(async (_: string, uuid: string, original_path: string) => ({
    success: true,
    metadata: { uuid, type: 'video', original_path },
  }))
  Object.assign(globalThis.desktopApi!.assetAPI, { relink })
  const path = await cards.write(CLIP, 'Taufe', { day: 2 })
  await checkFiles(history)
  expect([noteChange.mock.calls, relink.mock.calls]).toEqual([[[path]], []])
  const thumbnail = 'data:christening'
  history.dispatch({ type: 'UPDATE_MEDIA_THUMBNAIL', payload: { mediaId: CLIP, thumbnail } })
  await cards.write(CLIP, 'Hochzeit')
  await checkFiles(history)
  expect(relink.mock.calls).toEqual([['/p', CLIP, path, true, true]])
  expect(noteChange).toHaveBeenCalledTimes(2)
  expect(history.getState().media[0]).toMatchObject({ status: undefined, thumbnail: null })
})

test.each<[string, (own: string) => Partial<MediaItem>, string[]]>([
  ['a sound of the editor', () => ({ sfxId: 'whoosh' }), ['whoosh.wav']],
  [
    'footage as somebody else reads it',
    (interpretedFrom) => ({ interpretedFrom, interpretation: { conformFrameRate: 24 } }),
    ['Strand.mp4', 'neu'],
  ],
])('%s is made here, too, where a shared project only names it', async (_, more, asked) => {
  const own = await cards.write('assets/Strand.mp4', 'Strand')
  const path = cards.path('assets/neu')
  const item = { id: 'w', name: 'Whoosh', type: 'video' as const, path, ...more(own) }
  const { history } = openEditor(cards.path(''), project([], { media: [item] }))
  const make = vi.fn((..._: unknown[]) => cards.write('assets/neu', 'neu'))
  Object.assign(globalThis.desktopApi!, {
    sfx: { import: make },
    ffmpegEncodeAPI: { interpretFootage: make },
  })
  await Promise.all([checkFiles(history), checkFiles(history)])
  await checkFiles(history)
  expect(history.getState().media[0]!.status).toBeUndefined()
  const names = make.mock.calls.map((files) => files.map((file) => basename(String(file))))
  expect(names).toEqual([expect.arrayContaining(asked)])
})

test('a film that was cut in an older version, and whose card was filled again before it was opened', async () => {
  const path = await cards.write(CLIP, 'Ostern', { size: 150_000 })
  const linked = { ...medium(CLIP), storage: 'external' as const, size: 200_000 }
  const editor = createEditorHistory({ ...project([track('v1', [])]), media: [linked] })
  for (const _ of ['opened', 'looked at again']) {
    await checkFiles(editor)
    expect(editor.getState().media[0]).toMatchObject({ path, status: 'replaced' })
  }
  await cards.write(CLIP, 'Hochzeit')
  await checkFiles(editor)
  const [item] = editor.getState().media
  expect([item!.status, item!.fileMark?.size]).toEqual([undefined, 200_000])
})

test('a file that is written anew on purpose is the one that is meant from then on, until that is undone', async () => {
  const newPath = await cards.write(CLIP, 'Fassung 1')
  const editor = await cutFrom(CLIP)
  await cards.write(CLIP, 'Fassung 2', { day: 2 })
  const status = async () => {
    await checkFiles(editor)
    await checkFiles(editor)
    return editor.getState().media[0]!.status
  }
  expect(await status()).toBe('replaced')
  editor.apply([{ type: 'RELINK_MEDIA', payload: { mediaId: CLIP, newPath } }])
  expect(await status()).toBeUndefined()
  expect(editor.getState().media[0]!.fileMark?.size).toBe(200_000)
  editor.undo()
  expect(await status()).toBe('replaced')
  editor.redo()
  expect(await status()).toBeUndefined()
  editor.undo()
  await cards.write(CLIP, 'Fassung 1', { day: 3 })
  expect(await status()).toBeUndefined()
})

test.each<[string, number, (editor: EditorHistory) => unknown, string | undefined]>([
  [
    'what a later one has found',
    200_000,
    async (editor) => {
      await cards.write(CLIP, 'Taufe', { size: 150_000 })
      await checkFiles(editor)
    },
    'replaced',
  ],
  [
    'that the new file is meant',
    150_000,
    ({ dispatch }) =>
      dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: CLIP, updates: { size: 200_000 } } }),
    undefined,
  ],
])('a look that takes long does not take back %s', async (_, size, happens, status) => {
  await cards.write(CLIP, 'Hochzeit')
  const linked = { ...medium(CLIP), storage: 'external' as const, size }
  const editor = createEditorHistory({ ...project([track('v1', [])]), media: [linked] })
  const assetAPI = globalThis.desktopApi!.assetAPI as { look: (...asked: unknown[]) => Promise<unknown> }
  const { look } = assetAPI
  const [seen, answered] = [defer<void>(), defer<void>()]
  assetAPI.look = async (...args) => {
    const found = await look(...args)
    seen.resolve()
    await answered.promise
    return found
  }
  const slow = checkFiles(editor)
  await seen.promise
  assetAPI.look = look
  await happens(editor)
  answered.resolve()
  await slow
  expect(editor.getState().media[0]!.status).toBe(status)
})

test('who opens a film without the network learns which fonts it lacks, also within a scene', async () => {
  const text = (id: string, fontFamily: string) => clip(id, 0, 2, { type: 'text', props: { fontFamily } })
  const film = project([track('t', [text('a', 'Inter'), text('b', 'Lobster'), text('c', 'sans-serif')])])
  const scene = { ...film.compositions[0]!, id: 'scene', tracks: [track('s', [text('d', 'Great Vibes')])] }
  const editor = createEditorHistory({ ...film, compositions: [...film.compositions, scene] })
  vi.stubGlobal('window', new EventTarget())
  const warning = vi.spyOn(globalToast, 'warning').mockReturnValue(undefined)
  onTestFinished(followFiles(editor as unknown as EditorContextValue))
  await vi.waitFor(() => expect(warning).toHaveBeenCalled(), { timeout: 5000 })
  expect(warning.mock.lastCall![0]).toContain('statt „Lobster“, „Great Vibes“.')
})

test('who comes back while files are looked at learns of what has changed since that look', async () => {
  await cards.write(CLIP, 'Hochzeit')
  const editor = (await cutFrom(CLIP)) as unknown as EditorContextValue
  const window = new EventTarget()
  vi.stubGlobal('window', window)
  vi.spyOn(globalToast, 'warning').mockReturnValue(undefined)
  const { assetAPI } = globalThis.desktopApi!
  const answered = defer<void>()
  const look = vi.spyOn(assetAPI, 'look').mockImplementationOnce(async (_, mark) => {
    await answered.promise
    return { success: true, mark: mark!, isOther: false }
  })
  onTestFinished(followFiles(editor))
  await vi.waitFor(() => expect(look).toHaveBeenCalled())
  await cards.write(CLIP, 'Taufe', { size: 150_000 })
  window.dispatchEvent(new Event('focus'))
  answered.resolve()
  await vi.waitFor(() => expect(editor.getState().media[0]!.status).toBe('replaced'))
})

test.each([
  ['a card', (name: string) => `Karte/CLIP/${name}`],
  ['the project', (name: string) => `Karte/assets/media/video/copy of ${name}`],
])(
  'who finds one file of %s elsewhere finds the same ones beside it, and no others of their names',
  async (_, place) => {
    const names = ['C0001.MP4', 'C0002.MP4', 'C0003.MP4']
    for (const name of names) await cards.write(place(name), `Hochzeit ${name}`)
    const cut = (await cutFrom(...names.map(place))).getState().media
    const media = cut.map((item, i) => ({ ...item, name: names[i]! }))
    await rm(cards.path('Karte'), { recursive: true })
    await cards.write('Platte/Juni/C0001.MP4', 'Hochzeit C0001.MP4', { day: 5 })
    await cards.write('Platte/Juni/C0002.MP4', 'Hochzeit C0002.MP4', { day: 5 })
    await cards.write('Platte/Juni/C0003.MP4', 'Taufe')
    const api = globalThis.desktopApi!
    const along = await movedAlong(api, media[0]!, cards.path('Platte/Juni/C0001.MP4'), media)
    expect(Object.values(along)).toEqual(
      ['C0001.MP4', 'C0002.MP4'].map((name) => cards.path(`Platte/Juni/${name}`)),
    )
  },
)

test('a new version of a logo leaves it as long as it was; one of a film ends where that does, without a flash behind', () => {
  const points = [0, 1].map((t) => ({ t, v: 1 + t }))
  const curve = { points, easing: 'linear' as const }
  const clips = [
    clip('logo', 0, 5, { type: 'image', mediaId: 'logo' }),
    clip('film', 5, 5, { mediaId: 'film' }),
    clip('later', 10, 2, { mediaId: 'film', inPoint: 6, outPoint: 8 }),
    clip('faster', 12, 2, { mediaId: 'film', outPoint: 5, speed: { mode: 'curve', curve } }),
  ]
  const warn = vi.spyOn(globalToast, 'warning').mockReturnValue(undefined)
  const media = ['logo', 'film'].map((id) => ({ ...medium(id), duration: 3 }))
  const editor = createEditorHistory({ ...project([track('v1', clips)]), media })
  for (const item of media) endClipsWithFile(editor, item)
  expect(layout(editor.getState(), 'v1')).toBe('logo 0–5, film 5–8, later 10–12, faster 12–14')
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('2 Clips gehen weiter'))
})

test('a clip that a locked one behind it keeps as long as it was is not called shorter than before', () => {
  const [tell, warn] = (['info', 'warning'] as const).map((how) =>
    vi.spyOn(globalToast, how).mockReturnValue(undefined),
  )
  const clips = [clip('film', 0, 5, { mediaId: 'film' }), clip('held', 5, 2, { mediaId: 'o', locked: true })]
  const item = { ...medium('film'), duration: 3 }
  const editor = createEditorHistory({ ...project([track('t1', clips)]), media: [item] })
  endClipsWithFile(editor, item)
  expect(layout(editor.getState(), 't1')).toBe('film 0–5, held 5–7')
  expect(tell).not.toHaveBeenCalled()
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('1 Clip geht weiter'))
})

test('a medium that was given another file, and its own one back by undo, is what that says of itself', async () => {
  const old = await cards.write(CLIP, 'Hochzeit')
  const other = await cards.write('Karte/CLIP/C0004.MP4', 'Taufe')
  const onDisk: string[] = []
  const silent = async () => ({ success: false, error: '' })
  const { assetAPI, fs } = globalThis.desktopApi!
  vi.stubGlobal('desktopApi', {
    fs: { ...fs, stat: silent },
    ffmpeg: { missingFrom: silent, getMetadata: silent },
    reverseClip: { process: async () => ({ outputPath: '/p/christening back.mp4' }) },
    assetAPI,
  })
  Object.assign(assetAPI, {
    relink: async (_: string, uuid: string, path: string) => {
      onDisk.push(path)
      const facts = path === old ? { duration: 10, fps: 25 } : { duration: 4, fps: 50, size: 9 }
      const metadata = { uuid, type: 'video', original_path: path, display_path: 'klein.jpg', ...facts }
      return { success: true, metadata }
    },
  })
  const slow = { interpretation: { conformFrameRate: 25 }, interpretedFrom: '/p/a.mp4' }
  const film = { ...medium(CLIP), duration: 10, missingFrom: 9, ...slow }
  const props = { enhancedAudioSrc: '/p/Rede.wav' }
  const played = { mediaId: CLIP, inPoint: 2, outPoint: 10, thumbnail: 'data:wedding', props }
  const clips = [clip('film', 0, 8, played)]
  // The other file ends before these seconds.
  const back = { isReversed: true, reversedSourceIn: 6, reversedSourceOut: 8, inPoint: 6, outPoint: 8 }
  const copy = { reversedMediaPath: '/p/wedding back.mp4' }
  const backwards = [clip('back', 0, 2, { mediaId: CLIP, ...back, ...copy })]
  const tracks = [track('v1', clips), track('v2', backwards)]
  const lapel = { ...medium('lapel'), soundOf: { mediaId: CLIP, title: 'Anstecker' } }
  tracks.push(track('a1', [clip('word', 0, 3, { type: 'audio', mediaId: 'lapel' })], { type: 'audio' }))
  // Made sharper, it doesn't say itself what it was made of.
  tracks.push(track('v3', [clip('fine', 3, 2, { mediaId: 'fine', takeOf: CLIP, takeFrom: 0 })]))
  // A short working file is cut from it again whenever somebody wants that.
  tracks.push(track('v4', [clip('answer', 0, 1, { mediaId: 'short', inPoint: 0.5, outPoint: 1.5 })]))
  const short = { ...medium('short'), source: 'excerpt', excerptOf: CLIP, excerptStartS: 1 }
  const media = [film, lapel, medium('fine'), short]
  const whole = project(tracks)
  const inner = [track('v9', [clip('inside', 0, 1, { mediaId: 'short' })])]
  const nested = { ...whole.compositions[0]!, id: 'nested', tracks: inner }
  const compositions = [...whole.compositions, nested]
  const session = { collaborationConnected: true, collaborators: ['Ada', 'Ben'] }
  const { history } = openEditor('/p', { ...whole, media, compositions, ...session })
  const view = { get: () => ({ currentProjectPath: '/p' }) }
  const editor = { ...history, view } as unknown as EditorContextValue
  const close = followLinks(editor)
  const warn = vi.spyOn(globalToast, 'warning').mockReturnValue(undefined)
  const now = () => {
    const [item] = history.getState().media
    return [
      item!.path,
      item!.duration,
      item!.missingFrom ?? item!.interpretedFrom,
      clipOf(history.getState(), 'film').inPoint,
      clipOf(history.getState(), 'film').props?.enhancedAudioSrc,
      layout(history.getState(), 'v1'),
    ]
  }
  const noteChange = vi.fn()
  vi.stubGlobal('zerquillWindow', { noteChange })
  await relink(editor, film, other)
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('gemacht wurde: „lapel“ und „fine“.'))
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('Die anderen sehen noch die alte Datei'))
  expect(noteChange.mock.calls).toEqual([[other], ['/p/klein.jpg']])
  expect(now()).toEqual([other, 4, undefined, 1, undefined, 'film 0–3'])
  expect(clipOf(history.getState(), 'film').thumbnail).toBeUndefined()
  expect(clipOf(history.getState(), 'answer')).toMatchObject({ mediaId: CLIP, path: other, duration: 1 })
  expect(history.getState().compositions[1]!.tracks[0]!.clips[0]).toMatchObject({
    mediaId: CLIP,
    path: other,
  })
  history.undo()
  await vi.waitFor(() => expect(now()).toEqual([old, 10, '/p/a.mp4', 2, '/p/Rede.wav', 'film 0–8']))
  history.redo()
  await vi.waitFor(() => expect(now()[1]).toBe(4))
  expect(clipOf(history.getState(), 'back')).toMatchObject({
    reversedMediaPath: '/p/christening back.mp4',
    reversedSourceIn: 2,
    inPoint: 2,
    duration: 2,
  })
  expect(onDisk).toEqual([other, old, other])
  // Copied into the project, the other file is not the former one either.
  const gatherMedium = async () => ({ success: true, metadata: { local_path: 'media/C0004.MP4' } })
  const api = { assetAPI, projectAPI: { gatherMedium } } as unknown as DesktopApi
  await gather(api, editor, '/p', history.getState().media[0]!)
  const gathered = '/p/media/C0004.MP4'
  expect(now()[0]).toBe(gathered)
  history.undo()
  await vi.waitFor(() => expect(now().slice(0, 2)).toEqual([old, 10]))
  history.redo()
  await vi.waitFor(() => expect(now().slice(0, 2)).toEqual([gathered, 4]))
  expect(onDisk.slice(3)).toEqual([old, gathered])
  // An older copy of the project, opened next, has its own file.
  close()
  followLinks(editor)
  history.undo()
  expect([now()[0], onDisk.length]).toEqual([old, 5])
})

test('one undo takes back all files that were linked together', async () => {
  const places = [CLIP, 'Karte/CLIP/C0004.MP4']
  for (const place of places) await cards.write(place, place)
  const history = await cutFrom(...places)
  const link = async (_: string, uuid: string, path: string) => ({
    success: true,
    metadata: { uuid, type: 'video', original_path: path },
  })
  Object.assign(globalThis.desktopApi!.assetAPI, { relink: link })
  const view = { get: () => ({ currentProjectPath: '/p' }) }
  const editor = { ...history, view } as unknown as EditorContextValue
  const paths = () => history.getState().media.map(({ path }) => path)
  const [before, moved] = [
    paths(),
    await Promise.all(places.map((place) => cards.write(`neu/${place}`, place))),
  ]
  await Promise.all(history.getState().media.map((item, i) => relink(editor, item, moved[i]!, 'all')))
  expect(paths()).toEqual(moved)
  history.undo()
  expect(paths()).toEqual(before)
})

test('a film plays the file that was chosen, or gone back to, last, also where an earlier one is still read; one that was left stays as it was', async () => {
  await cards.write(CLIP, 'Hochzeit')
  const { history } = openEditor('/p', project([], { media: [{ ...medium(CLIP), type: 'image' }] }))
  const onDisk: string[] = []
  const reading: (() => void)[] = []
  const link = async (_: string, uuid: string, path: string) => {
    await new Promise<void>((resolve) => reading.push(resolve))
    onDisk.push(path)
    return { success: true, metadata: { uuid, type: 'image', original_path: path, duration: path.length } }
  }
  Object.assign(globalThis.desktopApi!.assetAPI, { relink: link })
  Object.assign(globalThis.desktopApi!, {
    ffmpeg: { missingFrom: async () => ({ success: false }) },
    fs: { ...globalThis.desktopApi!.fs, stat: async () => ({ success: false, error: '' }) },
  })
  const view = { get: () => ({ currentProjectPath: '/p' }) }
  const editor = { ...history, view } as unknown as EditorContextValue
  onTestFinished(followLinks(editor))
  /** The later one is read sooner where nothing keeps them in order. */
  const bothRead = () =>
    vi.waitFor(() => {
      reading.pop()?.()
      expect(onDisk).toHaveLength(2)
    })
  const [film] = history.getState().media
  const [wrong, right] = [
    await cards.write('neu/falsch.png', 'Ostern', { day: 3 }),
    await cards.write('neu/gut.png', 'Taufe', { day: 4 }),
  ]
  const linked = [wrong, right].map((path) => relink(editor, film!, path))
  await bothRead()
  await Promise.all(linked)
  const played = () => [history.getState().media[0]!.path, history.getState().media[0]!.duration]
  expect([onDisk.splice(0).at(-1), played()]).toEqual([right, [right, right.length]])
  history.undo()
  history.redo()
  await bothRead()
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect([onDisk, played()]).toEqual([
    [wrong, right],
    [right, right.length],
  ])
  const linking = relink(editor, film!, wrong)
  await vi.waitFor(() => expect(reading).toHaveLength(1))
  currentProject.set(null)
  reading.pop()!()
  await linking
  expect(played()[0]).toBe(right)
})

test('a recording in whose place another file is linked while it grows doesn’t come back', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [source, other] = ['/Karte/Rede.mp4', '/Karte/neu.mp4']
  const film = { ...medium('Rede'), path: '/p/Rede.mp4', original_path: source, isGrowing: true }
  const { history } = openEditor('/p', project([], { media: [film] }))
  const view = { get: () => ({ currentProjectPath: '/p' }) }
  const editor = { ...history, view } as unknown as EditorContextValue
  const sizes = [5, 7, 9]
  const silent = async () => ({ success: false, error: '' })
  const onDisk = vi.fn(async (_: string, uuid: string, path: string) => ({
    success: true,
    metadata: { uuid, type: 'video', original_path: path, duration: 3 },
  }))
  vi.stubGlobal('desktopApi', {
    fs: {
      stat: async (path: string) => ({ success: true, size: (path === source && sizes.shift()) || 9 }),
      copyFile: async () => ({ success: true }),
    },
    ffmpeg: { getMetadata: async () => ({ success: true, duration: 20 }), missingFrom: silent },
    assetAPI: { relink: onDisk, look: silent },
  })
  followRecordings(editor)
  await vi.advanceTimersByTimeAsync(2000)
  await relink(editor, history.getState().media[0]!, other)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(onDisk.mock.calls.map(([, , path]) => path)).toEqual([other])
  expect(history.getState().media[0]).toMatchObject({ path: other, duration: 3, isGrowing: false })
})
