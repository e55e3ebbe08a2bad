import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { attach, say, startChat, untilIdle } from './chat'
import { click, foldersIn, makeFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('wishes')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let app: RunningApp

prepareChain(async () => {
  // A model that has one answer to everything: it writes a title.
  llm = await startLlm([
    ({ tools, messages }) => {
      if (!tools) return { status: 500, error: 'Heute keine Drehbücher.' }
      if (messages.at(-1)!.role !== 'user') return { text: 'Das war es.' }
      const text = `Titel ${messages.length}`
      const clip = { text, start: messages.length * 3, duration: 1 }
      return { calls: [{ name: 'add_clip', arguments: { clip } }] }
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
const projects = () => readdirSync(projectsRoot).filter((name) => !name.startsWith('.')).length

/** Sends a request and tells what came of it, once nothing works any more. */
async function ask(text: string, isFirst = false): Promise<string[]> {
  const [before, known] = [projects(), await chats()]
  await say(app, text)
  const answersTo = async () => {
    for (const { key, messages } of await chats()) {
      // A new cut has a chat of its own, with the same words.
      if (before > 0 && !isFirst && !known.some((chat) => chat.key === key)) continue
      const at = messages.findLastIndex((message) => message.role === 'user' && message.text === text)
      const answers = messages.slice(at + 1)
      if (at >= 0 && answers.some((message) => message.role === 'model' && message.text === 'Das war es.'))
        return answers
    }
    return null
  }
  await expect.poll(answersTo).not.toBeNull()
  await untilIdle(app)
  const answers = (await answersTo())!
  const hasEdited = answers.some(
    (message) =>
      message.role === 'run_step' && message.tools?.some(({ name, ok }) => name === 'add_clip' && ok),
  )
  return [
    ...(hasEdited ? ['edited'] : []),
    ...(answers.some(({ role }) => role.startsWith('auto_')) ? ['film'] : []),
    // The first request of a chat makes its project.
    ...(before > 0 && projects() > before ? ['new cut'] : []),
  ]
}

test('those who ask for an edit get one, those who ask for a film get a run, and nobody both', async () => {
  const wishes: [string, string][] = [
    ['Schreib am Anfang „Unser Urlaub“ in Weiß', 'edited'],
    ['Füge eine neue Videospur hinzu', 'edited'],
    ['Mach noch einen Schnitt bei 12 Sekunden', 'edited'],
    ['Mach den Titel größer', 'edited'],
    ['Kürze den zweiten Clip vorne um 1,2 Sekunden', 'edited'],
    ['Leg ein Bild über den Titel', 'edited'],
    ['Die Musik soll unter der Stimme leiser sein', 'edited'],
    ['Mach mir ein kurzes Video über Wale', 'film'],
    ['Erstelle einen Werbespot für meine Bäckerei', 'film'],
    ['Dreh mir eine kleine Doku über Vulkane', 'film'],
    ['Erzeug bitte einen Film von einem Fuchs im Schnee', 'film'],
  ]
  for (const [wish, expected] of wishes) expect([wish, ...(await ask(wish))]).toEqual([wish, expected])
})

test('with videos in the chat a new cut gets its own project, and an edit stays an edit', async () => {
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
  await ask('Schneide den Hund wie die Vorlage', true)
  const wishes: [string, string][] = [
    ['Füge noch einen Clip am Ende ein', 'edited'],
    ['Mach hier noch einen Schnitt', 'edited'],
    ['Lösche die anderen Clips', 'edited'],
    ['Mach das Video kürzer', 'edited'],
    ['Stell den Ton etwas lauter', 'edited'],
    ['Mach noch einen Schnitt mit anderen Szenen', 'new cut'],
    ['Schneide das Ganze neu, aber ruhiger', 'new cut'],
    ['Mach ein neues Video daraus, diesmal lustig', 'new cut'],
    ['Ich hätte gern mehr Szenen mit dem Hund', 'new cut'],
  ]
  for (const [wish, expected] of wishes) expect([wish, ...(await ask(wish))]).toEqual([wish, expected])
})
