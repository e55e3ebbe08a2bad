import { beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { type AutoBrief, changeAutoBrief } from '@/making/auto'
import { finishChatRun, getChatRun, patchChatRun, planRunContinue, startChatRun } from '@/making/chat/records'
import { storeChatType, upsertChatMessages } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type { RunnerArguments } from '@/making/runs'
import type { FollowedProject } from '@/making/world/projects'
import { filmTools } from '.'

beforeEach(() => void stubPageStorage())

const TIKTOK = 'Ein Video über Bananen, vertikal für TikTok'
const upright = { width: 1080, height: 1920 }

test.each<[string, string, object, TimelineClip[], string, object?]>([
  ['an empty project', TIKTOK, {}, [], '9:16'],
  ['an empty project, in the same words', TIKTOK, {}, [], '9:16', { prompt: TIKTOK }],
  [
    'an empty project, with no more than its subject',
    'Wie Bananen für 99 Cent zu uns kommen',
    {},
    [],
    '16:9',
  ],
  ['an empty project that is upright', 'Ein Video über Bananen', upright, [], '9:16'],
  ['a project with clips', TIKTOK, {}, [clip('a', 0, 4)], '16:9'],
  ['a project with clips, in its words', TIKTOK, {}, [clip('a', 0, 4)], '16:9', { ratioId: '9:16' }],
])('the assistant orders a film for %s: “%s”', async (_, prompt, shape, clips, ratioId, asked = {}) => {
  const state = project([track('v', clips)])
  Object.assign(state, { canvasSettings: { ...state.canvasSettings, width: 1920, height: 1080, ...shape } })
  const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  const tools = await filmTools(
    { job: { chatId: 'c', prompt }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
    { footage: null, bringsVideos: false, startInNewProject: async () => ({ ok: false }) },
  )
  const generate = tools.find(({ name }) => name === 'generate_video')!
  await generate.run(null as never, { prompt: 'Bananen', ...asked })
  expect(startChild).toHaveBeenCalledWith(
    expect.objectContaining({ prompt, brief: expect.objectContaining({ ratioId }) }),
  )
})

interface Run {
  brief?: object & Pick<AutoBrief, 'replaces'> & { prompt?: string }
}

/** A disk with these runs. */
function filesWith(runs: Record<string, Run>) {
  const idOf = (path: string) => /run_(\w+)\.json$/.exec(path)?.[1] ?? ''
  const fs = {
    exists: async (path: string) => ({ exists: idOf(path) in runs }),
    async readFile(path: string) {
      const run = { version: 1, runId: idOf(path), ...runs[idOf(path)] }
      return { success: true, data: new TextEncoder().encode(JSON.stringify(run)) }
    },
    async writeFile(path: string, data: string) {
      runs[idOf(path)] = JSON.parse(data)
      return { success: true }
    },
    mkdir: async () => ({ success: true }),
    listDir: async () => ({ success: true, entries: [] }),
  }
  vi.stubGlobal('desktopApi', { fs })
  return runs
}

test('who wants to edit videos of their own orders none, however the model takes it', async () => {
  const state = project([])
  const startChild = vi.fn()
  const tools = await filmTools(
    { job: { chatId: 'c', prompt: 'Ich möchte mein Urlaubsvideo schneiden' }, ctl: { startChild } } as never,
    { path: '/film', state: () => state } as never,
    { footage: null, bringsVideos: false, startInNewProject: async () => ({ ok: false }) },
  )
  const generate = tools.find(({ name }) => name === 'generate_video')!
  await expect(generate.run(null as never, { prompt: 'Urlaubsvideo' })).rejects.toThrow('drop the files')
  expect(startChild).not.toHaveBeenCalled()
})

test('who changes the order of a film that was stopped keeps the rest, but for what the form says since', async () => {
  const reference = { kind: 'video', sourcePath: '/stil.mp4' }
  const settled = { styleId: 'anime', reference, ratioId: '9:16', seriesId: 's1' }
  const before = { chosen: { fields: ['styleId'] } }
  const brief = {
    prompt: 'Ein deutscher Film über Wale ab 4,99 €',
    language: 'de',
    targetSeconds: 60,
    ...settled,
    ...before,
  }
  filesWith({ r1: { brief } })
  startChatRun({ chatId: 'd', mode: 'auto', prompt: brief.prompt })
  patchChatRun('d', { autoRunId: 'r1' })
  finishChatRun('d', { status: 'stopped' })
  changeAutoBrief({ targetSeconds: 20, chosen: { fields: ['targetSeconds'] } })
  // The chat was set to ask since.
  storeChatType('d', 'crafting')
  startChatRun({ chatId: 'd', mode: 'standard', prompt: 'Auf Englisch bitte' })
  const state = project([])
  const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  const tools = await filmTools(
    { job: { chatId: 'd', prompt: 'Auf Englisch bitte' }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
    { footage: null, bringsVideos: false, startInNewProject: async () => ({ ok: false }) },
  )
  await tools
    .find(({ name }) => name === 'generate_video')!
    .run(null as never, { prompt: 'Ein deutscher Film über Wale' })
  expect(startChild).toHaveBeenCalledWith(
    expect.objectContaining({
      // Also what the model has left out.
      prompt: 'Ein deutscher Film über Wale ab 4,99 €\nÄnderung: Auf Englisch bitte',
      brief: expect.objectContaining({ ...settled, language: 'en', targetSeconds: 20, crafting: true }),
    }),
  )
  // A series would have its own look otherwise.
  const [[{ brief: order }]] = startChild.mock.calls as unknown as [[{ brief: AutoBrief }]]
  expect(order.chosen?.fields).toContain('styleId')
  vi.unstubAllGlobals()
})

test.each([
  ['Auf Englisch bitte', 'was made', 'done', {}, { action: 'notice' }, ['r1', 'r0']],
  [
    'Kannst du den Film kürzen?',
    'was stopped',
    'stopped',
    { outcome: 'cancelled' },
    { runId: 'r2' },
    ['r1', 'r0'],
  ],
  [
    'Auf Englisch',
    'was declined',
    'done',
    { outcome: 'cancelled', declined: true },
    { runId: 'r2' },
    ['r1', 'r0'],
  ],
  // Another film changes nothing of the one before.
  ['Zwei Schwestern erben eine Bäckerei', 'was made', 'done', {}, { runId: 'r1' }, undefined],
] as const)(
  '“%s” after a film was stopped, and “weiter” when that %s',
  async (prompt, _, status, end, next, replaces) => {
    const brief = { prompt: 'Ein Film über Wale', targetSeconds: 60, replaces: ['r0'] }
    const runs = filesWith({ r1: { brief } })
    const chatId = `after ${prompt}`
    startChatRun({ chatId, mode: 'auto', prompt: 'Ein Film über Wale' })
    patchChatRun(chatId, { autoRunId: 'r1' })
    finishChatRun(chatId, { status: 'stopped' })
    startChatRun({ chatId, mode: 'standard', prompt })
    const startChild = ({ onRunId, brief }: { onRunId(id: string): void; brief: AutoBrief }) => {
      runs.r2 = { brief }
      onRunId('r2')
      return { finished: Promise.resolve({ outcome: 'done', ...end }) }
    }
    const state = project([])
    const tools = await filmTools(
      { job: { chatId, prompt }, ctl: { startChild } } as unknown as RunnerArguments,
      { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
      { footage: null, bringsVideos: false, startInNewProject: async () => ({ ok: false }) },
    )
    const generate = tools.find(({ name }) => name === 'generate_video')!
    await Promise.resolve(generate.run(null as never, { prompt: 'Wale' })).catch(() => {})
    finishChatRun(chatId, { status })
    expect(planRunContinue(getChatRun(chatId))).toMatchObject(next)
    // The film before the changes is not made as well.
    expect(runs.r2?.brief?.replaces).toEqual(replaces)
    vi.unstubAllGlobals()
  },
)

test.each([
  ['right after it was stopped', ['Ein Film über Wale', 'Warum so teuer?'], 'whales', ['r1']],
  ['after an edit of the clips', ['Ein Film über Wale', 'Schneide die Pausen raus'], 'Wale', ['r1']],
  ['of the clips after their edit', ['Ein Film über Wale', 'Schneide die Pausen raus'], 'Strand', undefined],
  [
    'of another story after an edit',
    ['Eine Geschichte über einen Wal', 'Schneide die Pausen raus'],
    'Eine Geschichte über einen Fuchs',
    undefined,
  ],
])('beside clips, what the assistant has made %s is the same film', async (_, said, about, replaces) => {
  const [prompt] = said as [string]
  filesWith({ r1: { brief: { prompt } } })
  const chatId = `beside ${said} ${about}`
  const texts = [...said, 'Auf Englisch bitte']
  upsertChatMessages(
    chatId,
    texts.map((text, at) => ({ id: `${at}`, role: 'user', text })),
  )
  startChatRun({ chatId, mode: 'auto', prompt })
  patchChatRun(chatId, { autoRunId: 'r1' })
  finishChatRun(chatId, { status: 'stopped' })
  startChatRun({ chatId, mode: 'standard', prompt: 'Auf Englisch bitte' })
  const state = project([track('v', [clip('a', 0, 4)])], {
    media: [{ id: 'm', name: 'Strand', type: 'video' }],
  })
  const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  const tools = await filmTools(
    { job: { chatId, prompt: 'Auf Englisch bitte' }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
    { footage: null, bringsVideos: false, startInNewProject: async () => ({ ok: false }) },
  )
  await tools.find(({ name }) => name === 'generate_video')!.run(null as never, { prompt: about })
  const [[{ brief }]] = startChild.mock.calls as unknown as [[{ brief: AutoBrief }]]
  expect(brief.replaces).toEqual(replaces)
  vi.unstubAllGlobals()
})
