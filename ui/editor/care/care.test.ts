/*
 * Checks how the editor looks after a project: when a light copy is made and at which profile, how
 * files are found again, and how options, file facts and key commands are worked out. The suite on
 * light copies runs followProxies on an editing history against a stubbed host: requests and
 * cancels are written to `made`, while events sent through `heard` play the host's answers. Its
 * tests share these values, so `opened` empties `made` and `onDisk` and sets the stubs before
 * following begins. The other tests call functions on small items and compare what comes back.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project, track } from '@/common/editing/testing'
import type { EditorState, MediaItem, TimelineClip } from '@/common/project'
import { externalMedia } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { followProxies, makeProxy, wantedProxy } from './media/autoProxies'
import { checkFiles, lostMedia } from './media/files'
import { movedAlong } from './media/relink'
import {
  dbToVolumePercent,
  estimatedLength,
  findTexts,
  inSequenceOrder,
  PASTE_ATTRIBUTES,
} from './options/rules'
import { bytesText, fileFacts } from './project/facts'
import { commandsOnKeys } from './shortcuts/KeyboardView'

/**
 * The cast lets a test name just the fields that its rule reads; the rest stay undefined and take
 * the defaults of the code under test.
 */
const item = (changes: Partial<MediaItem>) => ({ id: 'm', name: 'm', type: 'video', ...changes }) as MediaItem

// With ingest proxies on, the profile follows the wished share of the height: 1080 at 1/2 is 540,
// above 480, so '720p'; 2160 at 1/2 is 1080, above 720, so '1080p'. At 1/8, 1080 gives 135, which
// would be '480p', but what pages can't play gets at least '720p'. A missing height counts as
// 1080. With ingest proxies off, the profile of the proxy preferences is used.
test.each<[string, Partial<MediaItem>, Partial<EditorState>, string | null]>([
  ['full HD', { width: 1920, height: 1080 }, {}, null],
  ['an upright one', { width: 1080, height: 1920 }, {}, '720p'],
  ['one that pages can’t play', { codec: 'hevc', needsProxy: true, proxyStatus: 'pending' }, {}, '720p'],
  ['4K that has its copy', { width: 3840, height: 2160, proxyPath: '/p' }, {}, null],
  ['any, when all are to have one', {}, { ingestSettings: { proxyEnabled: true } }, '480p'],
  [
    'full HD at half its size',
    { width: 1920, height: 1080 },
    { ingestSettings: { proxyEnabled: true, proxyResolution: '1/2' } },
    '720p',
  ],
  [
    '4K at half its size',
    { width: 3840, height: 2160, needsProxy: true, proxyStatus: 'pending' },
    { ingestSettings: { proxyEnabled: true, proxyResolution: '1/2' } },
    '1080p',
  ],
  [
    'one that pages can’t play, at an eighth',
    { height: 1080, needsProxy: true },
    { ingestSettings: { proxyEnabled: true, proxyResolution: '1/8' } },
    '720p',
  ],
])('a light copy of %s', (_, facts, wishes, profile) => {
  // The wishes are spread last, so a row replaces whole settings of the empty project.
  expect(wantedProxy(item(facts), { ...project([]), ...wishes })).toBe(profile)
})

describe('light copies', () => {
  const file = '/p/a.mov'
  // Needs a copy whatever the settings are, so following starts with one request for it.
  const film = item({ path: file, codec: 'hevc', needsProxy: true, proxyStatus: 'pending' })
  const heard = new EventTarget()
  const noteChange = vi.fn()
  const made: string[] = []
  const onDisk = new Set<string>()
  const QUEUED = { success: true, jobId: 'job' }
  // What `generate` answers; a test that changes it has to put QUEUED back, as the next ones read
  // the same variable.
  let answer: object = QUEUED
  // Builds one of the host's subscribe functions: it passes on the event's detail and returns what
  // ends the subscription, which endingAll needs.
  const on = (name: string) => (listener: (told: object) => void) => {
    const take = ({ detail }: CustomEventInit) => listener(detail)
    heard.addEventListener(name, take)
    return () => heard.removeEventListener(name, take)
  }
  // dispatchEvent calls its listeners before it returns, so the editor has already taken in the
  // news when the next line of a test runs.
  const tell = (name: string, told: object) => heard.dispatchEvent(new CustomEvent(name, { detail: told }))
  const ready = () => tell('completed', { assetUuid: 'm', absProxyPath: '/p/proxies/m.mp4' })

  // Sets up a host and an editor that follows it. The stubs must come first: followProxies reads
  // desktopApi once at its start and does nothing without it.
  function opened(media: MediaItem[]) {
    made.length = 0
    onDisk.clear()
    vi.stubGlobal('zerquillWindow', { noteChange })
    vi.stubGlobal('desktopApi', {
      fs: { exists: async (path: string) => ({ exists: onDisk.has(path) }) },
      assetAPI: { look: async () => ({ success: false }) },
      audioAPI: { onConformProgress: on('conform') },
      proxyAPI: {
        onProgress: on('progress'),
        onCompleted: on('completed'),
        onFailed: on('failed'),
        // push returns the new length, which is at least 1, so the && always goes on to `answer`.
        generate: async (_: string, id: string, __: string, profile: string) =>
          made.push(`${id} ${profile}`) && answer,
        cancel: async (job: string) => void made.push(`no ${job}`),
      },
    })
    onTestFinished(() => void vi.unstubAllGlobals())
    // Without a project path followProxies asks for nothing.
    const view = { get: () => ({ currentProjectPath: '/p' }) }
    const editor = {
      ...createEditorHistory({ ...project([]), media }),
      view,
    } as unknown as EditorContextValue
    onTestFinished(followProxies(editor))
    return editor
  }

  // The original is on disk and the finished copy is not, so checkFiles finds the copy gone and a
  // second request follows. After a failure the id stays among the requested ones, and the same
  // check leaves the count at 2.
  test('one that somebody clears up is made again at once, one that can not be made is not tried on', async () => {
    const editor = opened([film])
    onDisk.add(file)
    expect(made).toHaveLength(1)
    ready()
    await checkFiles(editor)
    expect(made).toHaveLength(2)
    tell('failed', { assetUuid: 'm' })
    await checkFiles(editor)
    expect(made).toHaveLength(2)
  })

  // makeProxy does not ask whether a copy is wanted, so even a medium marked 'ready' gets one:
  // 2160 at 1/2 is 1080, hence '1080p'. The host may report completion before the job's id has
  // been awaited, because makeProxy listens before it asks.
  test('one that somebody asks for is as large as imported ones are to be', async () => {
    const editor = opened([])
    const ingestSettings = { proxyEnabled: true, proxyResolution: '1/2' }
    editor.dispatch({ type: 'SET_INGEST_SETTINGS', payload: ingestSettings })
    const { signal } = new AbortController()
    const large = item({ path: file, height: 2160, proxyStatus: 'ready' })
    const copy = makeProxy(globalThis.desktopApi!, '/p', large, { wishes: editor.getState(), signal })
    ready()
    await copy
    expect(made).toEqual(['m 1080p'])
  })

  // Switching the setting off cancels the job of the HD video alone; the film can't be played
  // without its copy, so its job goes on. Switching it on again asks anew, since giving up also
  // forgets the request.
  test('those that nobody wants any more are not made, unless nothing is seen without them', async () => {
    const editor = opened([film, item({ id: 'hd', path: '/p/b.mp4', height: 1080 })])
    const choose = (proxyEnabled: boolean) =>
      editor.dispatch({ type: 'SET_INGEST_SETTINGS', payload: { proxyEnabled } })
    choose(true)
    // Lets the answers with the job ids arrive; a job that is not noted yet could not be cancelled
    // by the next line.
    await new Promise((resolve) => setTimeout(resolve))
    choose(false)
    choose(true)
    expect(made).toEqual(['m 720p', 'hd 480p', 'no job', 'hd 480p'])
  })

  // Removing the medium cancels its job and takes its id from the requested ones, which is why the
  // undo leads to a new request.
  test('that of a removed medium holds up no others, and is made when the medium comes back', async () => {
    const editor = opened([film])
    await new Promise((resolve) => setTimeout(resolve))
    editor.dispatch({ type: 'REMOVE_MEDIA', payload: 'm' })
    expect(made).toEqual(['m 720p', 'no job'])
    editor.undo()
    expect(made).toEqual(['m 720p', 'no job', 'm 720p'])
  })

  // The two rows fail by different ways, an event from the host or a refusal by `generate`, and
  // both end in a check of the file. As `onDisk` is empty, that marks the film offline.
  test.each([
    ['film', QUEUED],
    ['whole project', { success: false, error: 'ENOENT' }],
  ])('one that could not be made while its %s was away is made when that is back', async (_, says) => {
    answer = says
    onTestFinished(() => void (answer = QUEUED))
    const editor = opened([film])
    if (says === QUEUED) tell('failed', { assetUuid: 'm' })
    await vi.waitFor(() => expect(editor.getState().media).toMatchObject([{ status: 'offline' }]))
    // Still one request: a medium whose file is away is not asked for again until the file is
    // back.
    expect(made).toHaveLength(1)
    onDisk.add(file)
    await checkFiles(editor)
    expect(made).toHaveLength(2)
    expect(noteChange).toHaveBeenCalledWith(file)
  })

  // In the second row the copy is completed while the film is absent from the current state. The
  // path must reach the state that redo brings back, or the film would return without its copy.
  test.each(['before', 'while'])(
    'one that is ready %s its import is undone is there when that is done anew',
    (when) => {
      const history = opened([])
      history.dispatch({ type: 'ADD_MEDIA', payload: film })
      if (when === 'before') ready()
      history.undo()
      if (when === 'while') ready()
      history.redo()
      expect(history.getState().media).toMatchObject([
        { proxyStatus: 'ready', proxyPath: '/p/proxies/m.mp4' },
      ])
      expect(noteChange).toHaveBeenCalledWith('/p/proxies/m.mp4')
    },
  )
})

test('what lies beside the project is outside of it, and what has no file is offline', () => {
  // '/p/Reise2' begins with the text '/p/Reise' but is another folder, so comparing bare prefixes
  // would wrongly count it as inside.
  const media = ['/p/Reise/a.mp4', '/p/Reise2/b.mp4'].map((path, i) => item({ id: `${i}`, path }))
  expect(externalMedia(media, '/p/Reise').map(({ id }) => id)).toEqual(['1'])
  const lost = [item({ path: '/a', status: 'offline' }), item({}), item({ url: 'local-media://a' })]
  expect(lostMedia(lost)).toHaveLength(2)
})

// In the first row '/media/anna' became '/run/bo' while 'STICK/Meer/a.mp4' stayed, so
// '/media/anna/STICK/Ton/b.wav' is looked for at '/run/bo/STICK/Ton/b.wav'. In the last row just
// the file's name changed, which says nothing about the others.
test.each([
  [
    'a stick with another name',
    '/media/anna/STICK/Meer/a.mp4',
    '/run/bo/STICK/Meer/a.mp4',
    ['/run/bo/STICK/Ton/b.wav'],
  ],
  ['a folder that was moved', '/media/anna/STICK/Ton/a.mp4', '/filme/a.mp4', ['/filme/b.wav']],
  [
    'a folder from a computer that writes umlauts otherwise',
    '/media/anna/STICK/Übung/a.mp4'.normalize('NFD'),
    'E:/Übung/a.mp4',
    ['E:/Ton/b.wav', 'E:/Übung/Tür.wav'],
  ],
  ['a file that was renamed', '/media/anna/STICK/Ton/a.mp4', '/media/anna/STICK/Ton/neu.mp4', []],
])('who finds one file of %s finds the others, too', async (_, before, now, expected) => {
  const places = ['/media/anna/STICK/Ton/b.wav', '/media/anna/STICK/Übung/Tür.wav', '/sonst/c.wav']
  // The remembered paths are in decomposed Unicode while `exists` knows the expected ones as
  // written above, so umlauts must be matched across both forms.
  const others = places.map((path) => item({ id: path, path: path.normalize('NFD'), size: 5 }))
  // Size 5 equals that of each remembered file, so the outcome depends on the paths alone.
  const assetAPI = { look: async () => ({ success: true, mark: { size: 5 } }) }
  const fs = { exists: async (path: string) => ({ exists: expected.includes(path) }) }
  const along = await movedAlong({ fs, assetAPI } as never, item({ path: before }), now, others)
  expect(Object.values(along)).toEqual(expected)
})

describe('options of edits', () => {
  // Opacity 100 and rate 1 change nothing about a clip, so neither is offered although both fields
  // are set.
  test('only what the copied clip has can be pasted', () => {
    const clip = {
      props: { posX: 5, opacity: 100 },
      speed: { rate: 1 },
      blendMode: 'screen',
    } as never as TimelineClip
    expect(PASTE_ATTRIBUTES.filter(({ isIn }) => isIn(clip)).map(({ key }) => key)).toEqual([
      'transform',
      'blendMode',
    ])
  })

  test('texts are found as written, or by a pattern', () => {
    const clips = ['a.b', 'axb'].map((text) => ({ id: text, type: 'text', title: text, props: { text } }))
    const markers = [
      { id: 'm', time: 0, label: 'Kapitel a.b' },
      { id: 'unnamed', time: 1 },
    ]
    const state = project([track('Titel', clips as TimelineClip[])], { markers })
    const count = (search: string, useRegex: boolean) =>
      findTexts(state, { search, useRegex, caseSensitive: false }).length
    // As plain text 'A.B' is in one clip and one marker; as a pattern its dot also matches 'axb',
    // making 3. '(' is no valid pattern and finds nothing instead of throwing.
    expect([count('A.B', false), count('A.B', true), count('(', true), count('', true)]).toEqual([2, 3, 0, 0])
    // The marker without a label is not counted, even by a pattern that matches everything.
    expect(count('.*', true)).toBe(3)
    // One clip is one hit, with its title and its text listed as two fields.
    expect(findTexts(state, { search: 'axb', useRegex: false, caseSensitive: true })[0]!.fields).toHaveLength(
      2,
    )
  })

  test('a sequence is ordered and measured', () => {
    const items = [
      item({ id: '0', duration: 10 }),
      item({ id: '1', duration: 5 }),
      item({ id: '2', type: 'image' }),
    ]
    // The marks leave 4 seconds of the first, then come 5 and 3 for the image: 12, less 1 second
    // at each of the two joins, is 10.
    expect(estimatedLength({ sourceMarks: { 0: { in: 3, out: 7 } } }, items, 1)).toBe('0:10')
    // Music lies below the pictures.
    const song = item({ id: 'song', type: 'audio', duration: 14 })
    // 10 + 5 + 3 is 18; the 14 seconds of the song add nothing.
    expect(estimatedLength({ sourceMarks: {} }, [...items, song], 0)).toBe('0:18')
    const ordered = (order: string, sourceMarks = {}) =>
      inSequenceOrder({ sourceMarks }, items, order).map(({ id }) => id)
    // Lengths are 10, 5 and 3, the last for the image. Marks count here as well: 1 to 3 makes the
    // second item 2 seconds long, shorter than the image, and 3 to 7 makes the first 4, between
    // the other two.
    expect(ordered('duration')).toEqual(['2', '1', '0'])
    expect(ordered('duration', { 1: { in: 1, out: 3 } })).toEqual(['1', '2', '0'])
    expect(ordered('durationDesc', { 0: { in: 3, out: 7 } })).toEqual(['1', '0', '2'])
    // 10 to the power of -6/20 is about 0.501.
    expect(dbToVolumePercent(-6)).toBeCloseTo(50.1, 1)
  })
})

test('facts of a file read as people write them', () => {
  const facts = new Map(
    fileFacts(item({ fps: 29.97, size: 1536, path: 'C:\\a\\b.mov', name: '' })).map(([k, v]) => [k, v]),
  )
  expect([facts.get('Datei'), facts.get('Bildrate'), facts.get('Größe')]).toEqual([
    'b.mov',
    '29,97 fps',
    '1.5 KB',
  ])
  // A size of zero is a known size and differs from one that is not known.
  expect([bytesText(0), bytesText(undefined)]).toEqual(['0 B', '—'])
})

test('a key shows its command only while its modifiers are held', () => {
  const shortcuts = { 'file.save': 'Ctrl+S', 'file.saveAs': 'Ctrl+Shift+S', 'edit.cut': 'C' }
  // Both commands on S need modifiers, so with none held the key stays empty.
  expect(commandsOnKeys(shortcuts, null).get('s')).toBeUndefined()
  expect(commandsOnKeys(shortcuts, 'ctrl').get('s')).toBe('file.saveAs')
})
