import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { StoredAttachment } from '@/making/chat/messages'
import { readingModel } from '@/making/chat/reading/testing'
import { finishChatRun, startChatRun } from '@/making/chat/records'
import { projectChatId } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { type RunnerArguments, runRegistry } from '@/making/runs'
import { currentProject } from '@/making/world/projects'
import { openEditor } from '@/making/world/projects/testing'
import { createChat } from './chat'
import { forgetRoom } from './room'
import { createSender } from './send'

const gateway = vi.hoisted(() => ({ url: 'http://gateway' }))
vi.mock('@/ui/ai/backends', () => ({ gatewayBaseUrl: () => gateway.url }))
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

const path = '/projects/film'
const pinnedChatId = projectChatId('12345678-2222-3333-4444-555555555555')!
const target = (name: string, more = {}): StoredAttachment => ({
  slot: 'target',
  fileName: name,
  sourcePath: `/v/${name}`,
  ...more,
})

let started: RunnerArguments[] = []
beforeEach(() => {
  stubPageStorage()
  started = []
  for (const kind of ['pro', 'standard'] as const)
    runRegistry.setRunner(kind, async (run) => {
      started.push(run)
      return { outcome: 'done' }
    })
  const stat = async (at: string) => ({ success: !at.includes('weg'), isFile: true, size: 5e9 })
  vi.stubGlobal('desktopApi', { fs: { stat } })
})
afterEach(() => {
  forgetRoom(pinnedChatId)
  currentProject.set(null)
  vi.unstubAllGlobals()
})

function open(clips = [clip('a', 0, 4)]) {
  const inputs = { pinnedChatId, agent: openEditor(path, project([track('v', clips)])).open }
  const chat = createChat(() => inputs)
  return { chat, ...createSender(chat, () => inputs) }
}

test('videos that come with a request are cut by the gateway, however large they are', async () => {
  const { sendPrompt } = open()
  const link = { sourceUrl: 'https://film.example' }
  await sendPrompt('Schneide das', false, { attachments: [target('a.mp4', link), target('a.mp4')] })
  const file = { name: 'a.mp4', path: '/v/a.mp4', size: 5e9 }
  expect(started[0]!.job).toMatchObject({ kind: 'pro', projectPath: path })
  expect(started[0]!.turn).toMatchObject({
    text: 'Schneide das',
    // Without an example the first video is its own.
    proRefFile: file,
    isOwnReference: true,
    proTargetFiles: [file, file],
    uploadNames: ['a.mp4', 'a #2.mp4'],
    sourceUrls: { reference: 'https://film.example', targets: ['https://film.example', null] },
    existingProject: { projectPath: path, fresh: false, live: expect.objectContaining({ path }) },
    saved: null,
    auto: true,
  })
})

test('a saved style needs no video; a video that is gone stops the request before anything runs', async () => {
  const { chat, sendPrompt } = open()
  const style = { id: 's', kind: 'editing_style', name: 'Ruhig' }
  const reference = { slot: 'reference', fileName: 'Ruhig', sourcePath: null, saved: style } as const
  await sendPrompt('So wie das', false, { attachments: [reference, target('a.mp4')] })
  expect(started[0]!.turn).toMatchObject({
    proRefFile: null,
    saved: { reference: style, replayPlanId: null },
  })
  await sendPrompt('Noch einmal', false, { attachments: [reference, target('weg.mp4')] })
  expect(started).toHaveLength(1)
  const { error, returnedPrompt, attachments } = chat.state.get()
  expect([error, returnedPrompt, attachments[0]?.saved, attachments.length]).toEqual([
    expect.stringContaining('„weg.mp4“ liegt nicht mehr'),
    'Noch einmal',
    style,
    2,
  ])
})

test('the videos of a saved plan whose example was taken away are cut anew', async () => {
  const saved = { id: 'p', kind: 'plan_target', name: 'Plan', index: 1, of: 1 }
  await open().sendPrompt('Schneide das', false, { attachments: [target('a.mp4', { saved })] })
  expect(started[0]!.turn).toMatchObject({ saved: { reference: null, targets: [saved], replayPlanId: null } })
})

test.each([
  ['Lieber nur 10 Sekunden', 'reorder', 0, 'pro', 'Schneide das\nÄnderung: Lieber nur 10 Sekunden'],
  ['Lieber nur 10 Sekunden', 'reorder', 1, 'standard', 'Lieber nur 10 Sekunden'],
  ['Doch lieber nicht', 'talk', 0, 'standard', 'Doch lieber nicht'],
  ['Warum dauert das 30 Sekunden?', 'talk', 0, 'standard', 'Warum dauert das 30 Sekunden?'],
  ['Leg sie hintereinander', 'edit', 0, 'standard', 'Leg sie hintereinander'],
] as const)('“%s” (%s) after a cut was stopped, beside %i clips', async (text, want, count, kind, prompt) => {
  const fs = { ...desktopApi!.fs, exists: async () => ({ exists: true }) }
  vi.stubGlobal('desktopApi', { fs, qwen: readingModel(() => ({ want })) })
  const { chat, sendPrompt } = open([clip('a', 0, 4)].slice(0, count))
  const attachments = [target('a.mp4')]
  chat.say(pinnedChatId, { id: 'm', role: 'user', text: 'Schneide das', attachments })
  startChatRun({ chatId: pinnedChatId, mode: 'pro', prompt: 'Schneide das', projectPath: path })
  finishChatRun(pinnedChatId, { status: 'stopped' })
  await sendPrompt(text)
  expect(started.map(({ job }) => [job.kind, job.prompt])).toEqual([[kind, prompt]])
  expect(chat.state.get().messages).toContainEqual(expect.objectContaining({ role: 'user', text }))
})

test('without a gateway the assistant gets the videos', async () => {
  gateway.url = ''
  await open().sendPrompt('Schneide das', false, { attachments: [target('a.mp4')] })
  expect(started[0]!.job.kind).toBe('standard')
})
