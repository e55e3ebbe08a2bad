/*
 * Talks to the assistant in the running app and checks what short words do, what waits behind a
 * run, and where the list is scrolled. A scripted model gives the prepared answers, and films are
 * runs started inside the page whose runners wait, write messages or ask for approval. The tests
 * share one chat and lean on each other: a film approved in one is stopped in the next, and words
 * left in the field are sent by the last. Answers have to be added before the message that needs
 * them.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { defer } from '@/common/async'
import type { runRegistry } from '@/making/runs'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { say, startChat, untilIdle } from './chat'
import { button, click, makeFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('chat-in-use')
let llm: ScriptedLlm
let app: RunningApp

// The model comes first, because the app is given its address at the start.
prepareChain(async () => {
  llm = await startLlm()
  app = await startChat(folder, { QWEN_BASE_URL: llm.url })
})

const see = (text: string) => app.page.waitForSelector(`text/${text}`)
/**
 * Counts what is there at this moment without waiting, so it can also show that something is
 * absent.
 */
const count = (text: string) => app.page.$$(`::-p-text(${text})`).then((found) => found.length)
/** How far what was said last is below what is seen. */
const untilEnd = () =>
  app.page.$eval('[role=log]', (list) => list.scrollHeight - list.scrollTop - list.clientHeight)

/** The assistant plans a title. */
const willPlan = (text: string, start: number) =>
  llm.add(
    { calls: [{ name: 'add_clip', arguments: { clip: { text, start, duration: 1 } } }] },
    `${text} ist vorbereitet.`,
  )

/** A film that waits for its price, and works until it is stopped. */
function offerFilm() {
  // Runs inside the page, so the registry comes from its globals and the import at the top is a
  // type alone.
  const { runs } = globalThis as { runs?: typeof runRegistry }
  const chatId = localStorage.getItem('videoeditor_active_chat')!
  const started = runs!.startRun({
    kind: 'pro',
    chatId,
    prompt: 'Ein Film über Wale',
    async runner({ io, ctl }) {
      if (!(await io.awaitApproval({ costUsd: 12.4 }))) return { outcome: 'cancelled', declined: true }
      // Once approved, the run has no end of its own. It counts as working until something aborts
      // it, which lets later messages pile up behind it.
      await new Promise((done) => ctl.signal.addEventListener('abort', done))
      return { outcome: 'cancelled' }
    },
  })
  // waitForFunction calls this again until it returns true, so a start that was refused is tried
  // again and a successful one isn't repeated.
  return started !== null
}

test('“ja” applies a plan, and “Rückgängig” takes it back', async () => {
  llm.add('Wale im Meer')
  willPlan('Eins', 0)
  await say(app, 'Mach einen Titel Eins')
  await see('Änderungen in die Zeitleiste übernehmen')
  await untilIdle(app)
  await say(app, 'ja')
  await see('Das hat sich geändert')
  await say(app, 'Rückgängig')
  await see('Zurückgenommen')
})

test('beside a price and a plan a short word means what was shown last', async () => {
  const { page } = app
  await untilIdle(app)
  await page.waitForFunction(offerFilm)
  await see('Vor dem Generieren bestätigen')
  willPlan('Zwei', 3)
  await say(app, 'Mach einen Titel Zwei')
  await see('Zwei ist vorbereitet.')
  await see('Änderungen in die Zeitleiste übernehmen')
  // The plan was shown after the price, so “nein” discards the plan and leaves the film waiting.
  await say(app, 'nein')
  await see('Verworfen')
  // The price is no longer what was shown last, so this “ja” brings a question naming the film and
  // its cost, 12.4 written as $12.40. The count of 0 shows that nothing has begun, and the second
  // “ja” starts it.
  await say(app, 'ja')
  await see('„Ein Film über Wale“ kostet etwa $12.40. Soll es so beginnen?')
  expect(await count('Bestätigt — der Lauf läuft.')).toBe(0)
  await say(app, 'ja')
  await see('Bestätigt — der Lauf läuft.')
})

test('after “Stopp” what waits is held, and “weiter” goes on', async () => {
  const { page } = app
  // The film approved in the test before is still working, so this request has to wait.
  await say(app, 'Danach einen Titel Drei')
  await page.waitForSelector('ul[aria-label="Wartende Anweisungen"]')
  await see('Wie weit er ist, steht darüber.')
  // Aborts the film, which ends its runner. The waiting request mustn't start just because the way
  // is free.
  await say(app, 'Stopp')
  await untilIdle(app)
  await page.waitForSelector('ul[aria-label="Wartende Anweisungen"] ::-p-text(Angehalten)')
  llm.add('Weiter geht es.')
  willPlan('Drei', 6)
  await say(app, 'weiter')
  await see('Drei ist vorbereitet.')
})

test('who reads what was said before stays there while a run works, until they write', async () => {
  const { page } = app
  await untilIdle(app)
  await page.evaluate(() => {
    const { runs } = globalThis as { runs?: typeof runRegistry }
    runs!.startRun({
      kind: 'pro',
      chatId: localStorage.getItem('videoeditor_active_chat')!,
      prompt: 'Ein Film über Möwen',
      async runner({ io, ctl }) {
        // A message every 40 ms keeps the list growing until the run is stopped, so number 70
        // comes after about three seconds.
        for (let i = 0; !ctl.signal.aborted; i++) {
          io.pushMessage({ id: `scene-${i}`, role: 'model', text: `Szene ${i}` })
          await new Promise((done) => setTimeout(done, 40))
        }
        return { outcome: 'cancelled' }
      },
    })
  })
  await see('Szene 70')
  expect(await untilEnd()).toBeLessThan(8)
  await page.$eval('[role=log]', (list) => list.scrollBy(0, -300))
  await see('Szene 80')
  // Scrolled up by 300 and then passed by further messages, the end must be more than 300 away. A
  // list that followed them would be close to 0.
  expect(await untilEnd()).toBeGreaterThan(300)
  // Also the earliest of them.
  const earliest = () => page.$eval('[data-message=model]', (message) => message.textContent)
  await page.$eval('[role=log]', (list) => list.scrollTo({ top: 0 }))
  // The topmost message in the page is compared before and after more arrive: it mustn't be
  // dropped while somebody is reading it.
  const read = await earliest()
  await see('Szene 90')
  expect(await earliest()).toBe(read)
  await click(page, button('Frühere Nachrichten zeigen'))
  await see('Mach einen Titel Eins')
  await say(app, 'Stopp')
  await untilIdle(app)
  await expect.poll(untilEnd).toBeLessThan(8)
  // The answer comes together with the question.
  await page.$eval('[role=log]', (list) => list.scrollBy(0, -300))
  // Makes sure that the list really is away from its end, or the last check would hold without any
  // scrolling.
  await expect.poll(untilEnd).toBeGreaterThan(290)
  await say(app, '/hilfe')
  await see('Unbekannter Befehl')
  await expect.poll(untilEnd).toBeLessThan(8)
})

test('what comes after an approval is in sight, also behind a card higher than the chat, and who was writing goes on', async () => {
  const { page } = app
  await untilIdle(app)
  await page.evaluate(() => {
    const { runs } = globalThis as { runs?: typeof runRegistry }
    runs!.startRun({
      kind: 'pro',
      chatId: localStorage.getItem('videoeditor_active_chat')!,
      prompt: 'Ein Film über Robben',
      async runner({ io }) {
        // Twenty entries make the card higher than the chat, so its button and what follows can't
        // be in sight by themselves.
        const items = Array.from({ length: 20 }, (_, i) => ({
          id: `${i}`,
          title: `Robbe ${i}`,
          text: 'Schläft.',
        }))
        await io.awaitReview({ stage: 'script', title: 'Drehbuch', items })
        for (let i = 0; i < 5; i++) {
          await new Promise((done) => setTimeout(done, 100))
          io.pushMessage({ id: `seal-${i}`, role: 'model', text: `Robbe ${i} ist fertig.` })
        }
        return { outcome: 'done' }
      },
    })
  })
  const approve = await page.waitForSelector('::-p-xpath(//button[.="Freigeben" and not(@disabled)])')
  const field = '[aria-label="Prompt"]'
  await click(page, field)
  // Half a sentence stays in the field while the approval is clicked. The rest is typed without
  // clicking the field again, so it arrives there if the focus came back.
  await page.keyboard.type('Und ')
  await approve!.scrollIntoView()
  // The list notices that it was scrolled.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))))
  await approve!.click()
  await see('Robbe 4 ist fertig.')
  await page.keyboard.type('Möwen')
  expect(await page.$eval(field, (element) => (element as HTMLTextAreaElement).value)).toBe('Und Möwen')
  await untilIdle(app)
  expect(await untilEnd()).toBeLessThan(8)
})

test('of a voice and a clip that are judged one is heard, and none beneath the editor', async () => {
  const { page } = app
  const clip = join(folder, 'Robben.mp4')
  // Half a minute is long enough for the film to be still playing when it is checked, so a pause
  // isn't just its end. The same file serves as voice and as clip.
  makeFilm(clip, 30, { hasSound: true })
  await page.evaluate((url) => {
    const { runs } = globalThis as { runs?: typeof runRegistry }
    runs!.startRun({
      kind: 'pro',
      chatId: localStorage.getItem('videoeditor_active_chat')!,
      prompt: 'Ein Film über Robben',
      async runner({ io }) {
        const items = [
          { id: 'voice', title: 'Wer erzählt', audio: { url } },
          { id: 'clip', title: 'Was man sieht', video: { url } },
        ]
        await io.awaitReview({ round: 1, items })
        return { outcome: 'done' }
      },
    })
  }, clip)
  await see('Was man sieht')
  const play = (player: Element) => (player as HTMLMediaElement).play()
  await page.$eval('article audio', play)
  await page.$eval('article video', play)
  // Lists the elements that aren't paused, hidden ones too. VIDEO alone means that starting the
  // clip paused the voice.
  const heard = () =>
    page.$$eval('audio, video', (all) => all.flatMap(({ paused, tagName }) => (paused ? [] : tagName)))
  await expect.poll(heard).toEqual(['VIDEO'])
  await click(page, '::-p-xpath(//button[contains(.,"Projekt öffnen")])')
  await expect.poll(heard).toEqual([])
})

test('a request that is taken back in the editor stands there once, before what was written since', async () => {
  const { page } = app
  await click(page, '[role=tab] ::-p-text(KI-Chat)')
  const { promise, resolve } = defer<void>()
  // The answer is held back by the promise, so the request is still open when it is stopped.
  llm.add({ reads: 'Und Möwen im Wind', until: promise, text: '{}' })
  // Adds to “Und Möwen”, which an earlier test left in the field, so the request reads “Und Möwen
  // im Wind”.
  await say(app, ' im Wind')
  await page.keyboard.type('Nur kurz')
  // A hidden chat can have the same button, so those inside a hidden element are left out.
  await click(page, '::-p-xpath(//button[@aria-label="Generieren stoppen"][not(ancestor::*[@hidden])])')
  const written = () => page.$$eval('[aria-label=Prompt]', (all) => (all.at(-1) as HTMLTextAreaElement).value)
  await expect.poll(written).toBe('Und Möwen im Wind\nNur kurz')
  // Released after the check, since an earlier answer would finish the request that is to be taken
  // back.
  resolve()
})
