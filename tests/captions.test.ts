/*
 * Takes a spoken recording through the whole work on captions: written down in German, joined by
 * an English file, edited by mouse, cut, written down again and exported. `record` makes the talk
 * and notes when each sentence is said; `heard` carries those times over to the timeline as it is
 * cut at the moment. Both the second writing and the final check rest on `heard`, so the export is
 * measured against the recording and not against what the editor shows. The order of the steps
 * matters, since each group of captions is picked from one list taken before the editing.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { readCaptions } from '@/common/captions'
import type { TimelineClip } from '@/common/project'
import type { currentProject as openProject } from '@/making/world/projects'
import { startCloud } from '@/platform/standins/cloud'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, ffprobe, foldersIn, prepareTests, pressKeys, testFolder } from './helpers'
import { placeOnTimeline, type Sentence, writeDown } from './sentences'

/**
 * Both exist only in the page and are declared for the functions that `page.evaluate` sends there.
 */
declare const currentProject: typeof openProject
declare const setApiKey: (service: string, key: string) => Promise<void>

const folder = testFolder('captions')
const source = join(folder, 'Rede.mp4')
let outside: Awaited<ReturnType<typeof startCloud>>
let app: RunningApp
let page: Page

/**
 * Six names times nine sayings make 54 different sentences, so a text alone tells which one is
 * meant.
 */
const WHO = ['Anna', 'Bernd', 'Clara', 'David', 'Emma', 'Frieda']
const WHAT = [
  ['backt heute frisches Brot', 'bakes fresh bread today'],
  ['holt Wasser vom Brunnen', 'fetches water from the well'],
  ['ruft beim Nachbarn an', 'calls the neighbour'],
  ['schneidet den alten Film', 'cuts the old film'],
  ['lacht über ihren Hund', 'laughs about the dog'],
  ['sucht den roten Schal', 'looks for the red scarf'],
  ['malt ein kleines Haus', 'paints a small house'],
  ['wartet auf den Bus', 'waits for the bus'],
  ['liest die Zeitung vor', 'reads the paper aloud'],
]

let sentences: Sentence[] = []

const PAUSE = 0.4
const [WIDTH, HEIGHT] = [640, 360]

/** Somebody who says a sentence after the other. */
function record(): Sentence[] {
  // Where the next sentence begins. If the first lasts 1.6 s, it runs from 0 to 1.6 and the second
  // begins at 2.0, after the pause.
  let from = 0
  const parts: string[] = []
  // The names change fastest: sentence 20 is 3 * 6 + 2, Clara with the old film, and sentence 27
  // is 4 * 6 + 3, David with the dog.
  const spoken = WHAT.flatMap(([german, english], what) =>
    WHO.map((who, at) => {
      const wav = join(folder, `${what}-${at}.wav`)
      execFileSync('espeak-ng', ['-v', 'de', '-s', '210', '-w', wav, `${who} ${german}.`])
      // The length is measured, as the speech program alone decides how long a sentence takes.
      const to = from + Number(ffprobe(wav, 'format=duration'))
      const sentence = { german: `${who} ${german}`, english: `${who} ${english}`, from, to }
      parts.push(`file '${wav}'`, `file '${join(folder, 'pause.wav')}'`)
      from = to + PAUSE
      return sentence
    }),
  )
  // The silence has the rate and the single channel of the speech, because joining files this way
  // expects the same format throughout.
  ffmpeg('-f', 'lavfi', '-i', 'anullsrc=r=22050:cl=mono', '-t', `${PAUSE}`, join(folder, 'pause.wav'))
  writeFileSync(join(folder, 'parts.txt'), parts.join('\n'))
  const picture = ['-f', 'lavfi', '-i', `color=0x335544:s=${WIDTH}x${HEIGHT}:r=25`]
  // `-safe 0` permits the absolute paths in the list.
  const sound = ['-f', 'concat', '-safe', '0', '-i', join(folder, 'parts.txt')]
  // The coloured picture has no end of its own; `-shortest` stops it with the sound.
  ffmpeg(...picture, ...sound, '-shortest', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', source)
  return spoken
}

/**
 * Runs in the page, so it can use only its arguments and what the page itself offers. That is why
 * the size is passed in.
 */
async function makeProject(film: string, duration: number, width: number, height: number) {
  const path = localStorage.getItem('dev_editor_project')!
  const asset = await desktopApi!.assetAPI.import(path, film, 'copy')
  if (!asset.success) throw new Error(asset.error)
  // The fixed id lets the setup wait for exactly this clip after the reload.
  const clip = { id: 'film', type: 'video', title: 'Rede', mediaId: asset.uuid, start: 0, duration }
  const tracks = [{ id: 't1', name: 'Main Track', type: 'video', clips: [clip] }]
  const canvasSettings = { width, height, fps: 25, aspectRatio: '16:9', backgroundColor: '#000000' }
  await desktopApi!.timelineAPI.save(path, {
    tracks,
    projectDuration: duration,
    fps: 25,
    canvasSettings,
  } as never)
}

prepareTests(async () => {
  sentences = record()
  outside = await startCloud()
  app = await startApp({ ...foldersIn(folder), devPage: 'generation', env: outside.env })
  page = app.page
  await page.waitForSelector('body[data-generation]')
  await page.evaluate(() => setApiKey('assemblyai', 'key'))
  await page.waitForSelector('text/Noch keine Medien')
  await page.evaluate(makeProject, source, Number(ffprobe(source, 'format=duration')), WIDTH, HEIGHT)
  // The timeline was written to disk past the open editor, which shows it only after loading anew.
  await page.reload()
  await page.waitForSelector('body[data-generation]')
  await page.waitForSelector('[data-clip-id=film]')
})

const clips = () =>
  page.evaluate(() =>
    currentProject
      .get()!
      .state()
      .tracks.flatMap((track) =>
        track.clips.map((clip): TimelineClip & { track: string } => ({ ...clip, track: track.name })),
      ),
  )
/**
 * Captions with `captionData` are left out, which keeps the English ones from the file apart from
 * the German ones.
 */
const german = async () =>
  (await clips())
    .filter(({ type, captionData }) => type === 'text' && !captionData)
    .sort((a, b) => a.start - b.start)

/** What is heard of the recording, at its time in the film. */
async function heard(): Promise<Sentence[]> {
  // A film that is cut in pieces has several video clips, and each is asked for the sentences it
  // holds.
  const film = (await clips()).filter(({ type }) => type === 'video')
  return film
    .flatMap((clip) => {
      const first = clip.inPoint ?? 0
      // Only sentences that lie wholly in the piece count, with 0.05 s to spare at both ends. One
      // that a cut goes through belongs to neither side.
      const own = sentences.filter(({ from, to }) => from > first - 0.05 && to < first + clip.duration + 0.05)
      // From the time in the recording to the time in the film: a piece that starts at 45 and
      // shows the source from 60 on shifts by -15, so a sentence at 62 is heard at 47.
      const by = clip.start - first
      return own.map((one) => ({ ...one, from: one.from + by, to: one.to + by }))
    })
    .sort((a, b) => a.from - b.from)
}

const write = async () => writeDown(page, outside, await heard(), german)

/**
 * Looks the clip up at each call, since earlier steps may have moved it.
 */
const placeOf = async (id: string, part?: number) =>
  placeOnTimeline(page, (await clips()).find((clip) => clip.id === id)!, part)
const choose = async (id: string) => {
  await page.mouse.click(...(await placeOf(id)))
  await page.waitForSelector(`[data-track-type] [data-clip-id="${id}"][data-selected]`)
  // A second selected clip would be changed or deleted along with this one.
  expect(await page.$$('[data-track-type] [data-clip-id][data-selected]')).toHaveLength(1)
}

test('fifty captions are handled by mouse, the talk is cut, and both languages say what is heard, each line once', async () => {
  await write()
  expect((await german()).map(({ props }) => props!.text)).toEqual(sentences.map((one) => one.german))
  const file = join(folder, 'Rede.en.srt')
  // Writes the time as SRT wants it: 62.5 gives 1970-01-01T00:01:02.500Z, of which 00:01:02,500 is
  // left. This holds for less than a day.
  const time = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 23).replace('.', ',')
  const entries = sentences.map(
    ({ english, from, to }, i) => `${i + 1}\n${time(from)} --> ${time(to)}\n${english}\n`,
  )
  // Each entry ends with a line break and another joins them, which makes the empty line between
  // entries.
  writeFileSync(file, entries.join('\n'))
  const chooser = (await page.$('input[aria-label=Untertiteldatei]')) as ElementHandle<HTMLInputElement>
  await chooser.uploadFile(file)
  await page.waitForSelector(`::-p-text(${sentences.length} Untertitel eingefügt)`)

  // Sorted by time and not read again, so its slices stay the same ten captions whatever happens
  // to the others. The first ten are corrected, the second deleted, the third split, the fourth
  // moved and the last ten of the fifty coloured.
  const all = await german()
  const corrected = all.slice(0, 10)
  for (const { id, props } of corrected) {
    await choose(id)
    await click(page, 'aside textarea[aria-label=Text]')
    await pressKeys(page, 'Control+End')
    await page.keyboard.sendCharacter(' gern')
    await expect
      .poll(async () => (await german()).find((one) => one.id === id)?.props?.text)
      .toBe(`${props!.text} gern`)
  }
  for (const { id } of all.slice(10, 20)) {
    await choose(id)
    await page.keyboard.press('Delete')
    await page.waitForSelector(`[data-track-type] [data-clip-id="${id}"]`, { hidden: true })
  }
  expect(await german()).toHaveLength(all.length - 10)
  // A double click splits a caption where it is hit, and its old id goes. Four corrected ones are
  // among them, to see that a correction outlasts the split.
  for (const { id } of [...corrected.slice(0, 4), ...all.slice(20, 30)]) {
    await page.mouse.click(...(await placeOf(id, 0.55)), { count: 2 })
    await page.waitForSelector(`[data-track-type] [data-clip-id="${id}"]`, { hidden: true })
  }
  // Ten pixels are enough to change the start; how far it moves doesn't matter here.
  for (const { id, start } of all.slice(30, 40)) {
    const [x, y] = await placeOf(id)
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(x + 10, y, { steps: 3 })
    await page.mouse.up()
    await expect.poll(async () => (await german()).find((one) => one.id === id)?.start).not.toBe(start)
  }
  await choose(all[40]!.id)
  // While Control is held, a click adds to the selection: one chosen before and nine more make the
  // ten that take the colour.
  await page.keyboard.down('Control')
  for (const { id } of all.slice(41, 50)) await page.mouse.click(...(await placeOf(id)))
  await page.keyboard.up('Control')
  await click(page, '::-p-xpath(//aside//*[@role="tab"][normalize-space(.)="Stil"])')
  await click(page, '[aria-label="Schriftfarbe: Farbwert"]')
  await pressKeys(page, 'Control+KeyA')
  await page.keyboard.type('#ffff00')
  await page.keyboard.press('Enter')
  await expect
    .poll(async () => (await german()).filter(({ props }) => props!.color === '#ffff00').length)
    .toBe(10)

  // Out of the middle goes what nobody wants to hear, from a pause to within a sentence.
  const pieceAt = async (time: number) =>
    (await clips()).find(
      ({ type, start, duration }) => type === 'video' && start <= time && time < start + duration,
    )!
  // The first cut lies in the pause after sentence 20, which stays whole. The second goes through
  // the middle of sentence 27. So 21 to 26 vanish, 27 is left in half, and 47 of the 54 are heard
  // in full.
  const [from, to] = [sentences[20]!.to + PAUSE / 2, (sentences[27]!.from + sentences[27]!.to) / 2]
  // A click takes a share of the clip's width: a cut at 50 in a piece from 40 to 60 is made at
  // 0.5. A new id at that time shows that the cut has been made.
  for (const time of [from, to]) {
    const { id, start, duration } = await pieceAt(time)
    await page.mouse.click(...(await placeOf(id, (time - start) / duration)), { count: 2 })
    await expect.poll(async () => (await pieceAt(time)).id).not.toBe(id)
  }
  await choose((await pieceAt((from + to) / 2)).id)
  // Closes the gap as well: just behind `from` there must then be a piece that begins near `from`,
  // within half a second.
  await pressKeys(page, 'Shift+Delete')
  await expect.poll(async () => (await pieceAt(from + 0.1)).start).toBeCloseTo(from, 0)
  // Writes down the shortened talk over the edited captions; below, each sentence must have one
  // line and the corrections must still be there.
  await write()

  await pressKeys(page, 'Control+KeyE')
  await page.click('[role=dialog] ::-p-text(Untertitel als SRT-Datei)')
  await page.click('[role=dialog] ::-p-text(Untertitel im Video, zum Einschalten)')
  const film = join(folder, 'Film.mp4')
  // The answer to the file dialog has to be ready before the export asks for it.
  app.chooseFiles([film])
  await page.click('[role=dialog] button:last-child:not([disabled])::-p-text(Exportieren)')
  await page.locator('[role=dialog] ::-p-text(Video exportiert)').setTimeout(900_000).wait()

  // Taken after the cut, so it holds the sentences left and their new times.
  const said = await heard()
  const end = Math.max(
    ...(await clips()).flatMap((one) => (one.type === 'video' ? one.start + one.duration : [])),
  )
  expect(Number(ffprobe(film, 'format=duration'))).toBeCloseTo(end, 0)
  // Holds the texts from before the correction, as the sentences know only those.
  const better = new Set(corrected.map(({ props }) => props!.text))
  const texts = {
    de: ({ german: text }: Sentence) => (better.has(text) ? `${text} gern` : text),
    en: ({ english }: Sentence) => english,
  }
  // Streams in the film carry three-letter language codes, the files beside it two-letter ones.
  const inside = { de: 'ger', en: 'eng' }
  for (const [language, textOf] of Object.entries(texts)) {
    const stream = `0:s:m:language:${inside[language as keyof typeof inside]}`
    // Picks the subtitle stream by its language and has ffmpeg write it to the standard output as
    // SRT.
    const switched = readCaptions(`${ffmpeg('-i', film, '-map', stream, '-f', 'srt', '-')}`)
    const lines = readCaptions(readFileSync(join(folder, `Film.${language}.srt`), 'utf8'))
    // `heard` leaves out the sentence that was cut through, so a line for its remaining half is
    // taken out before the comparison.
    const half = textOf(sentences[27]!)
    expect(lines.map(({ text }) => text).filter((text) => text !== half)).toEqual(said.map(textOf))
    for (const sentence of said) {
      // The middle of a sentence is far from its borders, so small shifts in time do no harm.
      // Exactly one line may stand there in the file, and the stream in the film must show the
      // same text.
      const middle = (sentence.from + sentence.to) / 2
      const isThen = ({ start, end }: { start: number; end: number }) => start <= middle && middle < end
      expect(lines.filter(isThen).map(({ text }) => text)).toEqual([textOf(sentence)])
      expect(switched.find(isThen)?.text).toBe(textOf(sentence))
    }
  }
}, 1_500_000)
