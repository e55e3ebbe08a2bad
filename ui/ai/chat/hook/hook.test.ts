/*
 * Drives the chat as its user would, with prompts, clicks and changes of chat, and looks at what
 * reaches the runners, the queue, the stored messages and the project. open joins a chat with its
 * sender and the draining of its queue; editorChat adds an open editor, a project's chat and
 * runners that hold each run until the test lets it go. That way a test can send more while a run
 * is under way. Page storage and the desktop API are stubbed anew before each test, but the run
 * registry is not reset here, so tests let go of the runs they hold and use new chat ids.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { AgentPlan } from '@/making/agent'
import { runScript } from '@/making/agent/testing'
import { readingModel } from '@/making/chat/reading/testing'
import { finishChatRun, getChatRun, startChatRun } from '@/making/chat/records'
import { applyPlanOnDisk } from '@/making/chat/standard'
import {
  loadChatMessages,
  projectChatId,
  upsertChatListEntry,
  upsertChatMessages,
} from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { turnChangesCard } from '@/making/chat/turns'
import { type Runner, runRegistry } from '@/making/runs'
import { currentProject, loadProjectState } from '@/making/world/projects'
import { openEditor, projectInMemory } from '@/making/world/projects/testing'
import { queuedChatMessages } from '../queue'
import { createChat } from './chat'
import { drainQueue } from './drain'
import { createSender } from './send'
import { decidePlan } from './standard'
import type { AIChatInputs, HandoffResult } from './types'

const toasts = vi.hoisted(() => ({ info: vi.fn(), error: vi.fn(), success: vi.fn() }))
vi.mock('@/ui/shell/toast', () => ({ globalToast: toasts }))
vi.mock('@/making/generation', () => ({ clearCardForQwenIfIdle: async () => false }))

const path = '/projects/film'
/**
 * The second track starts empty, so a clip on it later shows whether a step is in the project or
 * was taken back.
 */
const start = () => project([track('v', [clip('a', 0, 4)]), track('w', [])])
let projects = 0
/**
 * The counter goes on across tests: the first id starts with 00000001, the next with 00000002, so
 * no two tests share a project's chat.
 */
const newProject = () => `${String(++projects).padStart(8, '0')}-2222-3333-4444-555555555555`

/**
 * What open has to undo after a test: the mounting of the chat and the draining of its queue.
 * afterEach empties the list as it goes, so nothing is ended twice.
 */
const ends: (() => void)[] = []
/** What a language model reads in some of these messages. */
const READ: Readonly<Record<string, object>> = {
  'Mach den Titel größer': { want: 'edit' },
  'Danach den Titel größer': { want: 'edit', when: 'later' },
  'Der Titel soll größer sein': { want: 'edit' },
  'Die Musik leiser': { want: 'edit' },
  'Auf Englisch bitte': { want: 'reorder', language: 'en' },
  'Mach den Film 20 Sekunden lang': { want: 'reorder', seconds: 20 },
  'Mia soll rote Haare haben': { want: 'reorder' },
}

beforeEach(() => {
  stubPageStorage()
  // Texts missing from READ count as a film when they contain “Film” and as talk otherwise. “Mach
  // den Film 20 Sekunden lang” contains it too, but its entry in READ comes first and makes it a
  // reorder.
  const qwen = readingModel(
    (message) => READ[message] ?? { want: message.includes('Film') ? 'film' : 'talk', about: message },
  )
  vi.stubGlobal('desktopApi', { qwen })
})
afterEach(() => {
  for (const end of ends.splice(0)) end()
  currentProject.set(null)
})

function open(inputs: AIChatInputs) {
  const chat = createChat(() => inputs)
  const sender = createSender(chat, () => inputs)
  ends.push(chat.mount(), drainQueue(chat, sender))
  const texts = () =>
    chat.state.get().messages.flatMap((message) => ('text' in message ? [message.text] : []))
  return { chat, texts, ...sender }
}

/** An editor with its chat; runs last until they are told to end. */
function editorChat() {
  const agent = openEditor(path, start()).open
  const pinnedChatId = projectChatId(newProject())!
  const asked: string[] = []
  const finish: (() => void)[] = []
  // Notes the prompt and then stays open. It doesn't listen for a cancel, so even the run of a
  // deleted chat keeps its place in finish until end() is called for it.
  const runner: Runner = ({ job }) => {
    asked.push(job.prompt)
    return new Promise((done) => finish.push(() => done({ outcome: 'done' })))
  }
  // Both kinds share one runner, so asked lists the prompts in the order they started, whichever
  // kind they were.
  runRegistry.setRunner('standard', runner)
  runRegistry.setRunner('auto', runner)
  // end() lets go of the run that has been held longest, and throws when none is held.
  return { ...open({ pinnedChatId, agent }), pinnedChatId, asked, end: () => finish.shift()!() }
}

test('requests wait for the one that runs and come in their order', async () => {
  const { sendPrompt, asked, end, pinnedChatId } = editorChat()
  // Not awaited, because the run is held until end() below; the test waits for the prompt to reach
  // the runner instead.
  void sendPrompt('eins')
  await vi.waitFor(() => expect(asked).toEqual(['eins']), { timeout: 60_000 })
  await sendPrompt('zwei')
  await sendPrompt('drei')
  expect(queuedChatMessages(pinnedChatId).map(({ text }) => text)).toEqual(['zwei', 'drei'])
  end()
  await vi.waitFor(() => expect(asked).toEqual(['eins', 'zwei']), { timeout: 60_000 })
  end()
  await vi.waitFor(() => expect(asked).toEqual(['eins', 'zwei', 'drei']), { timeout: 60_000 })
  end()
})

test('a deleted chat takes along what waits in it, and the next request there begins anew', async () => {
  const { chat, sendPrompt, asked, end, pinnedChatId } = editorChat()
  void sendPrompt('eins')
  await vi.waitFor(() => expect(asked).toEqual(['eins']), { timeout: 60_000 })
  // A record of the run is put in by hand, so that the check for null after the deletion has
  // something that could have stayed.
  startChatRun({ chatId: pinnedChatId, mode: 'standard', prompt: 'eins' })
  await sendPrompt('zwei')
  chat.deleteChat(pinnedChatId)
  expect(getChatRun(pinnedChatId)).toBeNull()
  void sendPrompt('drei')
  await vi.waitFor(() => expect(asked).toEqual(['eins', 'drei']), { timeout: 60_000 })
  // Two runs are still held: the first call lets go of “eins”, whose chat was deleted under it,
  // the second of “drei”.
  end()
  end()
})

test('an editor that shows the chat of another project has its own one back once that is deleted', () => {
  const { chat, pinnedChatId } = editorChat()
  const other = projectChatId(newProject())!
  chat.openChat(other)
  chat.deleteChat(other)
  expect(chat.state.get().chatId).toBe(pinnedChatId)
})

test('what is to change in a film that is being made waits as a change, and orders no other film', async () => {
  const { chat, sendPrompt, asked, end, pinnedChatId } = editorChat()
  chat.setAiVideos(true)
  void sendPrompt('Ein Film über Wale')
  await vi.waitFor(() => expect(asked).toHaveLength(1), { timeout: 60_000 })
  await sendPrompt('Mach den Titel größer')
  await sendPrompt('Ein Film über Möwen')
  // The title change is bound to the result of the running film; the second film is a request of
  // its own and merely waits its turn.
  expect(queuedChatMessages(pinnedChatId).map(({ opts }) => opts.forResult)).toEqual([true, false])
  // Each end() may start just one more: two prompts after the first, three after the second. The
  // last run is let go after the loop.
  for (const count of [2, 3]) {
    end()
    await vi.waitFor(() => expect(asked).toHaveLength(count), { timeout: 60_000 })
  }
  end()
})

test('what is to change in a film waits while that is stopped, and holds nothing else up, until it is made', async () => {
  const { chat, sendPrompt, asked, end, pinnedChatId } = editorChat()
  let made = () => {}
  // Replaces only the auto runner of editorChat, so from here on asked holds just what the
  // standard runner gets, and the films don't appear in it.
  runRegistry.setRunner('auto', async ({ job: { chatId, prompt }, io, ctl }) => {
    startChatRun({ chatId, mode: 'auto', prompt })
    io.pushMessage({ id: io.nextMsgId(), role: 'auto_step', phase: 'video', status: 'running' })
    await new Promise<void>((done) => {
      made = done
      // A cancel has to end the promise too, or the stopped film would never finish and the wait
      // for it below would hang.
      ctl.cancelled.addEventListener('abort', () => done())
    })
    finishChatRun(chatId, { status: ctl.isCancelled() ? 'stopped' : 'done' })
    return { outcome: ctl.isCancelled() ? 'cancelled' : 'done' }
  })
  // The step card is written by the runner itself, so seeing it last in the chat means that the
  // film is under way.
  const isMade = () =>
    vi.waitFor(() => expect(loadChatMessages(pinnedChatId).at(-1)?.role).toBe('auto_step'), {
      timeout: 60_000,
    })
  chat.setAiVideos(true)
  const first = sendPrompt('Ein Film über Wale')
  await isMade()
  const others = ['/undo', 'Was kostet das?', 'Auf Englisch bitte', 'Mach den Film 20 Sekunden lang']
  const again = 'Der Titel soll größer sein'
  // The two changes to the film are sent first, yet after the stop the others overtake them. Had a
  // change held its place in the line, none of the others would get through.
  for (const text of ['Die Musik leiser', again, ...others]) await sendPrompt(text)
  runRegistry.cancel(runRegistry.activeRunForChat(pinnedChatId)!.id)
  await first
  // The slices leave out “/undo”, which comes first but never reaches a runner. So count 1 expects
  // only “Was kostet das?”, and count 3 all three prompts after “/undo”.
  for (const count of [1, 2, 3]) {
    await vi.waitFor(() => expect(asked).toEqual(others.slice(1, count + 1)), { timeout: 60_000 })
    end()
  }
  const isOver = () =>
    vi.waitFor(() => expect(runRegistry.hasActiveRun(pinnedChatId)).toBe(false), { timeout: 60_000 })
  await isOver()
  // The same words again, now with no film under way, run at once. The copy that was waiting goes
  // with them: during the next film only “Die Musik leiser” is left in the queue.
  void sendPrompt(again)
  await vi.waitFor(() => expect(asked.at(-1)).toBe(again), { timeout: 60_000 })
  end()
  await isOver()
  const film = sendPrompt('Ein Film über Wale')
  await isMade()
  expect(queuedChatMessages(pinnedChatId).map(({ text }) => text)).toEqual(['Die Musik leiser'])
  // Only a film that is really finished, not the stopped one before it, releases the change that
  // waited for it.
  made()
  await film
  await vi.waitFor(() => expect(asked.at(-1)).toBe('Die Musik leiser'), { timeout: 60_000 })
  end()
})

test.each(['KI-Videos', 'Advanced AI'])(
  'what is written to a film of “%s” that waits for its release comes back, with the way to say it',
  async (kind) => {
    const { chat, sendPrompt, pinnedChatId } = editorChat()
    let review: Promise<unknown> | undefined
    runRegistry.setRunner('auto', async ({ io }) => {
      // The promise is kept before it is awaited, so the test can tell that the run has come to
      // its review.
      review = io.awaitReview({ items: [] })
      await review
      return { outcome: 'done' }
    })
    if (kind === 'KI-Videos') chat.setAiVideos(true)
    else chat.setChatType('advanced_ai')
    const film = sendPrompt('Ein Film über Mia')
    await vi.waitFor(() => expect(review).toBeDefined(), { timeout: 60_000 })
    await sendPrompt('Mia soll rote Haare haben')
    // The request isn't queued here: it is handed back as returnedPrompt, along with an error that
    // names the release the film waits for.
    expect(chat.state.get()).toMatchObject({
      error: expect.stringContaining('wartet auf deine Freigabe'),
      returnedPrompt: 'Mia soll rote Haare haben',
    })
    // Without an answer the run would stay at its review, and the wait for the film would not end.
    runRegistry.answerReview(runRegistry.activeRunForChat(pinnedChatId)!.id, { approved: true })
    await film
  },
)

test('requests of one chat don’t wait for the work of another', async () => {
  // Runs are kept by prompt and not in a line, since the test has to end one particular run while
  // another goes on.
  const ends = new Map<string, () => void>()
  runRegistry.setRunner(
    'standard',
    ({ job }) => new Promise((done) => ends.set(job.prompt, () => done({ outcome: 'done' }))),
  )
  const runs = (prompt: string) =>
    vi.waitFor(() => expect([...ends.keys()]).toContain(prompt), { timeout: 60_000 })
  const { chat, sendPrompt } = open({ agent: openEditor(path, start()).open })
  // A2 is still held when the loop comes to B, so B1 can start only if chats don't wait for each
  // other. Within a chat the second request still comes after the first has ended.
  for (const letter of ['A', 'B']) {
    chat.openChat(projectChatId(newProject())!)
    void sendPrompt(`${letter}1`)
    await runs(`${letter}1`)
    await sendPrompt(`${letter}2`)
    ends.get(`${letter}1`)!()
    await runs(`${letter}2`)
  }
  // This also calls the ends of A1 and B1 again, which does nothing, as a settled promise stays as
  // it is.
  for (const end of ends.values()) end()
})

test('while a run waits for an answer a new request goes at once, but nothing that was meant for its result', async () => {
  const { sendPrompt, asked, end, pinnedChatId } = editorChat()
  let answer: Promise<unknown> | undefined
  runRegistry.setRunner('auto', async ({ io }) => {
    // The pause lets the next request arrive while the run is still working; only after that does
    // it stop for its review.
    await new Promise((done) => setTimeout(done, 20))
    answer = io.awaitReview({ items: [] })
    await answer
    return { outcome: 'done' }
  })
  const auto = runRegistry.startRun({
    kind: 'auto',
    chatId: pinnedChatId,
    projectPath: path,
    prompt: 'Film',
  })!
  await sendPrompt('Danach den Titel größer')
  await vi.waitFor(() => expect(answer).toBeDefined(), { timeout: 60_000 })
  // The run waits for its answer by now, yet the request meant for its result has not started.
  expect(asked).toEqual([])
  void sendPrompt('Was kostet das?')
  await vi.waitFor(() => expect(asked).toEqual(['Was kostet das?']), { timeout: 60_000 })
  end()
  // Once the question is answered, the waiting run is the active one of its chat again, and the
  // request for its result is still queued.
  await vi.waitFor(() => expect(runRegistry.activeRunForChat(pinnedChatId)?.id).toBe(auto.id), {
    timeout: 60_000,
  })
  expect(queuedChatMessages(pinnedChatId)).toHaveLength(1)
  runRegistry.answerReview(auto.id, { approved: true })
  await vi.waitFor(() => expect(asked.at(-1)).toBe('Danach den Titel größer'), { timeout: 60_000 })
  end()
})

test('a request without a project comes back, and a failed hand-off says why', async () => {
  // A hand-off can fail in two ways. One that rejects becomes an error and gives the prompt back;
  // one that resolves with ok: false, as below, is answered in the chat, where the prompt stays as
  // a message.
  const lost = open({ onProjectHandoff: () => Promise.reject(new Error('Platte voll')) })
  await lost.sendPrompt('Wale')
  expect(lost.chat.state.get()).toMatchObject({
    error: 'Projekt konnte nicht erstellt werden: Platte voll',
    returnedPrompt: 'Wale',
  })
  const refused = open({ onProjectHandoff: async () => ({ ok: false, error: 'Es läuft schon etwas.' }) })
  await refused.sendPrompt('Wale')
  expect(refused.texts()).toEqual([
    'Wale',
    'Das hat nicht geklappt: Es läuft schon etwas. Sag mir, ob ich es noch einmal versuchen soll.',
  ])
})

test('a request that is stopped while its project is made comes back, and nothing is said of it', async () => {
  const { chat, texts, sendPrompt, stop } = open({
    // This hand-off ends only through its signal, so the request can't finish unless stop()
    // reaches it.
    onProjectHandoff: (_, _mode, { signal }) =>
      new Promise((done) => signal!.addEventListener('abort', () => done({ ok: false, error: 'aborted' }))),
  })
  const sent = sendPrompt('Wale')
  await vi.waitFor(() => expect(chat.state.get().sending).toHaveLength(1))
  // The hand-off must have been called before the stop: a listener added to a signal that has
  // already aborted never hears of it, and the promise would stay open.
  await new Promise((done) => setTimeout(done, 50))
  expect(stop()).toBe(true)
  await sent
  expect([chat.state.get().returnedPrompt, texts()]).toEqual(['Wale', []])
})

test('a request stays with its chat when the user looks at another one meanwhile', async () => {
  const [made, other] = [newProject(), newProject()].map((id) => projectChatId(id)!) as [string, string]
  let create: ((result: HandoffResult) => void) | undefined
  const { chat, sendPrompt } = open({
    onProjectHandoff: () => new Promise((done) => void (create = done)),
  })
  const sent = sendPrompt('Wale')
  // The user leaves before the project exists. The request must follow the chat id that the
  // hand-off returns, not the chat on the screen at that time.
  chat.openChat(other)
  await vi.waitFor(() => expect(create).toBeDefined())
  create!({ ok: true, chatId: made })
  await sent
  expect(loadChatMessages(made)).toHaveLength(1)
  expect([chat.state.get().chatId, loadChatMessages(other)]).toEqual([other, []])
})

test('a chat follows what others write into it, and no other chat', () => {
  const { chat, texts, pinnedChatId } = editorChat()
  upsertChatMessages(pinnedChatId, [{ id: 'm', role: 'model', text: 'Hallo' }], 'run')
  upsertChatMessages(projectChatId(newProject())!, [{ id: 'n', role: 'model', text: 'Fremd' }], 'run')
  expect(texts()).toEqual(['Hallo'])
  // This id is turned down and the chat on the screen stays, as the deletion that follows still
  // works on the pinned one.
  expect(chat.openChat('aichat_1_abc')).toBe(false)
  chat.deleteMessage('m')
  expect(loadChatMessages(pinnedChatId)).toEqual([])
})

test('what is said in a chat stays, whichever screens show it or have shown it', () => {
  const { chat, texts, pinnedChatId } = editorChat()
  const gone = createChat(() => ({ pinnedChatId }))
  // Mounts the chat and unmounts it at once, like a screen that was closed. What is said through
  // it afterwards must still reach the others.
  gone.mount()()
  open({}).chat.say(pinnedChatId, { id: 'm', role: 'model', text: 'Hallo' })
  gone.say(pinnedChatId, { id: 'n', role: 'model', text: 'Der Film ist fertig' })
  chat.say(pinnedChatId, { id: 'o', role: 'model', text: 'Schön' })
  expect(texts()).toEqual(['Hallo', 'Der Film ist fertig', 'Schön'])
  // The very same array, not an equal one: both chats read one shared list instead of keeping
  // copies.
  expect(gone.state.get().messages).toBe(chat.state.get().messages)
})

/** A change that the assistant has planned for a project. */
async function planOf({ api }: ReturnType<typeof projectInMemory>, ...call: [string, object]) {
  // The plan is made from the project as it is on the disk. In review mode the scripted call
  // leaves it unchanged and yields a plan to be accepted.
  const { state } = await loadProjectState(path, api)
  const { result } = await runScript([[call], 'Vorbereitet.'], { reviewMode: true }, state)
  return (result as { plan: AgentPlan }).plan
}

test('an accepted plan goes into the saved project, unless that changed meanwhile', async () => {
  const disk = projectInMemory(path, start())
  const plan = await planOf(disk, 'split_clip', { clipId: 'a', splitTime: 1 })
  expect(await applyPlanOnDisk(plan, path, disk.api)).toMatchObject({ ok: true })
  expect(disk.clips()).toEqual(['a_a', 'a_b'])
  // The first use of the plan changed the project it was made for, so the second is stale and
  // saves nothing; the count of saves stays at one.
  expect(await applyPlanOnDisk(plan, path, disk.api)).toMatchObject({ ok: false, stale: true })
  expect(disk.saves).toHaveLength(1)
})

test('a step is taken back after its project has moved into another folder', async () => {
  const disk = projectInMemory(path, start())
  const moved = '/projects/Serie/film'
  const { timelineAPI } = disk.api
  // The old folder answers with a failure and only the new one loads, so an undo that trusts the
  // path on the card would fail.
  const load: typeof timelineAPI.load = async (from, version) =>
    from === moved ? timelineAPI.load(from, version) : { success: false, error: 'weg' }
  vi.stubGlobal('desktopApi', { ...disk.api, timelineAPI: { ...timelineAPI, load } })
  // The version is kept before clip b is written, so going back to it must leave only clip a.
  disk.versions.set('before', disk.file())
  disk.write(project([track('v', [clip('a', 0, 4)]), track('w', [clip('b', 0, 1)])]))
  const own = projectChatId(newProject())!
  const snapshot = { projectPath: path, version: 'before' }
  upsertChatMessages(own, [turnChangesCard({ id: 'card', lines: ['Clip'], snapshot, prompt: 'Titel' })])
  const { chat, sendPrompt } = open({ pinnedChatId: own })
  // The card still names the old folder; only the chat's entry in the list knows where the project
  // is now.
  upsertChatListEntry(own, { projectPath: moved })
  await sendPrompt('/undo')
  expect(disk.clips()).toEqual(['a'])
  expect(chat.state.get().messages[0]).toMatchObject({ undone: true })
})

test('a card says what the film has, also when the editor takes its undo back and does it again', async () => {
  const disk = projectInMemory(path, start())
  vi.stubGlobal('desktopApi', disk.api)
  disk.versions.set('before', disk.file())
  const film = project([track('v', [clip('a', 0, 4)]), track('w', [clip('b', 0, 1)])])
  // The editor's save writes its current state to the disk and reports success, so editor and disk
  // agree after each save.
  const { history, open: agent } = openEditor(path, film, async () => {
    disk.write(history.getState())
    return true
  })
  const pinnedChatId = projectChatId(newProject())!
  const snapshot = { projectPath: path, version: 'before' }
  upsertChatMessages(pinnedChatId, [turnChangesCard({ id: 'card', lines: ['Clip'], snapshot })])
  const { chat, sendPrompt } = open({ pinnedChatId, agent })
  // Pairs the card with the number of clips on the second track: 1 with the step in the film, 0
  // once it is undone. The two must change together.
  const seen = () => [chat.state.get().messages[0], history.getState().tracks[1]!.clips.length]
  await sendPrompt('/undo')
  expect(seen()).toMatchObject([{ undone: true }, 0])
  // Takes back the “/undo” itself, so clip b returns and the card must no longer say undone.
  history.undo()
  expect(seen()).toMatchObject([{ undone: false }, 1])
  history.redo()
  expect(seen()).toMatchObject([{ undone: true }, 0])
})

test('two clicks accept a plan once, and its chat says so though another one shows by then', async () => {
  const disk = projectInMemory(path, start())
  vi.stubGlobal('desktopApi', disk.api)
  const [own, other] = [projectChatId(newProject())!, projectChatId(newProject())!]
  upsertChatListEntry(own, { projectPath: path })
  const plan = await planOf(disk, 'update_clip_prop', { clipId: 'a', property: 'opacity', value: 50 })
  upsertChatMessages(own, [{ id: 'plan', role: 'review_plan', plan, decision: null }])
  const { chat } = open({ pinnedChatId: null })
  chat.openChat(own)
  // Both decisions start before either is awaited, as with a quick double click; the single save
  // below shows that the second changes nothing.
  const decisions = [0, 1].map(() => decidePlan(chat, {}, 'plan', 'apply'))
  chat.openChat(other)
  await Promise.all(decisions)
  expect(disk.saves).toHaveLength(1)
  // The list must match in length too: the decided plan and one card of changes, so a second
  // acceptance would show here as well.
  expect(loadChatMessages(own)).toMatchObject([{ decision: 'applied' }, { role: 'turn_changes' }])
  expect(loadChatMessages(other)).toEqual([])
})
