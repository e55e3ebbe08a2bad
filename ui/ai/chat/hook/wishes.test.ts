import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { finishChatRun, patchChatRun, startChatRun } from '@/making/chat/records'
import { projectChatId } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { type Runner, runRegistry } from '@/making/runs'
import { currentProject } from '@/making/world/projects'
import { openEditor } from '@/making/world/projects/testing'
import { queuedChatMessages } from '../queue'
import { createChat } from './chat'
import { createSender } from './send'

vi.mock('@/ui/shell/toast', () => ({
  globalToast: { info: vi.fn(), error: vi.fn(), success: vi.fn() },
}))

const CHANGES = [
  'Die Musik leiser',
  'Die Musik leiser bitte',
  'Mach die Musik leiser',
  'Kannst du die Musik leiser machen?',
  'Der Titel soll größer sein',
  'Kannst du den Titel größer machen?',
  'Danach mach den Titel größer',
  'Untertitel weg',
  'Untertitel dazu',
  'Kannst du danach Untertitel hinzufügen?',
  'Mehr Kontrast',
  'Rückgängig',
  'Mach das Video kürzer',
  'Füg am Ende ein Logo ein',
  'Lösch den letzten Clip',
  'Schneide die Pausen raus',
  'Teile den Clip bei 3 Sekunden',
  'Andere Musik bitte',
  'Exportiere das als MP4',
  'Stell die Lautstärke auf 50 %',
  'Szene 3 raus',
  'Benenne Clip 2 neu',
  'Zeig mir Clip 3 noch mal',
  'Mach Clip 2 neu: der Dampf soll größer sein',
  'Clip 3 sieht zu dunkel aus, mach ihn heller',
  'Mach einen Titel über den Strand',
  'Leg ein Video über den Titel',
  'Weiter mit dem Titel: mach ihn rot',
  'Verschieb den Titel nach oben',
  'Schreib am Anfang „Unser Urlaub“ in Weiß',
]
const TALK = [
  'Wie lang ist der Film?',
  'Was kostet das?',
  'Warum haben Zebras Streifen?',
  'Ist der Film schon fertig?',
  'Wo finde ich die fertigen Videos?',
  'Warum dauert das so lange?',
  'Kannst du auch schneiden?',
  'Danke, sehr schön!',
  'Clip 2 sieht toll aus!',
  'Super gemacht, gefällt mir',
  'Clip 2 nicht neu machen!',
  'Bitte kein neues Video',
  'Das gefällt mir nicht',
  'Noch nicht anfangen',
  'Hallo',
  'Der Anfang gefällt mir nicht',
  'Das Ende ist zu lang',
  'Ich finde das Intro langweilig',
  'Das Video ruckelt an manchen Stellen',
  'Am Anfang fehlt ein Titel',
  'Wie findest du den Anfang',
  'Tolle Musik',
  'Schön! Das Ende gefällt mir aber nicht.',
  'Warum ist der Anfang schwarz?',
  'Danke für das Video über Wale',
  'Dreh das Video um 90 Grad',
  'Mach ein Standbild vom letzten Clip',
  'Erstelle ein Thumbnail für das Video',
  'Mach einen Trailer zum Film',
  'Mach ein Reel für Instagram',
]
const FILMS = [
  'Ein Film über Möwen',
  'Mach mir ein kurzes Video über Wale',
  'Mach noch ein Video über Delfine',
  'Ein Video über die Legende von Troja',
  'Kannst du einen Film von einem Fuchs im Schnee machen?',
  'Erstelle einen Werbespot für meine Bäckerei',
  'Super, und jetzt ein Film über Elefanten',
  'Ich möchte ein Video über den Herbst',
]
/** They say what something is about, and no more. */
const SUBJECTS = [
  'Produktvorstellung für meine neue Kerzenkollektion. Warme Farben, ruhiges Tempo, 20 Sekunden.',
  'Reise-Reel aus Lissabon: Sonnenaufgang, Straßenbahn, Pastéis de Nata — Schnitte auf den Beat.',
  'Erkläre in 45 Sekunden, wie Kompostieren funktioniert. Freundlicher Ton, mit Untertiteln.',
  'Zwei Schwestern erben eine Bäckerei',
  'Der Herbst in den Bergen',
  'Die drei kleinen Schweinchen bauen ein Haus',
  'Es war einmal ein König',
  'Rom an einem Tag',
  'Ein Fuchs sucht Freunde. Die Musik soll am Ende leiser werden.',
]

let chats = 0
beforeEach(() => void stubPageStorage())
afterEach(() => currentProject.set(null))

const made: Runner = async ({ io }) => {
  const label = 'In der Timeline: „Wale“ — 6 Clips'
  io.pushMessage({ id: io.nextMsgId(), role: 'auto_step', phase: 'commit', status: 'done', label })
  return { outcome: 'done' }
}

/** A chat with its editor, and what its requests become. */
async function room(aiVideos: boolean, film: 'no film' | 'a finished film' | 'a film on its way') {
  const pinnedChatId = projectChatId(`${String(++chats).padStart(8, '0')}-7777-3333-4444-555555555555`)!
  const agent = openEditor('/projects/film', project([track('v', [clip('a', 0, 4)])])).open
  const chat = createChat(() => ({ pinnedChatId, agent }))
  const { sendPrompt } = createSender(chat, () => ({ pinnedChatId, agent }))
  const stop = chat.mount()
  let end = () => {}
  const running: Runner = () => new Promise((done) => void (end = () => done({ outcome: 'done' })))
  runRegistry.setRunner('auto', film === 'a film on its way' ? running : made)
  chat.setAiVideos(true)
  const first = film === 'no film' ? undefined : sendPrompt('Ein Film über Wale')
  if (film === 'a finished film') await first
  else if (first) await vi.waitFor(() => expect(runRegistry.hasActiveRun(pinnedChatId)).toBe(true))
  chat.setAiVideos(aiVideos)

  const kinds: string[] = []
  for (const kind of ['standard', 'auto'] as const)
    runRegistry.setRunner(kind, async ({ job }) => {
      kinds.push(job.kind)
      return { outcome: 'done' }
    })
  return {
    async becomes(text: string) {
      kinds.length = 0
      await sendPrompt(text)
      return kinds[0] ?? queuedChatMessages(pinnedChatId).at(-1)?.opts.mode
    },
    async close() {
      end()
      await first
      stop()
    },
  }
}

test.each([
  [true, 'no film', [...FILMS, ...SUBJECTS]],
  [true, 'a finished film', FILMS],
  [true, 'a film on its way', FILMS],
  [false, 'no film', []],
  [false, 'a finished film', []],
  [false, 'a film on its way', []],
] as const)('with “KI-Videos” %s and %s, a film is made of what asks for one', async (on, film, expected) => {
  const { becomes, close } = await room(on, film)
  const ordered: string[] = []
  for (const wish of [...CHANGES, ...TALK, ...FILMS, ...SUBJECTS])
    if ((await becomes(wish)) === 'auto') ordered.push(wish)
  expect(ordered).toEqual(expected)
  await close()
})

test('what follows a film that was stopped changes its order, and is no film of its own', async () => {
  const pinnedChatId = projectChatId('88888888-7777-3333-4444-555555555555')!
  const agent = openEditor('/projects/film', project([])).open
  const chat = createChat(() => ({ pinnedChatId, agent }))
  chat.setAiVideos(true)
  const { sendPrompt } = createSender(chat, () => ({ pinnedChatId, agent }))
  const kinds: string[] = []
  const stopped: Runner = async ({ job: { chatId, prompt, kind } }) => {
    kinds.push(kind)
    startChatRun({ chatId, mode: kind, prompt })
    if (kind === 'auto') patchChatRun(chatId, { autoRunId: 'r1' })
    finishChatRun(chatId, { status: kind === 'auto' ? 'stopped' : 'done' })
    return { outcome: kind === 'auto' ? 'cancelled' : 'done' }
  }
  for (const kind of ['standard', 'auto'] as const) runRegistry.setRunner(kind, stopped)
  const said = ['Wale', 'Auf Englisch bitte', 'Lieber nur 30 Sekunden', 'Wale', 'Die Römer']
  for (const text of said) await sendPrompt(text)
  expect(kinds).toEqual(['auto', 'standard', 'standard', 'auto', 'auto'])
})

test('who wants a film that failed tried again keeps what is made of it, also after asking why', async () => {
  const pinnedChatId = projectChatId('77777777-7777-3333-4444-555555555555')!
  const agent = openEditor('/projects/film', project([])).open
  const manifest = { version: 1, runId: 'r1', phase: 'video', brief: { prompt: 'Wale' }, assets: {} }
  const data = new TextEncoder().encode(JSON.stringify(manifest))
  const fs = { exists: async () => ({ exists: true }), readFile: async () => ({ success: true, data }) }
  const ffmpeg = { getMetadata: async () => ({ success: false, error: 'ENOENT: no such file' }) }
  vi.stubGlobal('desktopApi', { fs, ffmpeg })
  const inputs = () => ({ pinnedChatId, agent })
  const chat = createChat(inputs)
  chat.setAiVideos(true)
  const { sendPrompt } = createSender(chat, inputs)
  const begun: unknown[] = []
  runRegistry.setRunner('auto', async ({ job: { chatId, prompt }, resume }) => {
    begun.push(resume?.runId ?? prompt)
    startChatRun({ chatId, mode: 'auto', prompt })
    patchChatRun(chatId, { autoRunId: 'r1' })
    finishChatRun(chatId, { status: 'error' })
    return { outcome: 'error' }
  })
  runRegistry.setRunner('standard', async ({ job: { chatId, prompt } }) => {
    begun.push(prompt)
    startChatRun({ chatId, mode: 'standard', prompt })
    finishChatRun(chatId)
    return { outcome: 'done' }
  })
  const said = ['Wale', 'Versuch es noch mal', 'Was ist passiert?', 'Nochmal bitte', 'Noch mal von vorn']
  for (const text of said) await sendPrompt(text)
  expect(begun).toEqual(['Wale', 'r1', 'Was ist passiert?', 'r1', 'Noch mal von vorn'])
  const attachments = [{ slot: 'target' as const, fileName: 'wal.mp4', sourcePath: '/wal.mp4' }]
  await sendPrompt('Versuch es noch mal', false, { attachments })
  expect(chat.state.get().error, 'with a video, it is made of that').toContain('angehängten Videos')
  vi.unstubAllGlobals()
})

test('what is said of the clips of a project that is not open orders no film either', async () => {
  const pinnedChatId = projectChatId('99999999-7777-3333-4444-555555555555')!
  const modes: unknown[] = []
  const onProjectHandoff = async (_text: string, mode: unknown) => {
    modes.push(mode)
    return { ok: true, chatId: pinnedChatId }
  }
  const inputs = () => ({ onProjectHandoff, pinnedChatId })
  const chat = createChat(inputs)
  chat.setAiVideos(true)
  const { sendPrompt } = createSender(chat, inputs)
  for (const text of ['Der Anfang gefällt mir nicht', 'Rom an einem Tag']) await sendPrompt(text)
  expect(modes).toEqual(['standard', 'auto'])
})

test('what is said of a film whose project is still being made orders no other one', async () => {
  const inputs = () => ({ onProjectHandoff: () => new Promise<never>(() => {}) })
  const chat = createChat(inputs)
  chat.setAiVideos(true)
  const { sendPrompt } = createSender(chat, inputs)
  void sendPrompt('Wale')
  for (const text of ['Auf Englisch bitte', 'Ein Film über Möwen']) await sendPrompt(text)
  const waiting = queuedChatMessages(chat.state.get().chatId)
  expect(waiting.map(({ opts }) => opts.mode)).toEqual(['standard', 'auto'])
})
