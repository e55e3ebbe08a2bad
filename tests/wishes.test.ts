/*
 * Checks that a chat request leads to what was wanted, an edit, a new film or a new cut, even
 * where the model picks the wrong tool. A scripted model stands in for the real one, and ask sends
 * a request, waits for the end of the work and names the effects it finds in the stored chats and
 * the projects folder. The tests run in order within one app.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { attach, say, startChat, untilIdle } from './chat'
import { button, click, foldersIn, makeFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('wishes')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let app: RunningApp

/** What the model does with a request, right or not. */
const DOES: readonly (readonly [request: string, tool: string])[] = [
  ['kurzes Video über Wale', 'generate_video'],
  ['Schneide das Ganze neu', 'recut_in_new_project'],
  ['Das neue Video ist super', 'recut_in_new_project'],
]

prepareChain(async () => {
  llm = await startLlm([
    { reads: 'über Wale', text: '{"want": "film", "about": "Wale"}' },
    { reads: 'Schneide das Ganze neu', text: '{"want": "cut"}' },
    ({ tools, messages }) => {
      // Requests that offer no tools and match neither line above fail, so a film begins but gets
      // no script.
      if (!tools) return { status: 500, error: 'Heute keine Drehbücher.' }
      const { role, content } = messages.at(-1)!
      // Once the last message is no longer the user's, the tool has answered and the model closes.
      // ask looks for exactly these words.
      if (role !== 'user') return { text: 'Das war es.' }
      const [, name] = DOES.find(([request]) => String(content).includes(request)) ?? []
      // The start grows with the conversation, so the titles do not overlap: 4 messages give 12 to
      // 13 seconds, 6 give 18 to 19.
      const clip = { text: `Titel ${messages.length}`, start: messages.length * 3, duration: 1 }
      return {
        calls: [name ? { name, arguments: { prompt: content } } : { name: 'add_clip', arguments: { clip } }],
      } as never
    },
  ])
  app = await startChat(folder, { QWEN_BASE_URL: llm.url }, { videoeditor_agent_review: false })
})

const chats = () =>
  app.page.evaluate(() =>
    Object.entries(localStorage)
      .filter(([key]) => key.startsWith('videoeditor_chat_project_chat_'))
      .map(([key, text]) => ({ key, messages: JSON.parse(text) as ChatMessage[] })),
  )
/**
 * Hidden entries are not counted as projects.
 */
const projects = () => readdirSync(projectsRoot).filter((name) => !name.startsWith('.')).length

/** Sends a request and tells what came of it, once nothing works any more. */
async function ask(text: string, answer?: 'Ja' | 'Nein'): Promise<string[]> {
  // Counted before sending, since the request itself may add a project.
  const before = projects()
  await say(app, text)
  if (answer) await click(app.page, button(answer))
  const answersTo = async () => {
    // Looks through all stored chats, because the request need not be in the first one. The last
    // message with the same text counts, and only when the closing words come after it.
    for (const { messages } of await chats()) {
      const at = messages.findLastIndex((message) => message.role === 'user' && message.text === text)
      const answers = messages.slice(at + 1)
      if (at >= 0 && answers.some((message) => message.role === 'model' && message.text === 'Das war es.'))
        return answers
    }
    return null
  }
  await expect.poll(answersTo).not.toBeNull()
  await untilIdle(app)
  // Read once more, as further messages may have come in between the closing words and the end of
  // all work.
  const answers = (await answersTo())!
  // Only an add_clip that succeeded counts as an edit; a call that was refused leaves the list
  // empty.
  const hasEdited = answers.some(
    (message) =>
      message.role === 'run_step' && message.tools?.some(({ name, ok }) => name === 'add_clip' && ok),
  )
  return [
    ...(hasEdited ? ['edited'] : []),
    ...(answers.some(({ role }) => role.startsWith('auto_') && role !== 'auto_gate') ? ['film'] : []),
    // The first request of a chat makes its project.
    ...(before > 0 && projects() > before ? ['new cut'] : []),
  ]
}

test('an edit stays an edit, and a film that is asked for begins', async () => {
  expect(await ask('Schreib am Anfang „Unser Urlaub“ in Weiß')).toEqual(['edited'])
  expect(await ask('Mach den Titel größer')).toEqual(['edited'])
  expect(await ask('Mach mir ein kurzes Video über Wale')).toEqual(['film'])
})

test('a new cut that nobody asked for is only offered, one that was asked for begins at once', async () => {
  const { page } = app
  await click(page, 'button ::-p-text(Neuer Chat)')
  for (const [name, slot] of [
    ['Vorlage', 'Referenzvideo'],
    ['Hund', 'Zielvideo'],
  ]) {
    const path = join(folder, `${name}.mp4`)
    makeFilm(path, 3)
    await attach(app, path, slot)
  }
  // The result is not compared: this first request of the new chat makes a project, which ask may
  // report as a new cut because the test before has left projects behind.
  await ask('Schneide den Hund wie die Vorlage')
  expect(await ask('Mach das Video kürzer')).toEqual(['edited'])
  // The model calls for a new cut here, but the app asks first, and after Nein nothing at all may
  // have happened.
  expect(await ask('Das neue Video ist super', 'Nein')).toEqual([])
  // No answer is given, so a question at this point would keep the new cut from starting and the
  // test would fail.
  expect(await ask('Schneide das Ganze neu, aber ruhiger')).toEqual(['new cut'])
})
