import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import type { Chat } from '../chat'
import { restoreRunResults } from './restore'

/**
 * Vitest lifts vi.mock above the imports, so the objects its factories return have to be hoisted
 * as well.
 */
const backend = vi.hoisted(() => ({ resolveAutoEditResult: vi.fn(), getProject: vi.fn() }))
const runs = vi.hoisted(() => ({ hasJob: vi.fn(() => false) }))
vi.mock('@/making/editing-backend', () => backend)
vi.mock('@/making/runs', () => ({ runRegistry: runs }))

/**
 * Paths that exist for the stubbed disk; a test may add one while its chat is open.
 */
let files: Set<string>
beforeEach(() => {
  files = new Set(['/p', '/p/film.mp4'])
  vi.stubGlobal('desktopApi', { fs: { exists: async (path: string) => ({ exists: files.has(path) }) } })
  // A new target for each test keeps focus listeners of chats that were not left away from later
  // tests.
  vi.stubGlobal('window', new EventTarget())
  runs.hasJob.mockReturnValue(false)
})

/** A chat from an earlier session with one message. */
function restored(message: object) {
  let messages = [{ id: 'm', restored: true, ...message } as unknown as ChatMessage] as readonly ChatMessage[]
  const chat = {
    state: { get: () => ({ chatId: 'c', messages }) },
    // Each change puts a new array in place, so message() has to be called again to see it.
    changeMessage: (_: string, id: string, change: (message: ChatMessage) => ChatMessage) =>
      void (messages = messages.map((message) => (message.id === id ? change(message) : message))),
  } as unknown as Chat
  const left = new AbortController()
  restoreRunResults(chat, left.signal)
  return { message: () => messages[0], leave: () => left.abort() }
}

const project = { path: '/p', id: '1' }
const pending = { role: 'pro_render_pending', localProject: project }

// With no live job, the path alone decides: /p/film.mp4 is in the set and becomes a film.
// /p/half.mp4 is not, yet its mere presence in the message counts as a cut, hence “unterbrochen”.
test.each([
  [
    'a film that was finished meanwhile',
    { ...pending, outputPath: '/p/film.mp4' },
    { role: 'pro_video', downloadName: 'film.mp4' },
  ],
  [
    'a film that was cut off',
    { ...pending, outputPath: '/p/half.mp4' },
    { role: 'pro_video', videoError: expect.stringMatching(/unterbrochen/) },
  ],
  [
    'a cut that was not in the project yet',
    pending,
    {
      role: 'pro_video',
      isCut: false,
      videoError: expect.stringMatching(/bevor sein Schnitt im Projekt war/),
    },
  ],
  [
    'a cut without its film',
    { ...pending, isCut: true },
    { role: 'pro_video', isCut: true, videoError: expect.stringMatching(/Der Schnitt liegt im Projekt/) },
  ],
  [
    'a film whose project is gone',
    { role: 'pro_video', videoUrl: 'x', localProject: { path: '/weg' } },
    { projectMissing: true },
  ],
])('%s', async (_, message, expected) => {
  const chat = restored(message)
  await vi.waitFor(() => expect(chat.message()).toMatchObject(expected))
})

test('the project of a film that was on a disk which is back can be opened again', async () => {
  const chat = restored({ role: 'pro_video', videoUrl: 'x', localProject: { path: '/weg' } })
  await vi.waitFor(() => expect(chat.message()).toMatchObject({ projectMissing: true }))
  files.add('/weg')
  // Each focus asks the disk afresh, so the path added just before is found and the mark goes.
  window.dispatchEvent(new Event('focus'))
  await vi.waitFor(() => expect(chat.message()).toMatchObject({ projectMissing: false }))
  chat.leave()
})

test('a run that still goes on ends its card itself', async () => {
  runs.hasJob.mockReturnValue(true)
  const chat = restored(pending)
  // Nothing signals that a message was left alone, so the test gives a wrong change time to show.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(chat.message()).toMatchObject(pending)
})

test('a film of the editing backend comes with its project, or says why not; nothing reaches a chat that was left', async () => {
  const film = {
    projectId: '7',
    outputUrl: 'http://film',
    localProject: project,
    materializeError: null,
    downloadName: 'a.mp4',
  }
  backend.resolveAutoEditResult.mockResolvedValueOnce(film)
  const done = restored({ ...pending, autoEditJobId: 'e' })
  await vi.waitFor(() => expect(done.message()).toMatchObject({ role: 'pro_video', ...film }))
  backend.resolveAutoEditResult.mockRejectedValueOnce(new Error('DUZ-Render fehlgeschlagen.'))
  const failed = restored({ ...pending, autoEditJobId: 'e' })
  await vi.waitFor(() =>
    expect(failed.message()).toMatchObject({ role: 'pro_error', message: 'DUZ-Render fehlgeschlagen.' }),
  )

  let finish = (_: object) => {}
  backend.resolveAutoEditResult.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
  const left = restored({ ...pending, autoEditJobId: 'e' })
  // The mock ignores the signal and still delivers its film, so only the check before the message
  // is replaced can hold it back.
  left.leave()
  finish(film)
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(left.message()).toMatchObject(pending)
})
