/*
 * Drives the chat's whole send path, from the written prompt through the attachments, the queue
 * and the questions to the run registry, with a fake runner in place of real work. A typical test
 * opens a chat, sends text, waits until the runner has recorded it in `ran`, and calls `end` to
 * finish that run so that the next waiting request can start. `ran`, `shapes`, `end` and `ends`
 * are module state shared by the tests: the setup clears the two records, and the teardown ends
 * the latest run before it unmounts the chats. Tests that need a price, a script or a failing read
 * replace the runner or parts of `desktopApi` after the setup.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { changeAutoBrief } from '@/making/auto'
import { readingModel } from '@/making/chat/reading/testing'
import { chatTypeFor, loadChatMessages, projectChatId, upsertChatListEntry } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import {
  type CraftQuestion,
  craftQuestionBroker,
  NO_MUSIC,
  type Runner,
  runRegistry,
  waitsForUser,
} from '@/making/runs'
import { currentProject } from '@/making/world/projects'
import { openEditor } from '@/making/world/projects/testing'
import { queuedChatMessages } from '../queue'
import { noteLook } from './attachments/looks'
import { createAttachments } from './attachments/operations'
import { type ChatAttachment, newAttachment } from './attachments/types'
import { createChat } from './chat'
import { drainQueue } from './drain'
import { inputsOf } from './project'
import { orderOf, turnedTo } from './questions'
import { createSender } from './send'
import { READ } from './testing'
import type { AIChatInputs } from './types'

vi.mock('@/ui/ai/backends', () => ({ gatewayBaseUrl: () => 'http://gateway' }))
vi.mock('@/ui/shell/toast', () => ({
  globalToast: { info: vi.fn(), error: vi.fn(), success: vi.fn() },
}))

/**
 * Vitest lifts `vi.mock` calls above this constant. That works because the factory below reads it
 * only inside `takeFolderWork`, which is called long after the module has loaded.
 */
const PIRATES = { id: 'p', name: 'Piraten', path: '/projekte/Piraten', kind: 'series' }
vi.mock('../folders', () => ({
  mayMeanFolders: (text: string) => text.endsWith(' im Ordner Piraten'),
  // Cuts the folder's name off the text and puts the folder into the order. A request without an
  // order keeps none, so `order` stays undefined instead of becoming an object with just a folder.
  takeFolderWork: async ({ text, order }: { text: string; order?: object }) => ({
    text: text.replace(' im Ordner Piraten', ''),
    order: order && { ...order, projectFolder: PIRATES },
  }),
}))

/**
 * Counts on across tests and is not reset, so that no two tests share a chat id and what the run
 * registry holds for one chat can't reach another. The first id begins with 00000001.
 */
let chats = 0
const newChat = () => projectChatId(`${String(++chats).padStart(8, '0')}-8888-3333-4444-555555555555`)!

/** What ran, with its videos; each run lasts until it is told to end. */
let ran: [request: string, ...videos: string[]][] = []
let shapes: unknown[] = []
/**
 * Ends only the run that started last, because each start overwrites it. Before the first run it
 * does nothing, and a second call has no effect on a promise already resolved, so the teardown can
 * call it in any case.
 */
let end = () => {}
/**
 * What `open` has mounted. It is emptied with `splice`, so a test may unmount early without the
 * teardown doing it a second time.
 */
const ends: (() => void)[] = []

/**
 * Gives pending work 20 ms to come to rest. It serves where a test shows that something does not
 * happen, since there is no event to wait for then.
 */
const settled = () => new Promise((done) => setTimeout(done, 20))

beforeEach(() => {
  stubPageStorage()
  ran = []
  shapes = []
  const stat = async () => ({ success: true, isFile: true, size: 5 })
  // Looks a message up in `READ` first. Otherwise the word “Film”, with a capital F, makes it a
  // film and everything else is talk, with the whole message as its subject.
  const qwen = readingModel(
    (message) => READ[message] ?? { want: message.includes('Film') ? 'film' : 'talk', about: message },
  )
  vi.stubGlobal('desktopApi', { fs: { stat }, qwen })
  // Records the request and the names of its videos in one entry: “Schneide das” with one video
  // gives ['Schneide das', 'urlaub.mp4'], and a turn without `proTargetFiles` gives the prompt
  // alone.
  const runner: Runner = ({ job, turn, brief }) => {
    shapes.push(brief.ratioId)
    const videos = turn && 'proTargetFiles' in turn ? turn.proTargetFiles : []
    ran.push([job.prompt, ...videos.map(({ name }) => name)])
    // The promise stays open, and with it the run, until the test calls `end`. That is what makes
    // later requests of the same chat wait.
    return new Promise((done) => void (end = () => done({ outcome: 'done' })))
  }
  // One runner for the three kinds keeps `ran` in the order of starting, whatever kind a request
  // becomes. It also undoes the runner that an earlier test has set for itself.
  for (const kind of ['standard', 'pro', 'auto'] as const) runRegistry.setRunner(kind, runner)
})
afterEach(async () => {
  // The run ends and settles while its chat is still mounted and the globals are still stubbed, so
  // that what follows the end finds both. Unstubbing comes last for that reason.
  end()
  await settled()
  for (const stop of ends.splice(0)) stop()
  currentProject.set(null)
  vi.unstubAllGlobals()
})

const agent = () => openEditor('/projects/film', project([track('v', [clip('a', 0, 4)])])).open

/**
 * The default is evaluated on each call, so two plain calls give two chats with an editor each.
 * Pass the same `inputs` twice to show one chat in two panels.
 */
function open(inputs: AIChatInputs = { pinnedChatId: newChat(), agent: agent() }) {
  const chat = createChat(() => inputs)
  const sender = createSender(chat, () => inputs)
  // Without `drainQueue` a request that had to wait would stay in the queue after its run has
  // ended.
  ends.push(chat.mount(), drainQueue(chat, sender))
  return { chat, ...sender }
}

/** A video beside the field that is still being looked at. */
function attach(chat: ReturnType<typeof createChat>, fileName: string) {
  const added = newAttachment({ slot: 'target', fileName, sourcePath: `/v/${fileName}` })
  chat.patch({ attachments: [added] })
  // Only a placeholder: a promise runs its executor at once, so `see` is already the real resolver
  // when this function returns. The look then resolves to the first attachment with the given
  // fields laid over it, “ready” unless the test says otherwise.
  let see = (_: Partial<ChatAttachment>) => {}
  noteLook(added.id, new Promise((done) => (see = (fields) => done({ ...added, ...fields }))))
  return (fields: Partial<ChatAttachment> = { state: 'ready' }) => see(fields)
}

/**
 * Asks for the exact count, so one run too many fails as well as one too few. The long timeout
 * replaces Vitest's default of one second.
 */
const untilRan = (count: number) => vi.waitFor(() => expect(ran).toHaveLength(count), { timeout: 60_000 })

/** A chat whose film waits for a yes to its price. */
async function openAtPrice() {
  // The caller must first set an `auto` runner that asks for approval, because the one from the
  // setup never does and the status would not become `gate`. The prompt is not awaited, as its run
  // is still open here.
  const { chat, sendPrompt } = open()
  chat.setAiVideos(true)
  void sendPrompt('Ein Film über Wale')
  const { chatId } = chat.state.get()
  await vi.waitFor(() => expect(runRegistry.activeRunForChat(chatId)?.status).toBe('gate'), {
    timeout: 60_000,
  })
  return { chat, chatId, sendPrompt }
}

// The first empty prompt comes while the video is still being looked at, the second while the run
// goes on. A request wrongly queued by either would start only after `end`, hence the pause before
// the check.
test('“Senden” pressed twice cuts the videos once', async () => {
  const { chat, sendPrompt } = open()
  const see = attach(chat, 'urlaub.mp4')
  void sendPrompt('Schneide das')
  void sendPrompt('')
  see()
  await untilRan(1)
  void sendPrompt('')
  await settled()
  end()
  await settled()
  expect(ran).toEqual([['Schneide das', 'urlaub.mp4']])
})

test('what waits keeps off the videos of the next request', async () => {
  const { chat, sendPrompt } = open()
  void sendPrompt('Titel dazu')
  await untilRan(1)
  // Waits behind the first run. The video is attached only after this call has returned, so it
  // belongs to the request after it and must still be beside the field at the end.
  await sendPrompt('Danach Untertitel hinzufügen')
  attach(chat, 'urlaub.mp4')({ state: 'ready' })
  end()
  await untilRan(2)
  expect(ran[1]).toEqual(['Danach Untertitel hinzufügen'])
  expect(chat.state.get().attachments).toHaveLength(1)
})

test('what goes along with a new chat’s first request waits for who looks into another chat', () => {
  // Without a pinned chat the panel can move freely between the new chat and stored ones.
  const { chat } = open({})
  chat.newChat()
  attach(chat, 'urlaub.mp4')
  chat.setAiVideos(true)
  chat.openChat(newChat())
  expect(chat.state.get()).toMatchObject({ aiVideos: false, attachments: [] })
  chat.newChat()
  expect(chat.state.get()).toMatchObject({ aiVideos: true, attachments: [{ fileName: 'urlaub.mp4' }] })
  // What a new chat holds survives leaving it, as just shown, so it is emptied here and not left
  // to a later test that begins one.
  chat.patch({ attachments: [] })
  chat.setAiVideos(false)
})

test('a film that had to wait goes into the folder that its request names', async () => {
  const { chat, sendPrompt } = open()
  chat.setAiVideos(true)
  void sendPrompt('Ein Film über Wale')
  await untilRan(1)
  // The folder has to be read when the request is sent and kept with it in the queue: the second
  // run gets the text without “ im Ordner Piraten”, and the folder in its brief.
  await sendPrompt('Danach ein Film über Möwen im Ordner Piraten')
  end()
  await untilRan(2)
  expect(ran[1]).toEqual(['Danach ein Film über Möwen'])
  const { chatId } = chat.state.get()
  expect(runRegistry.activeRunForChat(chatId)!.brief).toMatchObject({ projectFolder: PIRATES })
})

test('a film that had to wait is made as the form had it then', async () => {
  const { chat, sendPrompt } = open()
  chat.setAiVideos(true)
  changeAutoBrief({ ratioId: '9:16' })
  void sendPrompt('Ein Film über Wale')
  await untilRan(1)
  await sendPrompt('Danach ein Film über Möwen')
  // For the film of another chat.
  changeAutoBrief({ ratioId: '1:1' })
  end()
  await untilRan(2)
  // The second film starts when the form already says 1:1, but was sent at 9:16. Two times 9:16
  // shows that the shape is taken on sending, not on starting.
  expect([ran[1], shapes]).toEqual([['Danach ein Film über Möwen'], ['9:16', '9:16']])
})

test('what a film asks is shown and heard as its request orders it, whatever the form says', async () => {
  const { chat, sendPrompt } = open()
  chat.setAiVideos(true)
  void sendPrompt('Ein Film über Wale, auf Englisch')
  await untilRan(1)
  const run = runRegistry.activeRunForChat(chat.state.get().chatId)
  expect(orderOf(run)).toEqual({ language: 'en', aspect: '16:9' })
})

test('a film is made as its own chat says, although another one sends meanwhile', async () => {
  const [whales, sharks] = [open(), open()]
  void whales.sendPrompt('Ein Film über Wale')
  await untilRan(1)
  sharks.chat.setChatType('advanced_ai')
  void sharks.sendPrompt('Ein Film über Haie')
  // Both films are open at once, since waiting goes by chat. The first needs no `end` before the
  // second can start.
  await untilRan(2)
  expect([whales, sharks].map(({ chat }) => chatTypeFor(chat.state.get().chatId))).toEqual([
    'auto_edit',
    'advanced_ai',
  ])
})

test('a request whose video takes its time comes first, wherever people look meanwhile', async () => {
  const pinnedChatId = newChat()
  const inputs = { pinnedChatId, agent: agent() }
  const first = open(inputs)
  const see = attach(first.chat, 'urlaub.mp4')
  void first.sendPrompt('Schneide das')
  // Another panel takes the chat's place, and gives it back.
  for (const stop of ends.splice(0)) stop()
  // The same inputs give the same chat in a new panel, while `see` still belongs to the video
  // attached in the old one. The look must therefore finish for a request whose panel is gone.
  const { chat, sendPrompt } = open(inputs)
  await sendPrompt('Wie lang ist der Film?')
  see()
  await untilRan(1)
  end()
  await untilRan(2)
  expect(ran).toEqual([['Schneide das', 'urlaub.mp4'], ['Wie lang ist der Film?']])
  // The panel shows as many messages as are stored, so none was lost or doubled by the change of
  // panels.
  expect(chat.state.get().messages).toHaveLength(loadChatMessages(pinnedChatId).length)
})

test('a request whose video is ready only after its new chat has got a project goes there', async () => {
  // Hides the imported `project` builder within this test. Here it is the id of the chat that the
  // handoff leads to.
  const project = newChat()
  let make = () => {}
  // Each call stays open until `make` is called, and each call sets a new `make`. That is why the
  // test calls it once per request.
  const onProjectHandoff = vi.fn(
    () =>
      new Promise<{ ok: true; chatId: string }>((done) => (make = () => done({ ok: true, chatId: project }))),
  )
  const { chat, sendPrompt } = open({ onProjectHandoff })
  chat.newChat()
  const first = sendPrompt('Wale')
  await vi.waitFor(() => expect(onProjectHandoff).toHaveBeenCalled(), { timeout: 60_000 })
  const see = attach(chat, 'urlaub.mp4')
  // Sent while the first handoff is still open and its video is not ready. `make` then turns the
  // new chat into the project's, and only `see` lets this request go on, so it must start from the
  // project's chat and no longer from the draft.
  void sendPrompt('Nimm das dazu')
  make()
  await first
  see()
  await vi.waitFor(() => expect(onProjectHandoff).toHaveBeenCalledTimes(2), { timeout: 60_000 })
  make()
  const place = { fromChatId: project, fromDraft: false }
  expect(onProjectHandoff).toHaveBeenLastCalledWith('Nimm das dazu', 'pro', expect.objectContaining(place))
})

test('a video that can’t be read comes back with its request, into the chat that it was written in', async () => {
  const [own, other] = [newChat(), newChat()]
  const { chat, sendPrompt } = open({ agent: agent() })
  chat.openChat(own)
  const see = attach(chat, 'kaputt.mp4')
  const sent = sendPrompt('Schneide das')
  // Leaves the chat before the look fails. The text, the video and the error must then appear in
  // `own` and leave `other` empty.
  chat.openChat(other)
  see({ state: 'error', errorMessage: 'Kein Bild.' })
  await sent
  expect(chat.state.get()).toMatchObject({ returnedPrompt: '', attachments: [] })
  chat.openChat(own)
  expect([ran, chat.state.get()]).toMatchObject([
    [],
    { returnedPrompt: 'Schneide das', attachments: [{ state: 'error' }] },
  ])

  expect(chat.state.get().error).toContain('kaputt.mp4')
  // A second set of attachment operations on the same chat, as another place in the interface
  // would have. Removing the video through it must also clear the error that names the video.
  const beside = createAttachments({
    chatId: () => own,
    areUploaded: () => false,
    isForPc: () => false,
  })
  beside.removeAttachment(chat.state.get().attachments[0]!.id)
  expect(chat.state.get().error, 'once it is gone').toBeNull()
})

test('a video that is chosen twice goes along once', () => {
  const chatId = newChat()
  const { chat } = open()
  chat.openChat(chatId)
  const beside = createAttachments({ chatId: () => chatId, areUploaded: () => false, isForPc: () => false })
  // Each call makes a new `File` object. The fixed time matters because the default is the current
  // time, which could make the two “a.mp4” differ.
  const chosen = (name: string) => new File(['film'], name, { lastModified: 1 })
  beside.attachTargetVideo([chosen('a.mp4'), chosen('b.mp4')])
  beside.attachTargetVideo([chosen('a.mp4')])
  expect(chat.state.get().attachments.map(({ fileName }) => fileName)).toEqual(['a.mp4', 'b.mp4'])
})

test('a message need not wait for a linked video that is only being looked at', async () => {
  const chatId = newChat()
  const { chat } = open()
  chat.openChat(chatId)
  const beside = createAttachments({ chatId: () => chatId, areUploaded: () => false, isForPc: () => false })
  // Replaces the whole `desktopApi` from the setup. The metadata takes 200 ms, so `attachLink` has
  // to return before it arrives, with the video still “optimizing”.
  vi.stubGlobal('desktopApi', {
    link: {
      onProgress: () => () => {},
      download: async () => ({ success: true, path: '/meer.mp4', fileName: 'Meer' }),
    },
    ffmpeg: { getMetadata: () => new Promise((done) => setTimeout(done, 200, { success: false })) },
  })
  expect(await beside.attachLink('target', 'https://film.example/a', () => {})).toEqual({ ok: true })
  expect(chat.state.get().attachments).toMatchObject([{ fileName: 'Meer', state: 'optimizing' }])
})

test('what is written in the chat of another project, shown beside an open one, changes that other one', async () => {
  const [pinnedChatId, other] = [newChat(), newChat()]
  upsertChatListEntry(other, { projectPath: '/projects/other' })
  const inputs = { pinnedChatId, agent: agent() }
  const chat = createChat(() => inputs)
  // Gives the sender inputs by chat, not by what the panel shows. Without an id it falls back to
  // the chat in view.
  const of = (chatId = chat.state.get().chatId) => inputsOf({ chatId }, inputs)
  const { sendPrompt } = createSender(chat, of)
  // Each entry holds the chat written to, the project whose run is expected, and the chat in view.
  // In the third they differ: the request belongs to `other` although the pinned chat is shown by
  // then.
  for (const [chatId, path, shown] of [
    [other, '/projects/other', other],
    [pinnedChatId, '/projects/film', pinnedChatId],
    // A server that it had to wait for took its time.
    [other, '/projects/other', pinnedChatId],
  ] as const) {
    chat.openChat(shown)
    void sendPrompt('Lösch alle Titel', false, { chatId })
    await vi.waitFor(() => expect(runRegistry.activeRunForChat(chatId)?.projectPath).toBe(path), {
      timeout: 60_000,
    })
    // Frees the chat for the next round. The third writes to `other` again, and a run left over
    // from the first would already satisfy its check.
    end()
  }
})

test('a film whose video is gone by now is not made, and its request comes back with the reason', async () => {
  const { chat, sendPrompt } = open()
  const getMetadata = async () => ({ success: false, error: 'ENOENT: no such file' })
  // Adds to the stubbed `desktopApi` and keeps its `fs` and `qwen`. The video counts as ready
  // beside the field, so its loss comes out only when the request is sent.
  Object.assign(globalThis.desktopApi!, { ffmpeg: { getMetadata } })
  chat.setAiVideos(true)
  attach(chat, 'urlaub.mp4')({ state: 'ready' })
  await sendPrompt('Ein Film über Wale')
  expect([ran, chat.state.get()]).toMatchObject([
    [],
    {
      error: expect.stringContaining('konnten nicht gelesen werden'),
      returnedPrompt: 'Ein Film über Wale',
      attachments: [{ fileName: 'urlaub.mp4' }],
    },
  ])
})

// Each row gives the words, whether they end the film, and what waits afterwards. “Stop-Motion
// bitte” begins like a stop but ends nothing, while “stopp, mach lieber was über kühe” ends the
// film and leaves a request for the chat.
test.each([
  ['Stopp!', true, []],
  ['hoer auf das kostet zu viel', true, []],
  ['stopp, mach lieber was über kühe', true, ['for the chat']],
  ['nicht abbrechen', false, []],
  ['Stop-Motion bitte', false, ['for the chat']],
  ['auf englisch bitte', true, ['for the chat']],
  ['hör auf und mach den titel größer', true, ['for the chat']],
  ['Mach den Titel größer', false, ['for the film']],
  ['lass den film, mach lieber den titel größer', true, ['for the chat']],
])('“%s”, written while a film is made, ends it: %s', async (written, isEnded, waiting) => {
  const { chat, sendPrompt } = open()
  chat.setAiVideos(true)
  void sendPrompt('Ein Film über Wale')
  await untilRan(1)
  await sendPrompt(written)
  const { chatId } = chat.state.get()
  // Checks `cancelling` and not the end itself, because the fake runner takes no notice of a
  // cancel. The run stays open, so what waits behind it can still be read.
  expect(runRegistry.activeRunForChat(chatId)?.cancelling).toBe(isEnded)
  const waits = () =>
    queuedChatMessages(chatId).map(({ opts }) => `for the ${opts.forResult ? 'film' : 'chat'}`)
  await vi.waitFor(() => expect(waits()).toEqual(waiting))
})

test('“Stopp” where nothing runs is answered, and begins nothing', async () => {
  const { chat, sendPrompt } = open()
  await sendPrompt('Stopp')
  // Matching an array also checks its length: there is the word itself and one notice, and nothing
  // else.
  expect(chat.state.get().messages).toMatchObject([{ text: 'Stopp' }, { isNotice: true }])
  expect(ran).toEqual([])
})

test.each(['Stopp', 'hoer auf das kostet zu viel'])(
  '“%s” ends a film also with the next request’s video beside the field, where that stays',
  async (written) => {
    const { chat, sendPrompt } = open()
    chat.setAiVideos(true)
    void sendPrompt('Ein Film über Wale')
    await untilRan(1)
    attach(chat, 'urlaub.mp4')()
    await sendPrompt(written)
    const { chatId, attachments } = chat.state.get()
    expect([runRegistry.activeRunForChat(chatId)?.cancelling, attachments.length]).toEqual([true, 1])
  },
)

const option = (label: string) => ({ id: `id-${label}`, label })
const question = (text: string, more: Partial<CraftQuestion>) => ({ question: text, ...more })

// Each row gives the words, the index of the question in view, and what each question hears, where
// undefined means no answer. “Bernd” reaches the voices even with the music in view, but “was mit
// geigen” answers nothing at the voices, which take no free text. `waits` marks words that are a
// request of their own and go into the queue.
test.each<[written: string, looksAt: number, voice: unknown, music: unknown, waits?: boolean]>([
  ['Bernd', 0, 'id-Bernd (lokal)', undefined],
  ['Bernd', 1, 'id-Bernd (lokal)', undefined],
  ['die zweite', 0, 'id-Bernd (lokal)', undefined],
  ['egal', 0, 'left open', undefined],
  ['was mit geigen', 1, undefined, 'violins'],
  ['nö', 1, undefined, NO_MUSIC.id],
  ['nur O-Ton', 1, undefined, NO_MUSIC.id],
  ['2', 0, 'id-Bernd (lokal)', undefined],
  ['irgendwas ruhiges', 1, undefined, 'irgendwas ruhiges'],
  ['was mit geigen', 0, undefined, undefined],
  ['Weiter', 1, undefined, undefined],
  ['Wie lange dauert das noch?', 1, undefined, undefined],
  ['Mach den Titel größer', 1, undefined, undefined, true],
  ['Noch ein Film über Delfine', 1, undefined, undefined, true],
])('“%s”, written while question %i is in view', async (written, looksAt, voice, music, waits = false) => {
  const { chat, sendPrompt } = open()
  void sendPrompt('Ein Film')
  await untilRan(1)
  const { chatId } = chat.state.get()
  const run = runRegistry.activeRunForChat(chatId)!
  const heard: unknown[] = [undefined, undefined]
  const asked = [
    question('Welche Stimme?', { options: [option('Anna (lokal)'), option('Bernd (lokal)')] }),
    question('Welche Musik?', { kind: 'music', freeText: true, options: [NO_MUSIC] }),
  ]
  // Not awaited, since a question stays open until it is answered and some rows leave one or both
  // open. Each answer goes into the slot of its question: the option's id if there is one, else
  // the text.
  for (const [index, one] of asked.entries())
    void craftQuestionBroker.ask(run.id, one).then((answer) => {
      if (answer) heard[index] = answer.auto ? 'left open' : (answer.optionId ?? answer.text)
    })
  turnedTo.set(craftQuestionBroker.questionsFor(run.id)[looksAt]!.id)
  await sendPrompt(written)
  expect(heard).toEqual([voice, music])
  expect(queuedChatMessages(chatId)).toHaveLength(waits ? 1 : 0)
})

test.each(['price', 'script'])(
  '“was mit geigen” answers the question in view, while a %s waits, too',
  async (waits) => {
    // Turns false only when the price or the script is decided, so it shows that the answer went
    // to the question and was not taken for a yes.
    let isWaiting = true
    runRegistry.setRunner('auto', async ({ io }) => {
      await (waits === 'price' ? io.awaitApproval({ costUsd: 3 }) : io.awaitReview({}))
      isWaiting = false
      return {}
    })
    const { chat, sendPrompt } = open()
    chat.setAiVideos(true)
    void sendPrompt('Ein Film über Wale')
    const run = await vi.waitUntil(() => runRegistry.getSnapshot().jobs.find(waitsForUser), { timeout: 9000 })
    const asked = question('Welche Musik?', { kind: 'music', freeText: true })
    const heard = craftQuestionBroker.ask(run.id, asked)
    // A model that isn't told of the question reads another order.
    const qwen = readingModel((message, state) =>
      state.includes('Welche Musik?') ? READ[message] : { want: 'reorder' },
    )
    Object.assign(globalThis.desktopApi!, { qwen })
    await sendPrompt('was mit geigen')
    // Settles the question in case it was not answered, so that awaiting `heard` below can't hang.
    // An answer already given stays as it is.
    craftQuestionBroker.closeRun(run.id)
    expect([await heard, isWaiting]).toMatchObject([{ text: 'violins' }, true])
    runRegistry.cancel(run.id)
  },
)

test('an answer that is understood when its question is gone begins nothing', async () => {
  const { chat, sendPrompt } = open()
  void sendPrompt('Ein Film')
  await untilRan(1)
  const { chatId } = chat.state.get()
  const run = runRegistry.activeRunForChat(chatId)!
  void craftQuestionBroker.ask(run.id, question('Welche Musik?', { kind: 'music', freeText: true }))
  const sent = sendPrompt('was mit geigen')
  // Runs while the message is still being read. A question about something else follows at once,
  // and must stay open instead of receiving “violins”.
  craftQuestionBroker.skip(craftQuestionBroker.questionsFor(run.id)[0]!.id)
  const heard = craftQuestionBroker.ask(run.id, question('Worum geht es?', { kind: 'topic', freeText: true }))
  await sent
  expect(craftQuestionBroker.questionsFor(run.id)).toHaveLength(1)
  expect(chat.state.get().messages.at(-1)).toMatchObject({ content: expect.stringContaining('nichts mehr') })
  craftQuestionBroker.closeRun(run.id)
  await heard
})

// `agreed` is what becomes of the price, with null for still undecided, and `then` is the request
// that runs next. “ja, und danach noch einen über haie” is more than a yes, so it leaves the price
// open and waits in the queue.
test.each<[written: string, agreed: boolean | null, then?: string, isPressed?: true]>([
  ['ja', true],
  ['zu teuer', false],
  ['ja, und danach noch einen über haie', null],
  ['was kostet das genau?', null, 'was kostet das genau?'],
  ['mach ihn kürzer dann ok', false, 'mach ihn kürzer dann ok'],
  ['nee, lieber einen Film über Bienen', false, 'nee, lieber einen Film über Bienen'],
  // “Starten” is pressed while it is read.
  ['nee, lieber einen Film über Bienen', true, 'nee, lieber einen Film über Bienen', true],
  ['was kostet das genau?', true, 'was kostet das genau?', true],
  ['mach noch einen über haie', null],
])('“%s”, written while a price waits, agrees: %s', async (written, agreed, then, isPressed) => {
  let answer: boolean | null = null
  runRegistry.setRunner('auto', async ({ job, io, ctl }) => {
    ran.push([job.prompt])
    // Only the first run asks for a price. A request that follows it just gets recorded and
    // finishes.
    if (ran.length > 1) return {}
    const isAgreed = await io.awaitApproval({ costUsd: 3 })
    // Leaves time for a cancel that comes right after the decision. A film counts as agreed only
    // if it was approved and not cancelled within that time.
    await settled()
    answer = isAgreed && !ctl.isCancelled()
    return { outcome: answer ? 'done' : 'cancelled' }
  })
  const { chat, chatId, sendPrompt } = await openAtPrice()
  const sent = sendPrompt(written)
  attach(chat, 'for-the-next-request.mp4')()
  if (isPressed) runRegistry.decideGateByMessage(runRegistry.activeRunForChat(chatId)!.gate!.msgId, true)
  // Each outcome has its own sign of being finished: a second run, a message in the queue, or a
  // decided price.
  if (then) await untilRan(2)
  else if (agreed === null) {
    await sent
    await vi.waitFor(() => expect(queuedChatMessages(chatId)).toHaveLength(1))
  } else await vi.waitFor(() => expect(answer).not.toBeNull())
  expect([answer, ran.slice(1)]).toEqual([agreed, then ? [[then]] : []])
  expect(chat.state.get().attachments).toHaveLength(1)
  // The price is still open in these rows. Refusing it lets the runner return, since `end` has no
  // hold on a runner that the test has set itself.
  if (agreed === null)
    runRegistry.decideGate(runRegistry.getSnapshot().jobs.find(({ gate }) => gate)!.id, false)
})

test('a price is accepted by a plain yes, and never by what a model makes of other words', async () => {
  let answer: boolean | null = null
  runRegistry.setRunner('auto', async ({ io }) => {
    answer = await io.awaitApproval({ costUsd: 3 })
    return { outcome: 'done' }
  })
  const { chat, sendPrompt } = await openAtPrice()
  // Words without a plain yes bring back a message that asks for „ja“, and the price stays
  // undecided. A leading “ok” does not change that below, while “ja, mach das so” is accepted.
  await sendPrompt('haun wir raus')
  expect(chat.state.get().messages.at(-1)).toMatchObject({ content: expect.stringContaining('„ja“') })
  expect(answer).toBeNull()
  await sendPrompt('ok, haun wir raus')
  expect(answer).toBeNull()
  void sendPrompt('ja, mach das so')
  await vi.waitFor(() => expect(answer).toBe(true), { timeout: 60_000 })
})

test('what was on its way into a chat when the application ended stands in its field again', async () => {
  const chatId = newChat()
  // Loads the module afresh, as a restart would. Its variables are gone, so whatever the new copy
  // knows must have been kept outside it.
  const page = () => {
    vi.resetModules()
    return import('./room')
  }
  const before = await page()
  before.beginSending(chatId, 'Ein Film über Wale')
  // This message has arrived in the chat, so it must not come back. Only the one still on its way
  // returns to the field.
  before.beginSending(chatId, 'Und Musik').standsInChat()
  const after = await page()
  expect(after.roomOf(chatId).returnedPrompt).toBe('Ein Film über Wale')
  after.changeRoom(chatId, { returnedPrompt: '' })
  // A third start shows that the text comes back once only: after the field was emptied, it stays
  // empty.
  expect((await page()).roomOf(chatId).returnedPrompt).toBe('')
})
