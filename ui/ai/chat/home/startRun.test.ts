/*
 * Checks where startRunForPrompt runs a request: in the project of its chat, or in a new one made
 * through create. Projects, notifications, create and the run registry are handed in as one
 * object, so most tests read the outcome from its mocks. One test passes the real runRegistry
 * instead, to follow an order through several runs; the background film runner is mocked for it
 * and records the briefs it is given.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { readingIn } from '@/making/chat/reading'
import { getChatRun, pendingAutoOf } from '@/making/chat/records'
import { upsertProjectChatEntry } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { WithoutModel } from '@/making/model'
import { type Runner, runRegistry } from '@/making/runs'
import { currentProject } from '@/making/world/projects'
import { openEditor } from '@/making/world/projects/testing'
import { startRunForPrompt } from './startRun'

vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))
vi.mock('@/ui/ai/backends', () => ({ gatewayBaseUrl: () => 'http://gateway' }))

/**
 * Vitest lifts vi.mock calls above the imports, so what their factories refer to is made in
 * vi.hoisted, which runs just as early.
 */
const orders = vi.hoisted((): object[] => [])
// The rest of the module stays real; the runner is merely called directly, without the undo step
// around it.
vi.mock('@/making/chat/turns', async (original) => ({
  ...(await original<object>()),
  runWithTurnUndo: (run: Parameters<Runner>[0], runner: Runner) => runner(run),
}))
vi.mock('@/making/auto', async (original) => ({
  ...(await original<object>()),
  // The film's project has been moved since it was ordered.
  loadManifest: async (_: unknown, path: string) =>
    path === '/serie/film'
      ? { brief: { prompt: 'Wale', language: 'en', targetSeconds: 20, voiceId: 'anna' } }
      : null,
  // Ends as 'cancelled' at once, which is what leaves an order pending for the next one to take
  // up.
  async runBackgroundAuto({ job, io, brief }: Parameters<Runner>[0]) {
    // push returns the new length, so the runs are called r1, r2 and r3 in the order in which they
    // start.
    io.onRunId?.(`r${orders.push({ ...brief, prompt: job.prompt })}`)
    return { outcome: 'cancelled' }
  },
}))

const PROJECT = '11111111-2222-3333-4444-555555555555'
const NEW = '99999999-2222-3333-4444-555555555555'
/**
 * Never settles, so a test would hang if startRunForPrompt waited for the run instead of handing
 * this promise on.
 */
const finished = new Promise<never>(() => {})

/**
 * By default one project exists and create answers with another id and path, so '/film' and '/neu'
 * tell the two outcomes apart. The fake startRun records its argument and executes nothing.
 */
function surroundings(create = vi.fn(async () => ({ projectId: NEW, projectPath: '/neu', name: 'Wale' }))) {
  return {
    projects: [{ id: PROJECT, name: 'Film', path: '/film' }],
    openProject: vi.fn(),
    notifyError: vi.fn(),
    create,
    registry: { startRun: vi.fn(() => ({ id: 'run', finished })), requestOpen: vi.fn() },
  }
}

beforeEach(() => void stubPageStorage())

test('a request runs in the project of its chat, without opening it', async () => {
  // Ties the chat to its project; the chat's id is the project's id with project_chat_ in front.
  upsertProjectChatEntry({ projectId: PROJECT, projectPath: '/film' })
  const place = surroundings()
  const chatId = `project_chat_${PROJECT}`
  const result = await startRunForPrompt({ prompt: 'Titel', fromChatId: chatId }, place)
  // The same promise that the registry gave must come back in the result.
  expect(result).toEqual({ ok: true, chatId, finished })
  expect(place.registry.startRun).toHaveBeenCalledWith(
    expect.objectContaining({ chatId, projectPath: '/film', projectName: 'Film', userMessage: true }),
  )
  // Neither create nor openProject may have been called.
  expect([place.create, place.openProject].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
})

test('a new chat’s request makes its project; one from outside opens it too', async () => {
  const place = surroundings()
  // Sent from a draft, the request gets a new project, and its chat id changes from the draft's to
  // that of the project.
  const draft = { prompt: 'Wale', fromChatId: 'aichat_1_abc', fromDraft: true }
  expect(await startRunForPrompt(draft, place)).toMatchObject({ ok: true, chatId: `project_chat_${NEW}` })
  expect(place.openProject).not.toHaveBeenCalled()
  // Without fromChatId the request comes from outside the chat, so the new project is opened as
  // well.
  await startRunForPrompt({ prompt: 'Ein Kreis', projectType: 'graphic' }, place)
  expect(place.openProject).toHaveBeenCalledWith('/neu')
})

test('a film that is ordered in a graphic’s chat gets a project of its own', async () => {
  upsertProjectChatEntry({ projectId: PROJECT, projectPath: '/grafik' })
  const place = surroundings()
  const projects = [{ id: PROJECT, name: 'Logo', path: '/grafik', projectType: 'graphic' as const }]
  const fromChatId = `project_chat_${PROJECT}`
  // Both modes start from the same graphic's chat: 'auto' has to move to the new project, while
  // 'standard' stays in /grafik.
  for (const mode of ['auto', 'standard'] as const)
    await startRunForPrompt({ prompt: 'Wale', mode, fromChatId }, { ...place, projects })
  const paths = place.registry.startRun.mock.calls.map((call) => (call as unknown[])[0])
  expect(paths).toMatchObject([{ projectPath: '/neu' }, { projectPath: '/grafik' }])
})

test('a film that is stopped can be changed in its chat, and goes on there', async () => {
  upsertProjectChatEntry({ projectId: PROJECT, projectPath: '/film' })
  const fromChatId = `project_chat_${PROJECT}`
  // The real registry is needed here, since the test looks at what finished runs leave in the
  // chat's record.
  const place = { ...surroundings(), registry: runRegistry }
  // Waiting for finished makes sure that an order's run has ended before the next begins.
  const order = async () =>
    (await startRunForPrompt({ prompt: 'Wale', mode: 'auto', fromChatId }, place)).finished
  await order()
  expect(pendingAutoOf(getChatRun(fromChatId))).toMatchObject({ autoRunId: 'r1', prompt: 'Wale' })
  // The same request again must start a new run that names r1 as the one it replaces.
  await order()
  // With a reference that was forgotten before.
  const reference = { kind: 'video', name: 'Spot.mp4' }
  // Started at the registry directly, under the path where the mocked loadManifest finds a brief:
  // English, 20 seconds, voice anna.
  const again = { kind: 'auto', chatId: fromChatId, projectPath: '/serie/film' } as const
  const reading = readingIn({ want: 'reorder', voice: 'man', spoken: true })
  // The 60 seconds given here are not what the third order is expected to have; the manifest's 20
  // remain, while the reference is taken over.
  const brief = { reference, mix: { sources: [], saved: null }, targetSeconds: 60, reading }
  await runRegistry.startRun({ ...again, prompt: 'Nimm das als Vorlage', brief })!.finished
  // The change is appended to the first request, so the runner sees both.
  const prompt = 'Wale\nÄnderung: Nimm das als Vorlage'
  // The third order shows the merge: language and length come from the manifest and the reference
  // from the change. The wish for a man's voice clears the voiceId, so anna is not kept.
  expect(orders).toMatchObject([
    { prompt: 'Wale' },
    { prompt: 'Wale', replaces: ['r1'] },
    {
      prompt,
      reference,
      language: 'en',
      targetSeconds: 20,
      replaces: ['r2'],
      reading: { voice: 'man', spoken: true },
      voiceId: null,
    },
  ])
  // Cancelled again, the merged order is pending under r3 and could be changed once more.
  expect(pendingAutoOf(getChatRun(fromChatId))).toMatchObject({ autoRunId: 'r3', prompt })
})

// An ordinary error gets a sentence in front that says what failed. The text of WithoutModel is
// already meant for the reader and is passed on as it is.
test.each([
  [new Error('Platte voll'), 'Projekt konnte nicht erstellt werden: Platte voll'],
  [new WithoutModel('Dem KI-Chat fehlt ein Sprachmodell.'), 'Dem KI-Chat fehlt ein Sprachmodell.'],
])('a project that can’t be made is told, and nothing runs: %s', async (failure, error) => {
  const place = surroundings(vi.fn(() => Promise.reject(failure)))
  // No fromChatId, so there is no chat to show the error and notifyError has to.
  const result = await startRunForPrompt({ prompt: 'Wale' }, place)
  expect(result).toEqual({ ok: false, error })
  expect(place.notifyError).toHaveBeenCalledWith(result.error)
  // The chat that it was written in tells it, and nobody else.
  expect(await startRunForPrompt({ prompt: 'Wale', fromChatId: 'aichat_1_abc' }, place)).toEqual(result)
  expect(place.notifyError).toHaveBeenCalledTimes(1)
  expect(place.registry.startRun).not.toHaveBeenCalled()
})

test('a cut whose video is gone by now leaves no empty project', async () => {
  const place = surroundings()
  // A target with a path where no file lies, as after a video was moved or deleted.
  const attachments = [{ slot: 'target' as const, fileName: 'Strand.mp4', sourcePath: '/weg/Strand.mp4' }]
  const request = { prompt: 'Kürzer', mode: 'pro' as const, attachments, fromChatId: 'aichat_1_abc' }
  const error = expect.stringContaining('„Strand.mp4“ liegt nicht mehr')
  expect(await startRunForPrompt(request, place)).toEqual({ ok: false, error })
  // The attachments must be checked before the project is made, or a failed request would leave
  // one behind.
  expect(place.create).not.toHaveBeenCalled()
})

test('another film for the project of its chat has the shape of the one that is there', async () => {
  upsertProjectChatEntry({ projectId: PROJECT, projectPath: '/film' })
  const film = project([track('v', [clip('a', 0, 4)])])
  // Upright on purpose, so that 9:16 can't be mistaken for the landscape shape.
  film.canvasSettings = { ...film.canvasSettings, width: 1080, height: 1920 }
  // Makes the film the open project, whose canvas the new order's ratio is expected to follow:
  // 1080 by 1920 gives 9:16.
  openEditor('/film', film)
  const place = surroundings()
  const fromChatId = `project_chat_${PROJECT}`
  await startRunForPrompt({ prompt: 'Ein Film über Möwen', mode: 'auto', fromChatId }, place)
  expect(place.registry.startRun).toHaveBeenCalledWith(
    expect.objectContaining({ brief: expect.objectContaining({ ratioId: '9:16' }) }),
  )
  // The open project is shared state, so it is set back for the test that follows.
  currentProject.set(null)
})

test('a film that belongs to a series lies in its folder', async () => {
  // The folder counts as chosen because the stored brief lists projectFolder among its chosen
  // fields.
  const projectFolder = { id: 'f', name: 'Krimi', path: '/projekte/Krimi', kind: 'series' }
  localStorage.setItem(
    'videoeditor_auto_brief',
    JSON.stringify({ chosen: { fields: ['projectFolder'] }, projectFolder, ratioId: '9:16' }),
  )
  const place = surroundings()
  await startRunForPrompt({ prompt: 'Folge 2', mode: 'auto' }, place)
  // The second argument is the name; left undefined, it has to be found from the prompt. The
  // folder's path and the shape travel in the options, where the stored 9:16 shows as a width of
  // 1080.
  expect(place.create).toHaveBeenCalledWith(
    'Folge 2',
    undefined,
    expect.objectContaining({
      folderPath: '/projekte/Krimi',
      resolution: expect.objectContaining({ width: 1080 }),
    }),
  )
})
