/*
 * Plays the chat assistant against a scripted model: each test queues the model's answers with
 * `llm.add`, sends a request with `say`, and checks the timeline, the panels or what the tool
 * reported back. All but the last test share one application and one project, so many of them end
 * by undoing their edits. Edits wait as a plan until they are applied, unless `applyAtOnce` has
 * switched the review off. That setting and the chat's older cards carry over to later tests.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { type RunningApp, startApp } from './app'
import { say } from './chat'
import {
  button,
  click,
  foldersIn,
  makeFilm,
  prepareTests,
  pressKeys,
  saveProject,
  startWithFilm,
  testFolder,
} from './helpers'

const folder = testFolder('assistant')
let llm: ScriptedLlm
let app: RunningApp

prepareTests(async () => {
  // The model has to run first, because the application gets its address at the start.
  llm = await startLlm()
  app = await startWithFilm(folder, { QWEN_BASE_URL: llm.url })
  await click(app.page, 'button ::-p-text(KI-Chat)')
})

const field = 'aside textarea[aria-label="Prompt"]'
const reviewSwitch = 'button[title="Änderungen werden vor dem Anwenden gezeigt"]'
/**
 * Can be called in any test: when no button has the title of a review that is on, nothing is
 * clicked, so a second call does not switch it on again.
 */
const applyAtOnce = async () => {
  // `$` looks only once. Without this wait, a panel that is still being drawn would pass for one
  // with the review off.
  await app.page.waitForSelector(field)
  await (await app.page.$(reviewSwitch))?.click()
}
/** A clip shows in more than one place. */
const clips = async () => [
  ...new Set(
    await app.page.$$eval('[data-clip-id]', (found) =>
      found.map((clip) => clip.getAttribute('data-clip-id')!),
    ),
  ),
]
/** What the last tool answered to the model. */
const lastResult = () => JSON.parse(String(llm.requests.at(-1)!.body.messages.at(-1)!.content))

test('a request is prepared as a plan, applied, and taken back with one undo', async () => {
  const [clipId] = await clips()
  llm.add({ calls: [{ name: 'list_state', arguments: {} }] })
  // The second answer is used once the result of `list_state` has gone back to the model; the
  // third closes the turn.
  llm.add({ calls: [{ name: 'split_clip', arguments: { clipId: clipId!, splitTime: 2 } }], callsAs: 'tag' })
  llm.add('Ich habe den Schnitt bei 2 s vorbereitet.')
  await say(app, 'Teile den Clip bei 2 s')
  await app.page.waitForSelector('text/bei 2 s teilen')
  // The plan is only shown so far, so the timeline must still have the one clip.
  expect(await clips()).toEqual([clipId])
  await click(app.page, button('Änderungen in die Zeitleiste übernehmen'))
  await expect.poll(clips).toHaveLength(2)
  await pressKeys(app.page, 'Control+KeyZ')
  await expect.poll(clips).toEqual([clipId])

  // In the field it brings back the words that were deleted there, and then takes back all that were typed.
  const prompt = () => app.page.$eval(field, (area) => (area as HTMLTextAreaElement).value)
  await click(app.page, field)
  await app.page.keyboard.type('Und jetzt')
  for (const keys of ['Control+KeyA', 'Backspace', 'Control+KeyZ']) await pressKeys(app.page, keys)
  expect(await prompt()).toBe('Und jetzt')
  await pressKeys(app.page, 'Control+KeyZ')
  expect(await prompt()).toBe('')
  // The undo keys pressed in the field must not have reached the timeline.
  expect(await clips()).toEqual([clipId])
})

test('the film is rendered as a plan has left it, in the chat', async () => {
  const { page } = app
  const [clipId] = await clips()
  // Source seconds 1 to 3 are kept, which gives the 2 s of `newDuration`, moved to the start of
  // the timeline.
  const cut = { clipId, newStart: 0, newDuration: 2, newInPoint: 1, newOutPoint: 3 }
  llm.add({ calls: [{ name: 'trim_clip', arguments: cut }] }, 'Zwei Sekunden sind geblieben.')
  await say(app, 'Lass nur zwei Sekunden')
  await page.waitForSelector('text/Zwei Sekunden sind geblieben.')
  const apply = button('Änderungen in die Zeitleiste übernehmen')
  await click(page, apply)
  // The card of an earlier plan offers the film, too.
  await page.waitForSelector(apply, { hidden: true })
  await click(page, button('Vorschau rendern'))
  const film = 'section[aria-label="Schritt 6 — Render fertig"] video'
  await page.waitForSelector(film)
  // Rounded to a tenth, so a file that is a frame too long still counts: 2.03 becomes 2.
  const lengthOf = (video: Element) => Math.round((video as HTMLVideoElement).duration * 10) / 10
  // Until its metadata has loaded, a video's duration is NaN, which the poll simply tries again.
  await expect.poll(() => page.$eval(film, lengthOf)).toBe(2)
  // Takes back the trim, as the next test counts on source seconds up to 6.
  await pressKeys(page, 'Control+KeyZ')
})

test('two plans in a row are both applied, and a place is shown without one', async () => {
  const { page } = app
  const [clipId] = await clips()
  // Takes 1.2 s off the front and leaves the end where it was: 1.2 + 4.8 = 6 on the timeline, and
  // 1.2 to 6 in the source.
  const cut = { clipId, newStart: 1.2, newDuration: 4.8, newInPoint: 1.2, newOutPoint: 6 }
  llm.add({ calls: [{ name: 'trim_clip', arguments: cut }] }, 'Der Anfang ist dran.')
  await say(app, 'Kürze ihn vorne um 1,2 s')
  await page.waitForSelector('text/Der Anfang ist dran.')
  const quieter = { name: 'update_clip_prop', arguments: { clipId, property: 'volume', value: 35 } }
  // One answer holds an edit, which has to wait for approval, and a move of the playhead, which
  // does not.
  llm.add({ calls: [quieter, { name: 'set_playhead', arguments: { time: 2.5 } }] }, 'Der Ton ist dran.')
  await say(app, 'Mach ihn leiser und zeig mir 2,5 s')
  await page.waitForSelector('text/Der Ton ist dran.')
  // Half a second is 15 frames here, so 2.5 s reads 02:15. It shows before any plan is applied.
  await page.waitForSelector('text/00:00:02:15')
  const applied = () => page.$$eval('::-p-text(1 Änderung angewendet)', (found) => found.length)
  const changed = () => page.$$eval('::-p-text(Das hat sich geändert)', (found) => found.length)
  // Earlier tests have left cards with the same words in the chat, so only the increase tells
  // something.
  const [before, earlier] = [await applied(), await changed()]
  // Waiting for the count after each click keeps the second click from coming before the first
  // plan is done.
  for (const count of [1, 2]) {
    await click(page, button('Änderungen in die Zeitleiste übernehmen'))
    await expect.poll(applied).toBe(before + count)
  }
  await expect.poll(changed).toBe(earlier + 2)
  // Each plan is an undo step of its own, so two are needed.
  for (const _ of [1, 2]) await pressKeys(page, 'Control+KeyZ')
})

test('without the review the edit is on the timeline at once, also when nobody could check it', async () => {
  const [clipId] = await clips()
  await applyAtOnce()
  llm.add(
    { calls: [{ name: 'split_clip', arguments: { clipId: clipId!, splitTime: 3 } }] },
    'Der Clip ist geteilt.',
  )
  await say(app, 'Teile ihn bei 3 s')
  await app.page.waitForSelector('text/Der Clip ist geteilt.')
  await expect.poll(clips).toHaveLength(2)
  // The edit counts as done although no check has taken place; the last test shows the case with
  // `checked: true`.
  expect(lastResult()).toMatchObject({ ok: true, checked: false })
  await pressKeys(app.page, 'Control+KeyZ')
  await expect.poll(clips).toEqual([clipId])
})

test('it knows the tabs of the right panel by their names, and opens them', async () => {
  const { page } = app
  await applyAtOnce()
  llm.add({ calls: [{ name: 'open_panel', arguments: { tab: 'history' } }] }, 'Hier steht jeder Schritt.')
  await say(app, 'Wo sehe ich, was ich gemacht habe?')
  await page.waitForSelector('aside[aria-label="Verlauf"]')
  // Opening the history has replaced the chat in the panel, so the answer can only be seen after
  // going back.
  await click(page, 'button ::-p-text(KI-Chat)')
  await page.waitForSelector('text/Hier steht jeder Schritt.')
  // The panel asks the server whether it is there.
  const asked = llm.requests.findLast(({ body }) => body?.messages)!
  // The first message holds the instructions to the model, which must list the tabs under the
  // names that people see.
  expect(String(asked.body.messages[0]!.content)).toContain(
    'Right panel tabs: Eigenschaften, KI-Chat, Mixer, Projekt, Verlauf (',
  )
})

test('a recording that it takes from a card is in the project when the card is filled again', async () => {
  await applyAtOnce()
  const recording = join(folder, 'C0001.MP4')
  makeFilm(recording, 2)
  const medium = { id: 'card', name: 'C0001', url: recording, type: 'video' }
  llm.add({ calls: [{ name: 'import_media', arguments: medium }] }, 'Die Aufnahme ist da.')
  await say(app, `Importiere ${recording}`)
  await app.page.waitForSelector('text/Die Aufnahme ist da.')
  const { media } = await saveProject(app.page, folder)
  const { path } = media!.find(({ id }) => id === 'card')!
  // The path must lead into the projects folder and no longer to the card.
  expect(path).toContain(foldersIn(folder).projectsRoot)
  // Compares all bytes, so neither an empty nor a half-finished copy would pass. It also shows
  // that the original was left in place.
  expect(readFileSync(path!)).toEqual(readFileSync(recording))
  await pressKeys(app.page, 'Control+KeyZ')
})

test('a model that breaks down is told as it is, and the next request works', async () => {
  // The connection breaks once the request has arrived, so no answer comes back at all.
  llm.add({ breakAfter: 'request' })
  await say(app, 'Mach es kürzer')
  await app.page.waitForSelector('text/Der Server hat die Verbindung abgebrochen')
  // The search minds capitals: "abgebrochen" in the message above does not match. "Abgebrochen"
  // would tell people that the request had been cancelled.
  expect(await app.page.$('text/Abgebrochen')).toBeNull()
  // One request uses up both answers, and the test waits for the second.
  llm.add('Welchen Clip meinst du?', 'Welchen Clip meinst du genau?')
  await say(app, 'Kürzer!')
  await app.page.waitForSelector('text/Welchen Clip meinst du genau?')
})

test('what is being written is still there after a look at another panel', async () => {
  const { page } = app
  await click(page, field)
  await page.keyboard.type('Mach den')
  await click(page, 'aside ::-p-text(Eigenschaften)')
  // The field has to be gone first, or the check below could find the old one, which never lost
  // its text.
  await page.waitForSelector(field, { hidden: true })
  await click(page, 'button ::-p-text(KI-Chat)')
  // The function runs in the page, where the test's variables do not exist, so the selector is
  // handed over as an argument.
  await page.waitForFunction(
    (selector) => (document.querySelector(selector) as { value?: string } | null)?.value === 'Mach den',
    {},
    field,
  )
  // Empties the field, or the next request would be typed after these words.
  await page.locator(field).fill('')
})

test('a clip gets warmer in the picture and in its settings, under the circle that was drawn', async () => {
  const [clipId] = await clips()
  await applyAtOnce()
  // The clip has to be selected for the properties panel to show its settings.
  await click(app.page, `[data-clip-id="${clipId}"]`)
  const circle = { shapeType: 'circle', w: 300, h: 300, fill: 'red' }
  // Three turns of the model: the colour, then the circle together with the playhead, then the
  // closing words. The circle is given no time or place.
  llm.add(
    { calls: [{ name: 'set_color', arguments: { clip_id: clipId!, temperature: 40 } }] },
    {
      calls: [
        { name: 'add_shapes', arguments: { shapes: [circle] } },
        { name: 'set_playhead', arguments: { time: 2 } },
      ],
    },
    'Der Clip ist wärmer und trägt einen roten Kreis.',
  )
  await say(app, 'Mach den Clip wärmer und zeichne einen roten Kreis')
  await app.page.waitForSelector('text/Der Clip ist wärmer')
  await app.page.waitForSelector('[data-preview-container] svg path')
  await app.page.waitForSelector('text/00:00:02:00')
  await click(app.page, 'aside ::-p-text(Eigenschaften)')
  await app.page.locator('aside ::-p-text(Styles)').click()
  const slider = await app.page.waitForSelector('input[type=range][aria-label^="Temp"]')
  // An input's value is a string, hence '40' and not 40.
  expect(await slider!.evaluate((input) => (input as unknown as { value: string }).value)).toBe('40')
})

/** What people ask for, and what a model does for it with the first clip's id. */
const EVERYDAY: [string, string, (id: string) => Record<string, unknown>][] = [
  [
    'schneide die ersten fünf Sekunden weg',
    'trim_clip',
    (clipId) => ({ clipId, newStart: 0, newDuration: 1, newInPoint: 5, newOutPoint: 6 }),
  ],
  [
    'mach einen Titel in Gelb',
    'add_clip',
    () => ({ clip: { text: 'Urlaub', start: 0, duration: 1, props: { color: '#ffee00' } } }),
  ],
  ['mach das Video schwarzweiß', 'set_color', (clip_id) => ({ clip_id, saturation: -100 })],
  ['mach den Ton leiser', 'update_clip_prop', (clipId) => ({ clipId, property: 'volume', value: 40 })],
  ['spiel es halb so schnell', 'set_speed', (clip_id) => ({ clip_id, rate: 0.5 })],
  ['merk dir die Stelle bei einer Sekunde', 'add_marker', () => ({ time: 1, name: 'Hier' })],
  ['nenne das Projekt Urlaub', 'set_project_name', () => ({ name: 'Urlaub' })],
  ['mach es hochkant für das Handy', 'set_canvas', () => ({ width: 1080, height: 1920 })],
  ['dreh das Bild ein wenig', 'update_clip_prop', (clipId) => ({ clipId, property: 'rotation', value: 5 })],
  [
    'leg einen blauen Hintergrund dahinter',
    'add_clip',
    () => ({ clip: { type: 'Solid', color: 'blau', start: '0:20', end: 22 } }),
  ],
  [
    'mach es halb durchsichtig',
    'update_clip_prop',
    (clipId) => ({ clipId, property: 'opacity', value: 0.5 }),
  ],
  ['schalte den Clip stumm', 'update_clip_prop', (clipId) => ({ clipId, property: 'muted', value: 'ja' })],
  [
    'blende es langsam ein',
    'set_transition',
    (clipId) => ({ clipId, direction: 'in', kind: 'Überblendung', duration: '1 s' }),
  ],
  [
    'verdopple den Clip',
    'run_command',
    (clipId) => ({ command_id: 'clip.duplicate', args: { clip_id: clipId } }),
  ],
  ['wirf das Video raus', 'delete_clip', (clipId) => ({ clipId })],
]

test('everyday requests are carried out, and taken back one by one', async () => {
  const { page } = app
  await click(page, '[role=tab] ::-p-text(KI-Chat)')
  await applyAtOnce()
  const before = await clips()
  // The test before does not undo its edits, so the clip is picked by the start of its id and not
  // by its place in the list.
  const clipId = before.find((id) => id.startsWith('clip_'))
  for (const [index, [request, tool, input]] of EVERYDAY.entries()) {
    // The number makes each answer unique, and the full stop belongs to it: "Nummer 1." is not
    // found in "Nummer 12.".
    const answer = `Erledigt, Nummer ${index + 1}.`
    llm.add({ calls: [{ name: tool, arguments: input(clipId!) }] }, answer)
    await say(app, request)
    await page.waitForSelector(`text/${answer}`)
    // The wait above ensures that the tool's result has gone back to the model. `request` names
    // the failing entry, as all of them run in one test.
    expect(lastResult(), request).toMatchObject({ ok: true })
  }
  // The last request of the list deletes the clip, so it must come after those that work on it.
  await expect.poll(clips).not.toContain(clipId)
  // Counts on exactly one undo step for each request, also for a marker, the canvas or the
  // project's name. An entry that makes none or two would leave the timeline in another state.
  for (let taken = 0; taken < EVERYDAY.length; taken++) await pressKeys(page, 'Control+KeyZ')
  await expect.poll(clips).toEqual(before)
})

test('who is signed in has edits checked first; without the service they are made all the same', async () => {
  // A second application with a user-data folder of its own, so signing in does not touch the
  // shared one. Both talk to the same scripted model.
  const other = await startApp({ env: { QWEN_BASE_URL: llm.url } })
  const { page } = other
  try {
    await other.signIn()
    await click(page, '[title="Leeres Projekt anlegen"]')
    await click(page, button('Erstellen'))
    await click(page, '[role=tab] ::-p-text(KI-Chat)')
    await page.locator(reviewSwitch).click()
    // Adds a title through the model and returns what the tool reported. The answer contains the
    // text, so each call needs a different one.
    const write = async (text: string) => {
      llm.add({ calls: [{ name: 'add_clip', arguments: { clip: { text } } }] }, `${text} steht da.`)
      await click(page, field)
      await page.keyboard.type(`Schreib ${text}`)
      await page.keyboard.press('Enter')
      await page.waitForSelector(`text/${text} steht da.`)
      return lastResult()
    }
    expect(await write('Hallo')).toMatchObject({ ok: true, checked: true })
    // Replaces `fetch` within the page: calls to the checking service fail as if it were gone,
    // while all others go through as before.
    await page.evaluate(() => {
      const { fetch } = globalThis
      globalThis.fetch = (address, ...rest) =>
        String(address).includes('/v1/edl/') ? Promise.reject(new Error('gone')) : fetch(address, ...rest)
    })
    // The same kind of edit must still be made, now marked as unchecked.
    expect(await write('Welt')).toMatchObject({ ok: true, checked: false })
  } finally {
    // Ends the second application even when an expectation has failed.
    await other.stop()
  }
})
