import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { sharedChange, sharedContent } from '@/common/collaboration'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { type CollaborationServer, startCollaborationServer } from '@/platform/collaboration'
import { type EditorContextValue, PlayheadClock } from '@/ui/editor/state'
import { type CollabConflict, CollaborationService } from './service'
import { CollaborationSession } from './session'

vi.mock('@/ui/shell/toast', () => ({
  globalToast: {
    warning: (text: string) => void warnings.push(text),
    info: (_: string, _duration: number, state: object) => void kept.push(state),
  },
}))
vi.mock('@/ui/projects', () => ({ ownProjectOf: (state: object) => state }))
vi.mock('@/making/chat/turns', () => ({ takeTurnSnapshot: async (state: object) => state }))
const warnings: string[] = []
const kept: object[] = []

/** As a browser has them, and the test can cut them. */
class Socket extends WebSocket {
  static all: Socket[] = []
  constructor(address: string) {
    super(address)
    Socket.all.push(this)
  }
}

let server: CollaborationServer
const sessions: CollaborationSession[] = []
beforeEach(async () => {
  Socket.all = []
  vi.stubGlobal('WebSocket', Socket)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  warnings.length = 0
  kept.length = 0
  server = await startCollaborationServer()
})
afterEach(async () => {
  for (const session of sessions.splice(0)) session.end()
  await server.close()
})

const start = (name: string) =>
  project([track('v', [clip('a', 0, 4), clip('b', 4, 4)])], {
    media: [{ id: 'm', name: 'm', type: 'video', path: `/${name}/Film/assets/m.mp4` }],
  })

async function join(name: string, role: keyof CollaborationServer['pathOf'] = 'editor') {
  const history = createEditorHistory(start(name))
  const editor = {
    ...history,
    playhead: new PlayheadClock({ duration: 8 }),
    saveProject: vi.fn(async () => true),
    setShowEditConflict: vi.fn(),
  } as unknown as EditorContextValue
  const session = new CollaborationSession(editor, `/${name}/Film`, { id: name, name })
  sessions.push(session)
  await session.connect(`ws://127.0.0.1:${server.port}${server.pathOf[role]}`, 'p1')
  await vi.waitFor(() => expect(session.service.getUsers().map(({ id }) => id)).toContain(name), {
    timeout: 60_000,
  })
  return { name, editor, session }
}
type Person = Awaited<ReturnType<typeof join>>

const move = (clipId: string, opacity: number): EditorAction => ({
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId, props: { opacity } },
})
const contentOf = ({ editor, name }: Person) =>
  JSON.parse(JSON.stringify(sharedContent(editor.getState())).replaceAll(`/${name}/`, '/x/'))
const agree = (...people: Person[]) =>
  vi.waitFor(
    () => {
      const [first, ...others] = people.map(contentOf)
      for (const other of others) expect(sharedChange(first, other, '/x/Film')).toBeNull()
    },
    { timeout: 60_000 },
  )
const clips = ({ editor }: Person) => editor.getState().tracks[0]!.clips
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test('who leaves a session hears of no lost connection', async () => {
  const { editor, session } = await join('ada')
  await vi.waitFor(() => expect(editor.getState().collaborationConnected).toBe(true), { timeout: 60_000 })
  session.end()
  await vi.waitFor(() => expect(editor.getState().collaborationConnected).toBe(false), { timeout: 60_000 })
  expect(warnings).toEqual([])
})

test('who is left when the session ends is told so, and waits for no connection', async () => {
  const { editor } = await join('ben')
  await server.close()
  await vi.waitFor(() => expect(kept).toHaveLength(1), { timeout: 60_000 })
  editor.dispatch(move('a', 30))
  expect([editor.getState().collaborationConnected, warnings, Socket.all.length]).toEqual([false, [], 1])
})

test('a cut arrives at once, with its clip ids; undo takes back only the own', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  const cut = performance.now()
  ada.editor.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 2 } } as EditorAction)
  await vi.waitFor(() => expect(clips(ben)).toHaveLength(3), { interval: 5, timeout: 60_000 })
  // The next sign of life would come after ten seconds.
  expect(performance.now() - cut).toBeLessThan(9000)
  await agree(ada, ben)

  ben.editor.dispatch(move('b', 30))
  await agree(ada, ben)
  ada.editor.undo()
  await agree(ada, ben)
  expect(clips(ben).map(({ props }) => props?.opacity)).toEqual([100, 30])
})

const trackN: EditorAction = { type: 'ADD_TRACK', payload: { track: track('n', []), position: 0 } }
const clipOnN = { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'n', clip: clip('new', 0, 2) } } as const
const soundOf = (clipId: string): EditorAction => ({ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } })
const scene: EditorAction = { type: 'CREATE_COMPOSITION', payload: { id: 'c', name: 'Szene' } }
const clipInScene: EditorAction = {
  type: 'IN_COMPOSITION',
  payload: {
    compositionId: 'c',
    action: { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'c-t1', clip: clip('new', 0, 2) } },
  },
}

test.each([
  ['a track', trackN, clipOnN, 'new'],
  ['a sound', soundOf('a'), soundOf('b'), 'b_audio'],
  ['a composition', scene, clipInScene, 'new'],
])('who takes back %s leaves what others have put there since', async (_, own, theirs, left) => {
  const ada = await join('ada')
  const ben = await join('ben')
  ben.editor.dispatch(own)
  await agree(ada, ben)
  ada.editor.dispatch(theirs)
  await agree(ada, ben)
  const ids = ({ editor }: Person) =>
    editor
      .getState()
      .compositions.flatMap(({ tracks }) => tracks.flatMap((on) => on.clips.map(({ id }) => id)))
  await vi.waitFor(() => expect(ids(ben)).toContain(left), { timeout: 60_000 })
  ben.editor.undo()
  await wait(60)
  await agree(ada, ben)
  expect(ids(ada).toSorted()).toEqual(['a', 'b', left])
  ada.editor.undo()
  await wait(60)
  await agree(ada, ben)
  expect(ids(ben)).toEqual(['a', 'b'])
})

test('work of others on a clip stays when its move is taken back, and a clip that they deleted stays away', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  ben.editor.dispatch(trackN)
  await agree(ada, ben)
  for (const clipId of ['a', 'b'])
    ben.editor.dispatch({
      type: 'MOVE_CLIP_BETWEEN_TRACKS',
      payload: { clipId, targetTrackId: 'n', newStart: clipId === 'a' ? 20 : 30 },
    })
  await vi.waitFor(() => expect(clips(ada)).toHaveLength(2), { timeout: 60_000 })
  ada.editor.dispatch(move('a', 40))
  ada.editor.dispatch({ type: 'DELETE_CLIP', payload: { clipId: 'b' } })
  await vi.waitFor(() => expect(clips(ben)).toHaveLength(1), { timeout: 60_000 })
  await agree(ada, ben)
  for (let step = 0; step < 3; step++) ben.editor.undo()
  await vi.waitFor(() => expect(ada.editor.getState().tracks).toHaveLength(1), { timeout: 60_000 })
  await agree(ada, ben)
  expect(clips(ada).map(({ id, start, props }) => [id, start, props?.opacity])).toEqual([['a', 0, 40]])
})

test('who takes back a clip that others have worked on is told so, and can bring it back with their work', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  ben.editor.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 2 } })
  await vi.waitFor(() => expect(clips(ada)).toHaveLength(3), { timeout: 60_000 })
  ada.editor.dispatch(move('a_b', 40))
  await vi.waitFor(() => expect(clips(ben)[1]!.props?.opacity).toBe(40), { timeout: 60_000 })
  ben.editor.undo()
  await vi.waitFor(() => expect(warnings.join()).toContain('„Wiederholen“'), { timeout: 60_000 })
  ben.editor.redo()
  await vi.waitFor(() => expect(clips(ada)[1]!.props?.opacity).toBe(40), { timeout: 60_000 })
})

test('a file that one computer lacks or has elsewhere stays where the others have it', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  const eve = await join('eve', 'viewer')
  const path = '/ada/Film/assets/n.mp4'
  const proxy = { proxyPath: '/ada/Film/cache/n.mp4', proxyStatus: 'ready' } as const
  ada.editor.dispatch({ type: 'ADD_MEDIA', payload: { id: 'n', name: 'n', type: 'video', path, ...proxy } })
  const medium = ({ editor }: Person) => editor.getState().media[1]
  await vi.waitFor(() => expect(medium(ben)?.path).toBe('/ben/Film/assets/n.mp4'), { timeout: 60_000 })
  await vi.waitFor(() => expect(medium(eve)).toBeDefined(), { timeout: 60_000 })
  expect(medium(ben)).not.toHaveProperty('proxyPath')

  // As their windows do when they come to the front.
  for (const { editor } of [ben, eve])
    editor.dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: 'n', updates: { status: 'offline' } } })
  const newPath = '/ben/Downloads/n.mp4'
  ben.editor.dispatch({ type: 'RELINK_MEDIA', payload: { mediaId: 'n', newPath } })
  ben.editor.dispatch(move('b', 30))
  await vi.waitFor(() => expect(clips(ada)[1]!.props?.opacity).toBe(30), { timeout: 60_000 })
  expect(medium(ada)).toEqual({ id: 'n', name: 'n', type: 'video', path, ...proxy })
  ada.editor.dispatch(move('b', 40))
  await vi.waitFor(() => expect(clips(ben)[1]!.props?.opacity).toBe(40), { timeout: 60_000 })
  expect([medium(ben)?.path, warnings, kept]).toEqual([newPath, [], []])

  const anew = { mediaId: 'm', path: '/ada/Film/assets/m 2.mp4' }
  ada.editor.dispatch({ type: 'REPLACE_MEDIA_FILE', payload: anew })
  const first = () => ben.editor.getState().media[0]!.path
  await vi.waitFor(() => expect(first()).toBe('/ben/Film/assets/m 2.mp4'), { timeout: 60_000 })
})

test('what is changed right before leaving still reaches the others', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.dispatch(move('a', 30))
  ada.session.end()
  await vi.waitFor(() => expect(clips(ben)[0]!.props?.opacity).toBe(30), { timeout: 10_000 })
})

test('whoever can not keep their own state, as on a full disk, does not lose it to the common one', async () => {
  const ada = await join('ada')
  ada.editor.dispatch(move('a', 30))
  await vi.waitFor(() => expect(ada.session.service.getVersion()).toBe(1), { timeout: 60_000 })
  const history = createEditorHistory(start('ben'))
  const saveProject = vi.fn(async () => false)
  const editor = { ...history, playhead: new PlayheadClock({ duration: 8 }), saveProject }
  const session = new CollaborationSession(editor as never, '/ben/Film', { id: 'ben', name: 'ben' })
  sessions.push(session)
  await session.connect(`ws://127.0.0.1:${server.port}${server.pathOf.editor}`, 'p1')
  await vi.waitFor(() => expect(warnings).toHaveLength(1), { timeout: 60_000 })
  expect(saveProject).toHaveBeenCalled()
  expect(history.getState().tracks[0]!.clips[0]!.props?.opacity).toBe(100)

  const cem = await join('cem')
  await agree(ada, cem)
  expect(kept, 'who comes with another state can go on with it').toEqual([{ projectPath: '/cem/Film' }])
})

test('edits from all sides, with a broken connection in between, end in one state', async () => {
  const people = [await join('ada'), await join('ben'), await join('cem')]
  let seed = 5
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below
  for (let round = 0; round < 60; round++) {
    const { editor, name } = people[random(3)]!
    const own = editor.getState().tracks[0]!.clips[random(2)]
    const actions = [
      { type: 'ADD_MARKER', payload: { time: round, name } },
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: own?.id, props: { [`by_${name}`]: round } } },
      { type: 'ADD_TRACK', payload: { track: track(`t${round}`, []) } },
    ]
    editor.dispatch(actions[random(3)] as EditorAction)
    if (round === 20) Socket.all[1]!.terminate()
    if (round % 7 === 0) await wait(40)
  }
  await agree(...people)
  const marks = people[0]!.editor.getState().markers
  expect(marks.length).toBeGreaterThan(10)
})

test('whoever holds a clip is left alone, and a role allows what it says', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  const eve = await join('eve', 'viewer')
  ada.editor.dispatch({ type: 'SELECT_CLIP', payload: 'a' })
  await vi.waitFor(() => expect(ben.session.service.isClipLocked('a')).toBe(true), { timeout: 60_000 })
  ben.editor.dispatch(move('a', 10))
  eve.editor.dispatch(move('b', 10))
  await vi.waitFor(() => expect(warnings).toHaveLength(2), { timeout: 60_000 })
  // Whose copy notices first is open.
  expect(warnings.toSorted()).toEqual([
    'Deine Rolle erlaubt diese Änderung nicht.',
    'ada arbeitet gerade an diesem Clip.',
  ])
  await agree(ada, ben, eve)
  expect(clips(eve).map(({ props }) => props?.opacity)).toEqual([100, 100])
  ada.session.end()
  await vi.waitFor(() => expect(ben.session.service.isClipLocked('a')).toBe(false), { timeout: 60_000 })
})

test('whoever looks into a composition takes no markers away from the others, and needs no right to', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  const eve = await join('eve', 'viewer')
  const open: EditorAction = { type: 'OPEN_PRECOMP', payload: { compositionId: 'c' } }
  ada.editor.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'c', name: 'Szene' } })
  ada.editor.dispatch({ type: 'ADD_MARKER', payload: { time: 1, label: 'Kapitel' } })
  await agree(ada, ben, eve)
  for (const { editor } of [ben, eve]) editor.dispatch(open)
  ben.editor.dispatch({ type: 'ADD_MARKER', payload: { time: 2, label: 'innen' } })
  await agree(ada, ben, eve)
  const labels = ({ editor }: Person) => editor.getState().markers.map(({ label }) => label)
  expect([ada, ben, eve].map(labels)).toEqual([['Kapitel'], ['innen'], ['innen']])
  for (const { editor } of [ben, eve]) editor.dispatch({ type: 'CLOSE_PRECOMP' })
  await wait(100)
  expect([[ada, ben, eve].map(labels), warnings]).toEqual([[['Kapitel'], ['Kapitel'], ['Kapitel']], []])
})

test('who comments marks a clip, takes the mark back and holds up nobody', async () => {
  const ada = await join('ada')
  const rita = await join('rita', 'reviewer')
  rita.editor.dispatch({ type: 'SELECT_CLIP', payload: 'a' })
  rita.editor.dispatch({
    type: 'ADD_CLIP_MARKER',
    payload: { clipId: 'a', time: 1, label: 'Kürzer?', color: '' },
  })
  const labels = () => clips(ada)[0]!.markers?.map(({ label }) => label)
  await vi.waitFor(() => expect(labels()).toEqual(['Kürzer?']), { timeout: 60_000 })
  ada.editor.dispatch(move('a', 40))
  await agree(ada, rita)
  rita.editor.undo()
  await vi.waitFor(() => expect(labels() ?? []).toEqual([]), { timeout: 60_000 })
  expect([clips(rita)[0]!.props?.opacity, warnings]).toEqual([40, []])
})

test('who leaves a session is held up by nobody any more', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.dispatch({ type: 'SELECT_CLIP', payload: 'a' })
  await vi.waitFor(() => expect(Object.keys(ben.editor.getState().clipLocks ?? {})).toEqual(['a']), {
    timeout: 60_000,
  })
  ben.session.end()
  expect(ben.editor.getState().clipLocks).toEqual({})
  ben.editor.dispatch(move('a', 35))
  await wait(60)
  expect([clips(ben)[0]!.props?.opacity, warnings]).toEqual([35, []])
})

test.each([
  ['keep-local', 60],
  ['accept-remote', 40],
] as const)('of two edits of one thing at once, %s leaves one', async (choice, opacity) => {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.dispatch(move('a', 40))
  ben.editor.dispatch(move('a', 60))
  const asked = () =>
    [ada, ben].find(({ editor }) => vi.mocked(editor.setShowEditConflict).mock.calls.length > 0)
  await vi.waitFor(() => expect(asked()).toBeDefined(), { timeout: 60_000 })
  const loser = asked()!
  const conflict = loser.editor.getState().conflictInfo as CollabConflict
  expect(conflict.remoteOperation.type).toBe('UPDATE_CLIP_PROPS')
  loser.session.resolve(choice)
  await agree(ada, ben)
  const wanted = loser === ben ? opacity : 100 - opacity
  expect(clips(ada)[0]!.props?.opacity).toBe(wanted)
})

test('an edit made just before another one arrives does not overwrite it unasked', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  Socket.all[1]!.pause()
  ada.editor.dispatch(move('a', 40))
  await vi.waitFor(() => expect(ada.session.service.getVersion()).toBe(1), { timeout: 60_000 })
  ben.editor.dispatch(move('a', 60))
  Socket.all[1]!.resume()
  await vi.waitFor(() => expect(ben.editor.setShowEditConflict).toHaveBeenCalled(), { timeout: 60_000 })
  expect(clips(ada)[0]!.props?.opacity).toBe(40)
})

test.each([
  ['keep-local', 70],
  ['accept-remote', 40],
] as const)('one answer counts for all edits that came too late (%s)', async (choice, opacity) => {
  const ada = await join('ada')
  const ben = await join('ben')
  Socket.all[1]!.pause()
  ada.editor.dispatch(move('a', 40))
  await vi.waitFor(() => expect(ada.session.service.getVersion()).toBe(1), { timeout: 60_000 })
  ben.editor.dispatch(move('a', 60))
  await wait(60)
  ben.editor.dispatch(move('a', 70))
  await wait(60)
  Socket.all[1]!.resume()
  await vi.waitFor(() => expect(ben.editor.setShowEditConflict).toHaveBeenCalledTimes(2), { timeout: 60_000 })
  ben.session.resolve(choice)
  await agree(ada, ben)
  expect(clips(ada)[0]!.props?.opacity).toBe(opacity)
})

/** Until sockets are as before. */
async function leaveNetwork({ session }: Person) {
  class Away extends Socket {
    constructor() {
      super('ws://127.0.0.1:1')
    }
  }
  vi.stubGlobal('WebSocket', Away)
  Socket.all[1]!.terminate()
  await vi.waitFor(() => expect(session.service.isConnected()).toBe(false), { timeout: 60_000 })
}

test.each([
  ['changes', move('a', 60)],
  ['deletes', { type: 'DELETE_CLIP', payload: { clipId: 'a' } } as EditorAction],
])('who %s a clip on the train takes no work on it away from the others', async (_, action) => {
  const ada = await join('ada')
  const ben = await join('ben')
  await leaveNetwork(ben)
  ben.editor.dispatch(action)
  await wait(60)
  ben.editor.dispatch(move('b', 30))
  ada.editor.dispatch(move('a', 40))
  await vi.waitFor(() => expect(ada.session.service.getVersion()).toBe(1), { timeout: 60_000 })
  vi.stubGlobal('WebSocket', Socket)
  await vi.waitFor(() => expect(clips(ada)[1]!.props?.opacity).toBe(30), { timeout: 60_000 })
  await agree(ada, ben)
  expect(clips(ben).map(({ props }) => props?.opacity)).toEqual([40, 30])
  expect(ben.editor.saveProject).toHaveBeenCalled()
  expect(warnings.at(-1)).toContain('Sicherung')
})

test('what is changed at the moment when the connection comes back does not overwrite unseen work', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  await leaveNetwork(ben)
  ada.editor.dispatch(move('a', 40))
  await vi.waitFor(() => expect(ada.session.service.getVersion()).toBe(1), { timeout: 60_000 })
  const stop = ben.editor.subscribe(() => {
    if (!ben.editor.getState().collaborationConnected) return
    stop()
    ben.editor.dispatch(move('a', 60))
  })
  vi.stubGlobal('WebSocket', Socket)
  await vi.waitFor(() => expect(warnings.at(-1)).toContain('Sicherung'), { timeout: 60_000 })
  await agree(ada, ben)
  expect([ada, ben].map((person) => clips(person)[0]!.props?.opacity)).toEqual([40, 40])
})

const addTrack: EditorAction = { type: 'ADD_TRACK', payload: { track: track('w', []) } } as never
const removeTrack = (trackId: string): EditorAction => ({ type: 'DELETE_TRACK', payload: { trackId } })
const addClip = { type: 'ADD_CLIP', payload: { trackId: 'w', clip: clip('c', 0, 2) } } as never

test.each([
  ['an edited clip', removeTrack('v'), move('a', 40)],
  ['a new clip', removeTrack('w'), addClip],
])('a track that is removed on the train takes no work of others along: %s', async (_, away, here) => {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.dispatch(addTrack)
  await agree(ada, ben)
  await leaveNetwork(ben)
  ben.editor.dispatch(away)
  await wait(60)
  ada.editor.dispatch(here)
  await wait(60)
  const wanted = contentOf(ada)
  vi.stubGlobal('WebSocket', Socket)
  await vi.waitFor(() => expect(warnings.at(-1)).toContain('Sicherung'), { timeout: 60_000 })
  await agree(ada, ben)
  expect(contentOf(ada)).toEqual(wanted)
})

test('a track with a clip that somebody else holds stays', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.dispatch({ type: 'SELECT_CLIP', payload: 'a' })
  await vi.waitFor(() => expect(ben.session.service.isClipLocked('a')).toBe(true), { timeout: 60_000 })
  ben.editor.dispatch(removeTrack('v'))
  await vi.waitFor(() => expect(warnings).toEqual(['ada arbeitet gerade an diesem Clip.']))
  await agree(ada, ben)
  expect(clips(ada)).toHaveLength(2)
})

test('too much work made offline gives way to the common state, and is kept as a version', async () => {
  const ada = await join('ada')
  const ben = await join('ben')
  Socket.all[1]!.terminate()
  await vi.waitFor(() => expect(ben.session.service.isConnected()).toBe(false), { timeout: 60_000 })
  for (let count = 0; count < 501; count++) ben.session.service.sendOperation('X', {})
  ben.editor.dispatch(move('a', 10))
  ada.editor.dispatch(move('b', 20))
  await vi.waitFor(() => expect(warnings.join()).toContain('zu viele Änderungen'), { timeout: 60_000 })
  await agree(ada, ben)
  expect(clips(ben).map(({ props }) => props?.opacity)).toEqual([100, 20])
  expect(ben.editor.saveProject).toHaveBeenCalled()
})

test('a computer that does not answer is given up', async () => {
  vi.useFakeTimers()
  class Silent {
    onerror?: () => void
    close = () => this.onerror?.()
  }
  vi.stubGlobal('WebSocket', Silent)
  const service = new CollaborationService('ada', 'Ada')
  const refused = expect(service.connect('ws://away', 'p1')).rejects.toThrow('failed')
  await vi.advanceTimersByTimeAsync(20_000)
  await refused
  vi.useRealTimers()
})
