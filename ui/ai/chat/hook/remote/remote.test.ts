import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import { readingModel } from '@/making/chat/reading/testing'
import { loadChatMessages, projectChatId, saveChatMessages, storeAiVideos } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { runRegistry } from '@/making/runs'
import { createAttachments } from '../attachments/operations'
import { busyOf } from '../busy'
import { createChat } from '../chat'
import { drainQueue } from '../drain'
import { createSender } from '../send'
import { createRemoteChat } from '.'
import { pcJobOf, setPcJob } from './jobs'

const toasts = vi.hoisted(() => ({ info: vi.fn(), warning: vi.fn(), error: vi.fn(), success: vi.fn() }))
vi.mock('@/ui/shell/toast', () => ({ globalToast: toasts }))
vi.mock('@/ui/projects', () => ({ loadProjects: async () => {} }))

const [here, elsewhere, made] = [4, 5, 6].map(
  (digit) => projectChatId(`${digit}2345678-2222-3333-4444-555555555555`)!,
)

type Event = { type: string } & Record<string, unknown>

/** A PC that says what the test says. */
function pcThatSays() {
  const events: Event[] = []
  let wake = () => {}
  const job = {
    stopSending: async () => true,
    submit: vi.fn(async (_job: object) => ({ id: 'job' })),
    async events(_id: string, after: number) {
      if (pc.isAway) return { state: 'away', events: [], next: after }
      while (events.length <= after) await new Promise<void>((resolve) => (wake = resolve))
      return { state: 'running', events: events.slice(after), next: events.length }
    },
    command: vi.fn(async (_id: string, _body: object) => ({ ok: true })),
    fetchVideo: async () => '/here/film.mp4',
    fetchProject: async () => pc.project,
  }
  const pc = {
    ...job,
    isAway: false,
    project: null as object | null,
    say(...more: Event[]) {
      events.push(...more)
      wake()
    },
  }
  vi.stubGlobal('desktopApi', { remote: { config: { baseUrl: 'http://pc', jobRunner: false }, job } })
  return pc
}

const ends: (() => void)[] = []
beforeEach(() => void stubPageStorage())
afterEach(() => {
  for (const end of ends.splice(0)) end()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function open(chatId = here!) {
  const inputs = {}
  const chat = createChat(() => inputs)
  chat.openChat(chatId)
  const remote = createRemoteChat(chat, () => inputs)
  const sender = createSender(chat, () => inputs, remote)
  const attachments = createAttachments({
    chatId: () => chat.state.get().chatId,
    areUploaded: () => false,
    isForPc: remote.isUsed,
  })
  ends.push(chat.mount(), drainQueue(chat, sender))
  const notices = () =>
    chat.state.get().messages.flatMap((message) => (message.role === 'system' ? [message.content] : []))
  return { chat, remote, notices, attachments, ...sender }
}

const user = (text: string): ChatMessage => ({ id: `pc-${text}`, role: 'user', text, attachments: [] })
const model = (text: string): ChatMessage => ({ id: `pc-${text}`, role: 'model', text })
const texts = (messages: readonly ChatMessage[]) =>
  messages.flatMap((message) => ('text' in message ? [message.text] : []))

test('what the PC says stays in the chat that asked, whichever is looked at', async () => {
  const pc = pcThatSays()
  saveChatMessages(elsewhere!, [model('alt')])
  const { chat, sendPrompt } = open()
  const done = sendPrompt('Schneide das')
  await vi.waitFor(() => expect(busyOf(chat.state.get().chatId)).toBe('pc'))
  chat.openChat(elsewhere!)
  expect(busyOf(chat.state.get().chatId)).toBeNull()
  const gate: ChatMessage = { id: 'gate', runId: 'run', role: 'auto_gate', estimate: null, decision: null }
  pc.say({ type: 'messages', messages: [user('Schneide das'), model('Mache ich'), gate] })
  await vi.waitFor(() => expect(texts(loadChatMessages(here))).toContain('Mache ich'))
  expect(texts(chat.state.get().messages)).toEqual(['alt'])
  chat.openChat(here!)
  expect(busyOf(chat.state.get().chatId)).toBe('pc')
  // Its cards can be answered while the PC works, and no longer.
  expect(runRegistry.hasJob('run')).toBe(true)
  pc.say({ type: 'done', result: {} })
  await done
  expect(runRegistry.hasJob('run')).toBe(false)
  expect(busyOf(chat.state.get().chatId)).toBeNull()
  expect(texts(loadChatMessages(elsewhere))).toEqual(['alt'])
})

test('a project that comes back has its chat shown, and the next request goes on in the same one there', async () => {
  const pc = pcThatSays()
  pc.project = {
    projectPath: '/projects/Meer',
    projectId: made!.slice('project_chat_'.length),
    projectName: 'Meer',
    outputPath: null,
    missing: ['a.mp4', 'b.mp4'],
    chatMessages: [user('Meer'), null, model('Fertig')],
  }
  const { chat, notices, sendPrompt } = open()
  pc.say(
    { type: 'queued', ahead: 2 },
    { type: 'started' },
    { type: 'done', result: { pack: { size: 400_000 } } },
  )
  await sendPrompt('Meer')
  expect(chat.state.get().chatId).toBe(made)
  expect(texts(chat.state.get().messages)).toEqual(['Meer', 'Fertig'])
  expect(notices()).toEqual([expect.stringMatching(/fehlen 2 Datei.*: a.mp4, b.mp4$/)])
  const again = sendPrompt('Kürzer')
  await vi.waitFor(() => expect(pc.submit).toHaveBeenCalledTimes(2))
  const keys = pc.submit.mock.calls.map(([job]) => (job as { chatKey: string }).chatKey)
  expect(keys).toEqual([here, here])
  await again
})

test('what the form says is that of one film: the PC gets it as it was then, and the next one goes by its words', async () => {
  const pc = pcThatSays()
  storeAiVideos(here!, true)
  const { sendPrompt } = open()
  const { chooseForNextFilm, storedAutoBrief } = await import('@/making/auto')
  chooseForNextFilm({ targetSeconds: 90 })
  pc.say({ type: 'done', result: {} })
  await sendPrompt('Wale')
  await sendPrompt('Haie, 30 Sekunden')
  const orders = pc.submit.mock.calls.map(([job]) => {
    const { settings } = job as { settings: { stored: Record<string, string> } }
    const { targetSeconds, chosen } = JSON.parse(settings.stored.videoeditor_auto_brief!)
    return [targetSeconds, chosen.fields]
  })
  expect(orders).toEqual([
    [90, ['targetSeconds']],
    [90, []],
  ])
  expect(storedAutoBrief().chosen?.request).toBe('Wale')
})

test('videos stay beside the field until the PC has them; links go as they are', async () => {
  const pc = pcThatSays()
  const { chat, attachments, sendPrompt } = open()
  expect(await attachments.attachLink('target', 'meer.mp4', () => {})).toMatchObject({
    error: 'Das ist kein Link.',
  })
  await attachments.attachLink('target', ' https://film.example/a ', () => {})
  pc.submit.mockRejectedValueOnce(new Error('Der PC antwortet nicht.'))
  await sendPrompt('Kürze das')
  expect(chat.state.get()).toMatchObject({
    returnedPrompt: 'Kürze das',
    attachments: [{ state: 'ready' }],
  })
  expect(chat.state.get().error).toBe('Der Lauf auf dem PC ist fehlgeschlagen: Der PC antwortet nicht.')
  pc.say({ type: 'done', result: {} })
  await sendPrompt('Kürze das')
  expect(pc.submit.mock.calls[1]![0]).toMatchObject({
    reference: null,
    targets: [{ url: 'https://film.example/a', name: null }],
  })
  expect(chat.state.get().attachments).toEqual([])
})

test('what is about the chat is answered here, all else there; answers and a stop reach the run', async () => {
  const pc = pcThatSays()
  const { chat, remote, notices, sendPrompt } = open()
  await sendPrompt('/help')
  expect(pc.submit).not.toHaveBeenCalled()
  const done = sendPrompt('/undo')
  await vi.waitFor(() => expect(pc.submit).toHaveBeenCalled())
  await vi.waitFor(() => expect(remote.call('autoDecision', 'm', true)).toBe(true))
  expect(pc.command).toHaveBeenLastCalledWith('job', {
    type: 'call',
    name: 'autoDecision',
    args: ['m', true],
  })
  pc.command.mockRejectedValueOnce(new Error('weg'))
  remote.answer('m', { answers: { a: 1 }, auto: false, text: '' })
  await vi.waitFor(() => expect(chat.state.get().error).toBe('Die Antwort kam nicht beim PC an: weg'))
  remote.stop()
  expect(pc.command).toHaveBeenLastCalledWith('job', { type: 'cancel' })
  pc.say({ type: 'cancelled' })
  await done
  expect(notices().at(-1)).toBe('Der Lauf auf dem PC wurde gestoppt.')
})

test('a plan of this device is answered here in any words, all else is for the PC', async () => {
  const pc = pcThatSays()
  const qwen = readingModel((message) => ({ want: message === 'lass es' ? 'decline' : 'edit' }))
  Object.assign(globalThis.desktopApi!, { qwen })
  const plan = { steps: [], actions: [{}], calls: [{}] }
  const card = (id: string) => ({ id, role: 'review_plan', plan, decision: null }) as unknown as ChatMessage
  const { chat, sendPrompt } = open()
  chat.say(here!, card('first'))
  await sendPrompt('lass es')
  expect(chat.state.get().messages[0]).toMatchObject({ decision: 'discarded' })
  expect(pc.submit).not.toHaveBeenCalled()
  chat.say(here!, card('second'))
  const done = sendPrompt('Musik leiser')
  await vi.waitFor(() => expect(pc.submit).toHaveBeenCalledOnce())
  pc.say({ type: 'done', result: {} })
  await done
})

test('a page that is loaded anew goes on with what the PC does for it', async () => {
  const pc = pcThatSays()
  const { chat, sendPrompt } = open()
  void sendPrompt('Schneide das')
  await vi.waitFor(() => expect(localStorage.getItem('zq_remote_jobs')).toContain('job'))
  setPcJob(here!, null)
  const later = open()
  later.remote.takeUp()
  expect(busyOf(here!)).toBe('pc')
  pc.say(
    { type: 'messages', messages: [user('Schneide das'), model('Fertig')] },
    { type: 'done', result: {} },
  )
  await vi.waitFor(() => expect(busyOf(here!)).toBeNull())
  expect(pc.submit).toHaveBeenCalledTimes(1)
  expect(texts(loadChatMessages(here))).toEqual(['Schneide das', 'Fertig'])
  await vi.waitFor(() => expect(busyOf(chat.state.get().chatId)).toBeNull())
  expect(localStorage.getItem('zq_remote_jobs')).toBe('{}')
})

test.each(['events', 'fetchVideo'])(
  'what could not be asked for stays on the PC and is fetched after the next start: %s',
  async (question) => {
    const pc = pcThatSays()
    const { job } = desktopApi!.remote
    const ask = vi.fn(job[question as 'events']).mockRejectedValueOnce(new Error('Der Schlüssel fehlt.'))
    Object.assign(job, { [question]: ask })
    const { chat, sendPrompt } = open()
    pc.say({ type: 'done', result: { video: '/pc/film.mp4' } })
    await sendPrompt('Schneide das')
    expect(chat.state.get().error).toMatch(/^Das Ergebnis vom PC kam nicht an: Der Schlüssel fehlt/)
    // Nor is it forgotten while another PC is entered, or none.
    const { config } = desktopApi!.remote
    const unknown = { state: 'gone', events: [{ type: 'error', message: 'Diesen Lauf kennt er nicht.' }] }
    const { events } = job
    for (const other of [null, { ...config, baseUrl: 'http://other' }]) {
      Object.assign(desktopApi!.remote, { config: other })
      Object.assign(job, { events: async () => unknown })
      open().remote.takeUp()
      await vi.waitFor(() => expect(busyOf(here!)).toBeNull())
    }
    Object.assign(desktopApi!.remote, { config })
    Object.assign(job, { events })
    expect(toasts.warning.mock.calls).toEqual([
      [expect.stringMatching(/^Ein anderer PC/), 0, expect.anything()],
    ])
    open().remote.takeUp()
    await vi.waitFor(() => expect(localStorage.getItem('zq_remote_jobs')).toBe('{}'))
    expect([ask.mock.calls.length, pc.submit.mock.calls.length]).toEqual([2, 1])
  },
)

test.each([
  ['Ja', true],
  ['zu teuer', false],
  // What a model takes for a yes is asked for once more.
  ['haun wir raus', null],
])('“%s” answers the price of a film that the PC makes', async (text, isAgreed) => {
  const pc = pcThatSays()
  Object.assign(desktopApi!, {
    qwen: readingModel(() => ({ want: isAgreed === null ? 'accept' : 'decline' })),
  })
  const { sendPrompt, notices } = open()
  const done = sendPrompt('Ein Film über Wale')
  const gate: ChatMessage = { id: 'gate', runId: 'run', role: 'auto_gate', estimate: null, decision: null }
  pc.say({ type: 'messages', messages: [user('Ein Film über Wale'), gate] })
  await vi.waitFor(() => expect(loadChatMessages(here).at(-1)?.role).toBe('auto_gate'))
  await sendPrompt(text)
  const decision = { type: 'call', name: 'autoDecision', args: ['gate', isAgreed] }
  if (isAgreed !== null) expect(pc.command).toHaveBeenLastCalledWith('job', decision)
  else expect([pc.command.mock.calls, notices().at(-1)]).toEqual([[], expect.stringContaining('„ja“')])
  pc.say({ type: 'done', result: {} })
  await done
})

test('a “stop” ends the work of the chat that it was written in, whichever is open once it is read', async () => {
  const pc = pcThatSays()
  const { chat, sendPrompt } = open()
  const qwen = readingModel(() => {
    chat.openChat(elsewhere!)
    return { want: 'stop' }
  })
  Object.assign(desktopApi!, { qwen })
  const done = sendPrompt('Schneide das')
  await vi.waitFor(() => expect(pcJobOf(here!)?.id).toBeTruthy())
  await sendPrompt('hoer auf damit')
  expect(pc.command).toHaveBeenLastCalledWith('job', { type: 'cancel' })
  pc.say({ type: 'cancelled' })
  await done
})

test('a request can be stopped while its videos are on their way', async () => {
  const pc = pcThatSays()
  let stop = () => {}
  pc.submit.mockImplementationOnce(() => new Promise((_, fail) => (stop = () => fail(new Error('aborted')))))
  Object.assign(desktopApi!.remote.job, { stopSending: () => stop() })
  const { remote, notices, sendPrompt } = open()
  const done = sendPrompt('Schneide das')
  await vi.waitFor(() => expect(pc.submit).toHaveBeenCalled())
  remote.stop()
  await done
  expect(notices().at(-1)).toBe('Der Lauf auf dem PC wurde gestoppt.')
})

test('a PC that is switched off is told after two minutes, and can be given up', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] })
  const pc = pcThatSays()
  pc.isAway = true
  const { remote, notices, sendPrompt } = open()
  const done = sendPrompt('Schneide das')
  await vi.advanceTimersByTimeAsync(110_000)
  expect(notices().at(-1)).toBe('Videos werden an den PC gesendet …')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(notices().at(-1)).toMatch(/^Der PC antwortet seit 2 Minuten nicht/)
  remote.stop()
  await vi.advanceTimersByTimeAsync(4000)
  await done
  expect(notices().at(-1)).toMatch(/^Ich warte nicht mehr/)
})
