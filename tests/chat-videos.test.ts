import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { startVideoSite } from '@/platform/standins/videosite'
import type { RunningApp } from './app'
import { attach, say, section, startChat } from './chat'
import { savedFilm } from './films'
import { button, click, foldersIn, makeFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('chat-videos')
let llm: ScriptedLlm
let site: Awaited<ReturnType<typeof startVideoSite>>
let app: RunningApp

prepareChain(async () => {
  ;[llm, site] = await Promise.all([startLlm(), startVideoSite()])
  app = await startChat(folder, { ...site.env, QWEN_BASE_URL: llm.url })
})

/** What the model was told with the last request. */
const told = () =>
  llm.requests
    .findLast(({ body }) => body?.tools)!
    .body!.messages.map(({ content }) => String(content))
    .join('\n')

test('a message waits for its linked video; long ones load only when the user insists', async () => {
  const { page } = app
  // The system takes its name for that of a text.
  const cut = join(folder, 'Vorlage.ts')
  makeFilm(cut, 3)
  await attach(app, cut, 'Referenzvideo')
  // Beside films to work with, nothing else tells which one is followed.
  await page.waitForSelector('text/Referenzvideo')

  await click(page, 'button[title^="Video über einen Link"]')
  await page.keyboard.type(`${site.url}/watch?v=lecture00001\n${site.url}/watch?v=harbour00001`)
  await click(page, button('Als Ziele (2)'))
  await page.waitForSelector('text/Das Video ist 90 Minuten lang.')
  await page.waitForSelector('button[title="Trotzdem laden"]')
  await page.keyboard.press('Escape')
  llm.add({ text: 'Hafen' }, { text: 'Alles liegt bereit.', times: 2 })
  await say(app, 'Schneide den Hafen wie die Vorlage')
  await page.waitForSelector('text/Alles liegt bereit.')
  await page.waitForSelector('[role=log] button[title="Ansehen"] ::-p-text(Der Hafen von Lissabon)')
  expect(told()).toMatch(/"Vorlage\.ts" is only the example to follow/)
  expect(told()).toMatch(/"Der Hafen von Lissabon[^"]*" is the medium [\w-]+, 40\.0 s long/)
})

/** As a run keeps an analysis of a film. */
const keepAnalysis = (path: string) =>
  desktopApi!.library.save({
    kind: 'target_analysis',
    name: 'Ziel: Meer',
    payload: JSON.stringify({ deep_analysis_markdown: '# Bericht\n\nViel Wasser.' }),
    files: [{ role: 'video', path, uploadName: 'Meer.mp4' }],
  })

test('what is saved can be read, renamed and used for the next request', async () => {
  const { page } = app
  const film = join(foldersIn(folder).projectsRoot, 'meer.mp4')
  makeFilm(film, 2)
  await page.evaluate(keepAnalysis, film)
  await click(page, section('Gespeichert'))
  const card = 'article[aria-label="Ziel: Meer"]'
  await click(page, `${card} ::-p-text(Inhalt)`)
  await page.waitForSelector('[role=dialog] ::-p-text(Viel Wasser.)')
  await page.keyboard.press('Escape')
  await click(page, `${card} button[title="Umbenennen"]`)
  await page.keyboard.press('End')
  await page.keyboard.type(' bei Nacht')
  await page.keyboard.press('Enter')

  await click(page, 'article[aria-label="Ziel: Meer bei Nacht"] ::-p-text(Im Pro-Chat verwenden)')
  await page.waitForSelector('button[aria-label="Meer.mp4 ansehen"] img')
  // The model finds the medium in what it is told.
  llm.add(({ messages }) => {
    const [, mediaId] = /"Meer\.mp4" is the medium ([\w-]+)/.exec(String(messages.at(-1)?.content)) ?? []
    const clip = { type: 'video', mediaId, start: 0, duration: 2 }
    return mediaId ? { calls: [{ name: 'add_clip', arguments: { clip } }] } : undefined
  })
  llm.add({ text: 'Das Meer ist drin.', times: 2 })
  await say(app, 'Nimm das Meer dazu')
  await page.waitForSelector('text/Das Meer ist drin.')
  await click(page, button('Änderungen in die Zeitleiste übernehmen'))
  await expect
    .poll(() => {
      const { tracks } = savedFilm(folder)
      return tracks.flatMap(({ clips }) => clips.map(({ type, duration }) => [type, duration]))
    })
    .toEqual([['video', 2]])

  // What a run works with can't be deleted.
  await page.waitForSelector('section[aria-label="Standard-Lauf"]', { hidden: true })
  await click(page, section('Gespeichert'))
  await click(page, 'article[aria-label="Ziel: Meer bei Nacht"] button[title="Löschen"]')
  await click(page, `[role=dialog] ${button('Löschen')}`)
  await page.waitForSelector('text/Hier landen Analysen und Schnittpläne')
})

test('a message goes out once its linked video is there, also when nothing shows its chat by then', async () => {
  const { page } = app
  await click(page, section('KI-Chat'))
  await click(page, 'button ::-p-text(Neuer Chat)')
  await click(page, section('Startseite'))
  await click(page, '[data-project]')
  await click(page, '[role=tab] ::-p-text(KI-Chat)')
  const link = 'button[starts-with(@title, "Video über einen Link")]'
  await click(page, `::-p-xpath(//${link}[not(ancestor::*[@hidden])])`)
  await page.keyboard.type(`${site.url}/watch?v=harbour00001`)
  await click(page, '::-p-xpath(//button[starts-with(normalize-space(.), "Als Ziel")])')
  await page.keyboard.press('Escape')
  llm.add({ text: 'Der Hafen liegt bereit.', times: 2 })
  await say(app, 'Noch ein Hafen')
  await click(page, '[role=tab] ::-p-text(Eigenschaften)')
  await expect.poll(told).toContain('Noch ein Hafen')
})
