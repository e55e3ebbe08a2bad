import { expect, test, vi } from 'vitest'
import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import { proAttachmentsFrom, proAttachmentsFromChats } from './attachments'
import { fileAt } from './file'
import { answerNewProjectRuns, requestNewProjectRun } from './newProject'
import { requestOpenChatTab, takeOpenChatTabRequest } from './openTab'
import { runTargetFor } from './target'

/**
 * Keeps its entries in a map that is handed out too, so a test can count what is left after a
 * request was taken.
 */
function memory(entries: Record<string, string> = {}) {
  const values = new Map(Object.entries(entries))
  return {
    values,
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  }
}

const style = { kind: 'editing_style', id: 's' }

// The first case needs both paths brought to one form. 25 hours is past the limit of 24, and -1 ms
// is a wish from the future.
test.each([
  ['C:\\film\\', 'C:/film', 0, true],
  ['/a', '/b', 0, false],
  ['/a', '/a', 25 * 3_600_000, false],
  ['/a', '/a', -1, false],
])('a wish to see the chat of %s, met by %s after %i ms: %s', (asked, opened, after, isMet) => {
  const storage = memory()
  requestOpenChatTab(storage, { projectPath: asked, at: 5 })
  const taken = takeOpenChatTabRequest(storage, { projectPath: opened }, 5 + after)
  expect(taken !== null).toBe(isMet)
  // A wish for another project stays for whoever opens that one; an outdated wish is removed
  // although it isn't met.
  expect(storage.values.size).toBe(opened === '/b' ? 1 : 0)
})

test('a chat goes on in its project, a draft in a new one', () => {
  const facts = { chatId: 'c', projectId: 'p', projects: [{ id: 'p', path: '/p' }] }
  expect(runTargetFor(facts)).toEqual({ kind: 'existing', chatId: 'c', projectPath: '/p' })
  expect(runTargetFor({ ...facts, draft: true })).toEqual({ kind: 'new' })
  // With no project in the list, the path comes from the chat's own entry.
  expect(runTargetFor({ ...facts, projects: [], chatList: [{ id: 'c', projectPath: '/q' }] })).toMatchObject({
    projectPath: '/q',
  })
  expect(runTargetFor({ ...facts, projects: [] })).toEqual({ kind: 'new' })
})

test('the last videos of a chat are found again, here or in another chat', () => {
  const request = (...attachments: Partial<StoredAttachment>[]): ChatMessage =>
    ({ id: 'm', role: 'user', text: '', attachments }) as ChatMessage
  const reference = {
    slot: 'reference',
    fileName: 'r.mp4',
    sourcePath: '/r',
    sourceUrl: 'https://x',
  } as const
  const target = { slot: 'target', fileName: 't.mp4', sourcePath: '/t' } as const
  const messages = [request(reference, target), request(target)]
  const found = { reference: { fileName: 'r.mp4', sourcePath: '/r', sourceUrl: 'https://x' } }
  // The second request is newer but has no reference, so the first one is chosen.
  expect(proAttachmentsFrom(messages)).toMatchObject(found)
  // The newest request with a reference decides even when a target has no path; there is no
  // falling back to the complete one before it.
  expect(proAttachmentsFrom([...messages, request(reference, { ...target, sourcePath: null })])).toBeNull()
  expect(proAttachmentsFrom([request(target)])).toMatchObject({ reference: { fileName: 't.mp4' } })
  const saved = { slot: 'reference', fileName: 'Stil', saved: style } as const
  expect(proAttachmentsFrom([request(saved, target)])).toMatchObject({ reference: { saved: style } })
  const list = [{ id: 'a' }, { id: 'b' }, { id: 'c', title: 'Wale' }] as never
  const load = (id: string) => {
    if (id === 'b') throw new Error('broken')
    return messages
  }
  // `a` is skipped and `b` throws while loading, which must not end the search, so `c` is found.
  expect(proAttachmentsFromChats(list, load, { skip: 'a' })?.fromChat).toEqual({ id: 'c', title: 'Wale' })
})

test('a video counts as there when its length is known', async () => {
  const sizeOf = (size: unknown) =>
    vi.stubGlobal('desktopApi', { fs: { stat: async () => ({ success: true, isFile: true, size }) } })
  sizeOf(5e9)
  // The path ends in a slash, so its last part is empty and the default name steps in. The size is
  // beyond 32 bits on purpose.
  expect(await fileAt('/v/', null)).toEqual({ name: 'clip.mp4', path: '/v/', size: 5e9 })
  sizeOf(undefined)
  expect(await fileAt('/v/a.mp4')).toBeNull()
  vi.unstubAllGlobals()
})

test('whoever wants a project of its own hears what came of it', async () => {
  const scope = new EventTarget()
  // The code under test calls these as bare globals. Binding them to one target lets the request
  // and its listener meet.
  for (const name of ['addEventListener', 'removeEventListener', 'dispatchEvent'] as const)
    Object.assign(globalThis, { [name]: scope[name].bind(scope) })
  // Nobody listens yet, so the answer comes from the time limit of 5 ms.
  expect(await requestNewProjectRun({ prompt: 'x' }, 5)).toMatchObject({ ok: false })
  const stop = answerNewProjectRuns(async ({ prompt }) => {
    if (prompt === 'bad') throw new Error('Platte voll')
    return { ok: true, projectName: prompt }
  })
  expect(await requestNewProjectRun({ prompt: 'Logo' })).toEqual({ ok: true, projectName: 'Logo' })
  expect(await requestNewProjectRun({ prompt: 'bad' })).toEqual({ ok: false, error: 'Platte voll' })
  stop()
})
